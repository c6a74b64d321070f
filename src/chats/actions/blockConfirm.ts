import { alertingFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { contactActions } from "./contactActions";

export function askBlockConfirm(onConfirm: () => unknown): void {
  Alert.alert(t("chats.blockConfirm.title"), t("chats.blockConfirm.body"), [
    { text: t("chats.deleteConfirm.cancel"), style: "cancel" },
    { text: t("chats.blockConfirm.ok"), style: "destructive", onPress: onConfirm },
  ]);
}

export function confirmBlockUser(userId: string, onBlocked?: () => void): void {
  askBlockConfirm(() =>
    alertingFailure(contactActions.block(userId).then(onBlocked), t("chats.blockFailed")),
  );
}
