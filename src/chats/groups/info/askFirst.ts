import { confirmDestructive } from "../../../uikit/modals/confirmDestructive";
import { runCommand } from "../useCommand";

/** `action` is both the dialog's title and its destructive button. */
export function askFirst(action: string, question: string, command: () => Promise<unknown>): void {
  confirmDestructive({ title: action, message: question, button: action }, () => runCommand(command()));
}
