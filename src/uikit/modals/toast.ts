/*
 * Shows a brief toast on Android and an alert on any other OS.
 */
import { Alert, ToastAndroid } from "../../foundation/trackedToolkit";
import { os } from "../../platform/device";

export function toast(text: string): void {
  if (os === "android") ToastAndroid.show(text, ToastAndroid.SHORT);
  else Alert.alert(text);
}
