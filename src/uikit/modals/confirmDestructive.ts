/*
 * Shows an alert with two buttons. Cancelling calls nothing, and the function returns at once, so
 * a caller learns of consent only through onConfirm.
 */
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";

export interface Question {
  title: string;
  message?: string;
  button: string;
}

/** Asks before something that cannot be undone. */
export function confirmDestructive({ title, message, button }: Question, onConfirm: () => unknown): void {
  Alert.alert(title, message, [
    { text: t("common.cancel"), style: "cancel" },
    { text: button, style: "destructive", onPress: onConfirm },
  ]);
}
