import { useEffect, useRef } from "react";
import { Animated, Easing } from "../../foundation/trackedToolkit";
import { animateTo, useAnimatedValue } from "../motion/animate";

const SWINGS = [10, -10, 8, -8, 4, 0];
const SWING_MS = 50;

/**
 * A horizontal offset that shakes whenever `shakeKey` changes to anything but 0. A key that was
 * already raised at mount may be left over from an earlier step, and counts only with `shakesAtMount`.
 */
export function useShake(shakeKey: number, shakesAtMount: boolean): Animated.Value {
  const offset = useAnimatedValue(0);
  const answeredKey = useRef(shakesAtMount ? 0 : shakeKey);

  useEffect(() => {
    const isNew = shakeKey !== answeredKey.current;
    answeredKey.current = shakeKey;
    if (!isNew || shakeKey === 0) return;
    offset.setValue(0);
    Animated.sequence(SWINGS.map((to) => animateTo(offset, to, SWING_MS, Easing.inOut(Easing.ease)))).start();
  }, [shakeKey, offset]);

  return offset;
}
