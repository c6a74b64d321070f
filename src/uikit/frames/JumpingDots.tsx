/*
 * Draws three dots that jump one after another in an endless round, all driven by a single clock
 * so that they keep their distance in time.
 */
import { useEffect } from "react";
import { Animated, Easing, View } from "../../foundation/trackedToolkit";
import { useReduceMotion } from "../device/devicePerformance";
import { animateTo, useAnimatedValue } from "../motion/animate";

/**
 * The last dot starts at 240 and lands at 840, so all three lie still for 120 ms before the next
 * round.
 */
const ROUND_MS = 960;
const JUMP_MS = 600;
const JUMP_STARTS_MS = [0, 120, 240];

/** The flight of a thrown ball: up to 1 at half time, and down to 0 again. */
const parabola = (progress: number) => 4 * progress * (1 - progress);

export function JumpingDots({
  color,
  size = 4,
  amplitude = size,
}: {
  color: string;
  size?: number;
  amplitude?: number;
}) {
  const clock = useAnimatedValue(0);
  const reduceMotion = useReduceMotion();

  useEffect(() => {
    if (reduceMotion) return;
    Animated.loop(animateTo(clock, ROUND_MS, ROUND_MS, Easing.linear)).start();
    // Ends the loop and sets the clock back to 0, where every dot is on the ground.
    return () => clock.resetAnimation();
  }, [clock, reduceMotion]);

  const dot = { width: size, height: size, borderRadius: size / 2, backgroundColor: color };
  return (
    <View aria-hidden style={{ flexDirection: "row", alignItems: "flex-end", gap: size / 2 }}>
      {JUMP_STARTS_MS.map((start) => {
        // The second dot runs from 120 to 720: at 420 it is halfway, parabola gives 1 and it is at
        // full height. Clamping holds it down outside its own jump.
        const translateY = clock.interpolate({
          inputRange: [start, start + JUMP_MS],
          outputRange: [0, -amplitude],
          easing: parabola,
          extrapolate: "clamp",
        });
        return <Animated.View key={start} style={[dot, { transform: [{ translateY }] }]} />;
      })}
    </View>
  );
}
