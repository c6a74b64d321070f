/*
 * Hands settings for the system bars to a native module, on Android only. On another OS, or where
 * the module lacks the method, the call does nothing. A failure ends as a console warning.
 */
import { os } from "../../platform/device";
import { SystemBars } from "../../platform/systemBars";

const androidBars = () => (os === "android" ? SystemBars.get() : null);

/** Never rejects: a bar of the wrong colour is no reason to fail. */
export async function setNavigationBarTheme(color: string, lightIcons: boolean): Promise<void> {
  try {
    // Without the await a rejection would pass the catch and reach the caller.
    await androidBars()?.setNavigationBarColor?.(color, lightIcons);
  } catch (error) {
    console.warn(`[theme] setNavigationBarColor(${color}) failed:`, error);
  }
}

export function styleModalWindows(dark: boolean): void {
  try {
    androidBars()?.styleModalWindows?.(dark);
  } catch (error) {
    console.warn("[theme] styleModalWindows failed:", error);
  }
}

export function setModalImmersive(on: boolean): void {
  try {
    androidBars()?.setModalImmersive?.(on);
  } catch (error) {
    console.warn("[theme] setModalImmersive failed:", error);
  }
}
