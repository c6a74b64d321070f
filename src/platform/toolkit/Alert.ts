/*
 * Turns an alert into a dialog of form "alert", filling in what the caller left out.
 */
import { showDialog } from "../internal/overlay/show";
import type { DialogButton } from "../internal/overlay/state";
import { texts } from "../internal/texts";

interface AlertButton {
  text?: string;
  style?: DialogButton["style"];
  onPress?(): void;
}

interface AlertOptions {
  cancelable?: boolean;
  onDismiss?(): void;
}

export const Alert = {
  alert(title: string, message?: string, buttons?: AlertButton[], options?: AlertOptions): void {
    // A missing or empty list becomes one blank button, which gets the OK text below and does
    // nothing more when pressed. `onDismiss` is handed on just for a cancelable alert.
    const given: AlertButton[] = buttons?.length ? buttons : [{}];
    showDialog({
      form: "alert",
      title,
      message,
      buttons: given.map(({ text = texts().ok, style, onPress }) => ({
        text,
        style,
        onPress: () => onPress?.(),
      })),
      onDismiss: options?.cancelable ? () => options.onDismiss?.() : undefined,
    });
  },
};
