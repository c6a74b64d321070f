import { wait } from "./clock";

/** The press that brings a window back comes a moment after its focus. */
const LOOK_FOR_PRESS_MS = 100;
/** Half a second: a browser can take a button for down long after a drag. */
const MAX_PRESS_LOOKS = 5;

/** Resolves once nothing is pressed: a click is lost when what the press went down on moves away. */
export async function pressOver(): Promise<void> {
  for (let looks = 0; looks < MAX_PRESS_LOOKS; looks++) {
    await wait(LOOK_FOR_PRESS_MS);
    if (!document.querySelector(":active")) return;
  }
}
