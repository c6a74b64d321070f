import { useState } from "react";
import { motion } from "../../foundation/theme";
import { Animated } from "../../foundation/trackedToolkit";
import { useDevicePerformanceStore } from "../device/devicePerformance";

export function useAnimatedValue(initial: number): Animated.Value {
  const [value] = useState(() => new Animated.Value(initial));
  return value;
}

/** A run from wherever the value stands. For those who asked for less motion it takes no time. */
export function animateTo(
  value: Animated.Value,
  toValue: number,
  durationMs: number,
  easing: (progress: number) => number = motion.easeOut,
): Animated.CompositeAnimation {
  const duration = useDevicePerformanceStore.getState().reduceMotion ? 0 : durationMs;
  return Animated.timing(value, { toValue, duration, easing, useNativeDriver: false });
}

/** Goes from `from` to `to` as `progress` goes from 0 to 1. */
export function between(progress: Animated.Value, from: number, to: number) {
  return progress.interpolate({ inputRange: [0, 1], outputRange: [from, to] });
}
