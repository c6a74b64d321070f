/*
 * Holds one mutable object with the scroll position and the fade of the hints, and calls its
 * subscribers when either moves. A gesture fades the hints in and starts a timer, which each
 * further gesture or scroll restarts; after 2000 ms without one they fade out.
 */
import { Animated } from "../../foundation/trackedToolkit";
import { setTimer } from "../../platform/clock";
import { animateTo } from "../../uikit/motion/animate";
import type { ThreadViewport } from "../chrome/viewport";

const WAKE_MS = 150;
const IDLE_AFTER_MS = 2000;
const FADE_MS = 350;

/** Keeps the values by which the rows' hints fade. */
export function createThreadViewport() {
  const listeners = new Set<() => void>();
  const fade = new Animated.Value(0);
  let cancelIdle: (() => void) | undefined;

  const viewport: ThreadViewport = {
    scrollY: 0,
    viewportH: 0,
    idleFade: 0,
    idleNow: 0,
    subscribe(onChange) {
      listeners.add(onChange);
      return () => listeners.delete(onChange);
    },
  };

  function update(change: Partial<ThreadViewport>) {
    Object.assign(viewport, change);
    for (const listener of listeners) listener();
  }
  fade.addListener(({ value }) => update({ idleFade: value }));

  function fadeTo(idleNow: 0 | 1, durationMs: number) {
    // This is the end the fade is heading for, set at once and without a call to subscribers;
    // idleFade follows step by step.
    viewport.idleNow = idleNow;
    animateTo(fade, idleNow, durationMs).start();
  }

  /** For the reader's own gestures only: the list also scrolls by itself, to open and to follow the chat. */
  function wake() {
    if (viewport.idleNow === 0) fadeTo(1, WAKE_MS);
    cancelIdle?.();
    cancelIdle = setTimer(() => fadeTo(0, FADE_MS), IDLE_AFTER_MS);
  }

  function noteScroll(scrollY: number, viewportH: number) {
    update({ scrollY, viewportH });
    // A scroll only prolongs the time awake. At 0 it may be the list's own movement, which must
    // not bring the hints up.
    if (viewport.idleNow === 1) wake();
  }

  return { viewport, wake, noteScroll, stop: () => cancelIdle?.() };
}
