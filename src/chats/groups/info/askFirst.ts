import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { runCommand } from "../useCommand";

/** For what cannot be undone. `action` is both the dialog's title and its destructive button. */
export function askFirst(action: string, question: string, command: () => Promise<unknown>): void {
  Alert.alert(action, question, [
    { text: t("common.cancel"), style: "cancel" },
    { text: action, style: "destructive", onPress: () => void runCommand(command()) },
  ]);
}
