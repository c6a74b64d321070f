import { useEffect, useRef, useState } from "react";
import type { Animated } from "../../foundation/trackedToolkit";
import { animateTo, useAnimatedValue } from "./animate";

interface Transition {
  /** 0 when off, 1 when on. It starts where it belongs, without motion. */
  progress: Animated.Value;
  /** On, or still on its way out: what comes and goes stays mounted while this holds. */
  present: boolean;
}

export function useOnOffTransition(on: boolean, enterMs: number, exitMs = enterMs): Transition {
  const progress = useAnimatedValue(on ? 1 : 0);
  const [hasLeft, setHasLeft] = useState(!on);
  const heading = useRef(on);

  useEffect(() => {
    if (heading.current === on) return;
    heading.current = on;
    if (on) setHasLeft(false);
    animateTo(progress, on ? 1 : 0, on ? enterMs : exitMs).start(({ finished }) => {
      if (finished && !on) setHasLeft(true);
    });
  }, [on, enterMs, exitMs, progress]);

  return { progress, present: on || !hasLeft };
}
