import { type Animated, Easing } from "../../foundation/trackedToolkit";
import { animateTo } from "../motion/animate";
import { MOOD_EASING } from "./timing";

const easing = Easing.bezier(...MOOD_EASING);

export function moodTween(value: Animated.Value, toValue: number, durationMs: number) {
  return animateTo(value, toValue, durationMs, easing);
}

/** Starts an animation and gives the function that stops it. One that is cut short reports nothing. */
export function play(animation: Animated.CompositeAnimation, onFinished?: () => void): () => void {
  animation.start(({ finished }) => finished && onFinished?.());
  return () => animation.stop();
}
