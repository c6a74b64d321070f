// What a mouse and a keyboard of its own give, which a phone lacks.
import { claimBack } from "./internal/backButton";
import { historyCommandOf } from "./internal/styledInput/undoHistory";

const KEEPS_ITS_KEYS = "input, textarea, [contenteditable], [aria-modal], dialog";

let desk: MediaQueryList | undefined;

/** No soft keyboard rises here when a field takes the focus, and no resting finger starts a selection. */
export function isAtDesk(): boolean {
  desk ??= globalThis.matchMedia?.("(hover: hover) and (pointer: fine)");
  return desk?.matches ?? false;
}

/** False too while the user types into the phone beside this one, which would lose the focus to it. */
export function mayTakeKeyboard(): boolean {
  return isAtDesk() && document.hasFocus();
}

/** Hears the Escape key, but not the back button, just before it would leave the screen. True uses it up. */
export function onEscape(listener: () => boolean): () => void {
  return claimBack("escape", listener).remove;
}

/** Hears a letter that is typed while no field has the focus. A field that the listener focuses still gets it. */
export function onStrayTyping(listener: () => void): () => void {
  function hear({ key, ctrlKey, metaKey, target }: KeyboardEvent): void {
    // The space bar presses the focused button.
    if (key?.length !== 1 || key === " " || ctrlKey || metaKey) return;
    const isTaken = target instanceof Element && target.closest(KEEPS_ITS_KEYS);
    if (!isTaken) listener();
  }
  window.addEventListener("keydown", hear);
  return () => window.removeEventListener("keydown", hear);
}

/** Hears the keys that undo and redo, unless they are meant for a field or for a question on top. */
export function onHistoryKey(listener: (command: "undo" | "redo") => void): () => void {
  function hear(event: KeyboardEvent): void {
    const command = historyCommandOf(event);
    const isTaken = event.target instanceof Element && event.target.closest("textarea, dialog");
    if (command && !isTaken) listener(command);
  }
  window.addEventListener("keydown", hear);
  return () => window.removeEventListener("keydown", hear);
}

/** The height of that edge of a key event's target which has more of the window beyond it. */
export function roomierEdgeOf({ target }: { target: unknown }): number {
  if (!(target instanceof Element)) return 0;
  const { top, bottom } = target.getBoundingClientRect();
  return top > innerHeight - bottom ? top : bottom;
}
