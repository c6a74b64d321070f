/** Marks the history entry that the page stands on, so that the browser's back button has one to leave. */
const GUARD = "backGuard";

/** Browsers skip the entries that a page adds before the user has touched it, so the guard waits for that. */
export function raiseGuardOnTouch(touched: Window): void {
  touched.addEventListener("pointerup", standOnGuard, { capture: true });
  touched.addEventListener("keyup", standOnGuard, { capture: true });
}

function standOnGuard(): void {
  if (history.state !== GUARD) history.pushState(GUARD, "");
}

/** Call it at every move in the history. A press that `pressBack` does not use up leaves the page. */
export function answerHistoryMove(pressBack: () => boolean): void {
  if (history.state === GUARD) return;
  // Stepping forward, unlike a new entry, needs no touch between two presses.
  if (pressBack()) history.forward();
  else history.back();
}
