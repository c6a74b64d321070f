/*
 * Wraps `Alert.alert` once, on Android only, so that back is allowed and runs at most one handler:
 * the caller's onDismiss, else that of the button `backButtonOf` picks.
 */
import { Alert, type AlertButton, type AlertOptions } from "react-native";
import { os } from "../platform/device";

let installed = false;

/** Lets Android's back button dismiss every alert as its cancel button would. */
export function installAlertBackButton(): void {
  if (installed || os !== "android") return;
  installed = true;
  // Bound before the assignment below: looked up later, `Alert.alert` would be the wrapper, which
  // would call itself.
  const show = Alert.alert.bind(Alert);
  Alert.alert = (title, message, buttons, options) =>
    show(title, message, buttons, withBackDismiss(buttons, options));
}

export function withBackDismiss(buttons?: readonly AlertButton[], options?: AlertOptions): AlertOptions {
  const dismiss = options?.onDismiss ?? backButtonOf(buttons)?.onPress;
  return { ...options, cancelable: true, onDismiss: () => dismiss?.() };
}

export function backButtonOf(buttons: readonly AlertButton[] = []): AlertButton | undefined {
  return buttons.find(({ style }) => style === "cancel") ?? (buttons.length === 1 ? buttons[0] : undefined);
}
