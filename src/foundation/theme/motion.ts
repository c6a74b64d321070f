/*
 * Holds the shared timing of animations, with each curve both as bare control points and as a
 * ready easing function.
 */
import { Easing } from "react-native";

export const EASE_OUT_BEZIER = [0.23, 1, 0.32, 1] as const;
export const EASE_IN_OUT_BEZIER = [0.77, 0, 0.175, 1] as const;

/** Durations are in milliseconds. */
export const motion = {
  easeOut: Easing.bezier(...EASE_OUT_BEZIER),
  easeInOut: Easing.bezier(...EASE_IN_OUT_BEZIER),
  press: 100,
  release: 160,
  enter: 200,
  exit: 140,
  pressScale: 0.97,
} as const;
