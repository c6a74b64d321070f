export { closeDialogs } from "./internal/overlay/state";

/** Gives the function that brings the window back, unless it has closed for good. */
type PutAway = () => (() => void) | undefined;

const openWindows = new Set<PutAway>();

/** Takes the windows that open while the screen must stay clear. */
let waiting: ReturnType<PutAway>[] | undefined;

export function addOpenWindow(putAway: PutAway): () => void {
  openWindows.add(putAway);
  waitForClearScreen(putAway);
  return () => void openWindows.delete(putAway);
}

/** For what has just opened. */
export function waitForClearScreen(putAway: PutAway): void {
  waiting?.push(putAway());
}

interface Clearing {
  /**
   * A window that opens later waits with the others, until the user touches the screen. By then they have seen what it was
   * cleared for, and the window may be the answer to that touch.
   */
  untilTouched?: boolean;
}

/** Clears the screen of the modal windows that are open, until the returned function brings them back as they were. */
export function putWindowsAway({ untilTouched = false }: Clearing = {}): () => void {
  const returns = [...openWindows].map((putAway) => putAway());
  const stopWaiting = untilTouched ? letWait(returns) : undefined;
  return () => {
    stopWaiting?.();
    for (const bringBack of returns) bringBack?.();
  };
}

function letWait(returns: ReturnType<PutAway>[]): () => void {
  const touches = new AbortController();
  function stop(): void {
    touches.abort();
    if (waiting === returns) waiting = undefined;
  }
  waiting = returns;
  // A screen reader clicks without a pointer.
  for (const touch of ["pointerdown", "keydown", "click"])
    window.addEventListener(touch, stop, { capture: true, signal: touches.signal });
  return stop;
}
