import { CallScreen } from "../../platform/callScreen";
import { os } from "../../platform/device";

/** The window is in this mode for as long as a call rings or runs. Never rejects. */
export async function setCallScreenMode(on: boolean): Promise<void> {
  if (os !== "android") return;
  try {
    await CallScreen.get()?.setCallMode?.(on);
  } catch (error) {
    console.warn(`[call] setCallMode(${on}) failed:`, error);
  }
}
