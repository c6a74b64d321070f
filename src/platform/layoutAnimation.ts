// Motion for a view that has just been mounted or is about to be unmounted. The browser plays it
// by itself, without the script thread.
import { isNode } from "./internal/runtime";

export interface Timing {
  durationMs: number;
  /** The control points of a cubic Bézier curve. */
  curve: readonly [number, number, number, number];
}

const canPlay = (view: unknown): view is HTMLElement => !isNode && view instanceof HTMLElement;
const optionsOf = ({ durationMs, curve }: Timing) => ({
  duration: durationMs,
  easing: `cubic-bezier(${curve})`,
});

/** Fades the view in, from an offset to its place. */
export function playEntrance(view: unknown, from: { x: number; y: number }, timing: Timing): void {
  if (!canPlay(view)) return;
  view.animate([{ offset: 0, opacity: 0, translate: `${from.x}px ${from.y}px` }], optionsOf(timing));
}

/** Call it just before the view is removed: a lifeless copy takes its place and fades out. */
export function playExit(view: unknown, timing: Timing): void {
  if (!canPlay(view)) return;
  const { parentElement, offsetLeft, offsetTop, offsetWidth } = view;
  const copy = view.cloneNode(true);
  if (!(copy instanceof HTMLElement)) return;
  Object.assign(copy, { inert: true, ariaHidden: "true" });
  Object.assign(copy.style, {
    position: "absolute",
    margin: "0",
    left: `${offsetLeft}px`,
    top: `${offsetTop}px`,
    // The measured width is rounded, and a fraction less would wrap a line anew.
    width: `${offsetWidth + 1}px`,
  });

  queueMicrotask(() => {
    if (view.isConnected || !parentElement?.isConnected) return;
    parentElement.append(copy);
    copy.animate([{ opacity: 0 }], optionsOf(timing)).onfinish = () => copy.remove();
  });
}
