import { type ReactNode, useEffect } from "react";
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
    let isCurrent = true;
    const pop = Animated.sequence([
      animateTo(factor, scale, HALF_BUMP_MS),
      animateTo(factor, 1, HALF_BUMP_MS),
    ]);
    AccessibilityInfo.isReduceMotionEnabled().then(
      (isReduced) => isCurrent && !isReduced && pop.start(),
      (error: unknown) => console.warn("[theme] reading the reduce-motion setting failed:", error),
    );
    return () => {
      isCurrent = false;
      pop.stop();
      factor.setValue(1);
    };
  }, [play, scale, factor]);

  return <Animated.View style={{ transform: [{ scale: factor }] }}>{children}</Animated.View>;
}
