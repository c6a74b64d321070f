import { useEffect, useMemo, useRef, useState } from "react";
import { setTimer } from "../../platform/clock";
import { animateTo, useAnimatedValue } from "../../uikit/motion/animate";
import type { ThreadViewport } from "../chrome/viewport";

const WAKE_MS = 150;
const IDLE_AFTER_MS = 2000;
const FADE_MS = 350;

/** Keeps the values by which the rows' hints fade. */
export function useThreadViewport() {
  const [viewportH, setViewportH] = useState(0);
  const scrollY = useAnimatedValue(0);
  const idleFade = useAnimatedValue(0);
  const scrollYNow = useRef(0);
  const idleNow = useRef<0 | 1>(0);
  const cancelIdle = useRef<() => void>(undefined);
  useEffect(() => () => cancelIdle.current?.(), []);

  function fadeTo(target: 0 | 1, durationMs: number) {
    idleNow.current = target;
    animateTo(idleFade, target, durationMs).start();
  }

  /** For the reader's own gestures only: the list also scrolls by itself, to open and to follow the chat. */
  function wake() {
    if (idleNow.current === 0) fadeTo(1, WAKE_MS);
    cancelIdle.current?.();
    cancelIdle.current = setTimer(() => fadeTo(0, FADE_MS), IDLE_AFTER_MS);
  }

  function noteScroll(offset: number) {
    scrollYNow.current = offset;
    scrollY.setValue(offset);
    if (idleNow.current === 1) wake();
  }

  const viewport = useMemo<ThreadViewport>(
    () => ({ scrollY, scrollYNow, viewportH, idleFade, idleNow }),
    [scrollY, viewportH, idleFade],
  );
  return { viewport, setViewportH, wake, noteScroll };
}
