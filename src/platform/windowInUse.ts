import { setRepeating, wait } from "./clock";
import { isAtDesk } from "./deskInput";
import { isNode } from "./internal/runtime";

const LOOK_EVERY_MS = 1000;
/** The press that brings a window back comes a moment after its focus. */
const LOOK_FOR_PRESS_MS = 100;
/** Half a second: a browser can take a button for down long after a drag. */
const MAX_PRESS_LOOKS = 5;

/** At a desk several windows are in sight, and the user works in one. Two phones side by side share theirs. */
export function isWindowInUse(): boolean {
  return !isAtDesk() || (window.top ?? window).document.hasFocus();
}

/** Calls the listener whenever that may have changed, until the returned function is called. */
export function onWindowUse(listener: () => void): () => void {
  if (isNode) return () => {};
  const events = new AbortController();
  for (const event of ["focus", "blur"]) window.addEventListener(event, listener, { signal: events.signal });
  // No event tells a phone on the desk that the one beside it was pressed.
  const stopLooking = window.top === window ? undefined : setRepeating(listener, LOOK_EVERY_MS);
  return () => {
    events.abort();
    stopLooking?.();
  };
}

/** Resolves once nothing is pressed: a click is lost when what the press went down on moves away. */
export async function pressOver(): Promise<void> {
  for (let looks = 0; looks < MAX_PRESS_LOOKS; looks++) {
    await wait(LOOK_FOR_PRESS_MS);
    if (!document.querySelector(":active")) return;
  }
}
