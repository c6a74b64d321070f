// What a mouse and a keyboard of its own give, which a phone lacks.
import { claimBack } from "./internal/backButton";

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

/** The height of that edge of a key event's target which has more of the window beyond it. */
export function roomierEdgeOf({ target }: { target: unknown }): number {
  if (!(target instanceof Element)) return 0;
  const { top, bottom } = target.getBoundingClientRect();
  return top > innerHeight - bottom ? top : bottom;
}
