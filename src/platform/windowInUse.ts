import { setRepeating } from "./clock";
import { isAtDesk } from "./deskInput";
import { isNode } from "./internal/runtime";

const LOOK_EVERY_MS = 1000;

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
