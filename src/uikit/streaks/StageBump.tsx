/*
 * Scales its children up and back again, 150 ms each way, when play turns on, unless the system
 * asks for reduced motion. A change of scale while play is on starts it anew.
 */
import { type ReactNode, useEffect } from "react";
import { bestEffort } from "../../foundation/async/bestEffort";
import { AccessibilityInfo, Animated } from "../../foundation/trackedToolkit";
import { animateTo, useAnimatedValue } from "../motion/animate";

const HALF_BUMP_MS = 150;

export interface StageBumpProps {
  play: boolean;
  scale?: number;
  children?: ReactNode;
}

/** Makes its children pop once, for a streak that has reached a new stage. */
export function StageBump({ play, scale = 1.35, children }: StageBumpProps) {
  const factor = useAnimatedValue(1);

  useEffect(() => {
    if (!play) return;
    // The setting is read asynchronously. By the time it arrives play may be off or the component
    // gone, and the pop must not start then.
    let isCurrent = true;
    const settle = () => animateTo(factor, 1, HALF_BUMP_MS).start();
    // A stopped animation reports finished as false, so the reset in the cleanup does not set off
    // the way back.
    const pop = () => animateTo(factor, scale, HALF_BUMP_MS).start(({ finished }) => finished && settle());
    bestEffort(
      AccessibilityInfo.isReduceMotionEnabled().then((isReduced) => isCurrent && !isReduced && pop()),
      "[theme] reading the reduce-motion setting failed:",
    );
    return () => {
      isCurrent = false;
      // Also stops whichever half is under way.
      factor.setValue(1);
    };
  }, [play, scale, factor]);

  return <Animated.View style={{ transform: [{ scale: factor }] }}>{children}</Animated.View>;
}
