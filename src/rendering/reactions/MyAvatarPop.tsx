/*
 * Wraps an avatar in a spring from half to full size when the reaction is recent enough. A ref
 * remembers that it has run, so later renders or a changed device setting do not repeat it.
 */
import { type ReactNode, useEffect, useRef } from "react";
import { shouldPopMyReaction } from "../../chatdata/reactions/reactionRules";
import { Animated } from "../../foundation/trackedToolkit";
import { now } from "../../platform/clock";
import { useDeviceCapabilities } from "../../uikit/device/devicePerformance";
import { useAnimatedValue } from "../../uikit/motion/animate";

const POP_FROM_SCALE = 0.5;
const POP_SPRING = { toValue: 1, friction: 5, tension: 170, useNativeDriver: false };

/** Pops the user's avatar once, right after they have reacted. */
export function MyAvatarPop({ myReactedAt, children }: { myReactedAt?: number; children: ReactNode }) {
  const { decorativeAnimations } = useDeviceCapabilities();
  // Starts at full size, so an avatar that does not pop looks normal.
  const scale = useAnimatedValue(1);
  const popped = useRef(false);

  useEffect(() => {
    // Taking the reaction back allows the next one to pop again.
    if (myReactedAt === undefined) popped.current = false;
    if (popped.current || !decorativeAnimations || !shouldPopMyReaction(myReactedAt, now())) return;
    popped.current = true;
    scale.setValue(POP_FROM_SCALE);
    Animated.spring(scale, POP_SPRING).start();
  }, [myReactedAt, decorativeAnimations, scale]);

  return <Animated.View style={{ transform: [{ scale }] }}>{children}</Animated.View>;
}
