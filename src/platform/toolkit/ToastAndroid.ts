/*
 * Shows a toast, for 3500 ms when the duration equals LONG and for the short time otherwise.
 */
import { SHORT_TOAST_MS, showToast } from "../internal/overlay/show";

const LONG_TOAST_MS = 3500;

export const ToastAndroid = {
  SHORT: 0,
  LONG: 1,
  show(text: string, duration: number): void {
    showToast(text, duration === ToastAndroid.LONG ? LONG_TOAST_MS : SHORT_TOAST_MS);
  },
};
