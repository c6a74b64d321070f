/*
 * Draws a round window that grows from the satellite to the largest circle its box can hold, and
 * shrinks back. One progress value drives the frame, the content and the rounding of the ring, so
 * they stay in step. A press anywhere on the window is passed to the caller.
 */
import type { ReactNode } from "react";
import { t } from "../../foundation/i18n/translate";
import { Animated, Pressable, StyleSheet } from "../../foundation/trackedToolkit";
import { between } from "../motion/animate";
import type { BoxSize, Corner, MoodBadgeLayout } from "./badgeLayout";

interface MoodWindowProps {
  box: BoxSize;
  layout: MoodBadgeLayout;
  satelliteAt: Corner;
  /** At 0 the window covers the satellite; at 1 it is the largest circle in the middle of the box. */
  progress: Animated.Value;
  ringColor: string | null;
  onPress(): void;
  /** As large as the box. It is scaled so that it always just covers the window. */
  children: ReactNode;
}

export function MoodWindow({
  box,
  layout,
  satelliteAt,
  progress,
  ringColor,
  onPress,
  children,
}: MoodWindowProps) {
  const small = layout.satellite.size;
  const large = Math.min(box.width, box.height);
  // Takes a measure at both end diameters and lets progress run between them. The measures used
  // here are linear in the diameter, so they also fit the frame on the way.
  const ofDiameter = (measure: (diameter: number) => number) =>
    between(progress, measure(small), measure(large));

  const borderRadius = ofDiameter((diameter) => diameter / 2);
  const frame = {
    left: between(progress, satelliteAt.left, (box.width - large) / 2),
    top: between(progress, satelliteAt.top, (box.height - large) / 2),
    width: between(progress, small, large),
    height: between(progress, small, large),
    borderRadius,
  };
  // The content keeps the box's layout size and is scaled about its centre, so the offsets only
  // have to centre it. In a box of 300 by 400 the large diameter is 300, which gives left 0, top
  // -50 and scale 1. At a diameter of 26 they are -137, -187 and 26 / 300.
  const content = {
    ...box,
    left: ofDiameter((diameter) => (diameter - box.width) / 2),
    top: ofDiameter((diameter) => (diameter - box.height) / 2),
    transform: [{ scale: ofDiameter((diameter) => diameter / large) }],
  };
  // Stays the same during the growth: never thinner than the satellite's ring, and otherwise at
  // most 4. A circle of 300 with a ring of 2 gets 3.
  const borderWidth = Math.max(layout.ring, Math.min(4, Math.round(large / 90)));

  return (
    <Animated.View style={[styles.window, frame]} testID="mood-window">
      <Animated.View style={[styles.content, content]}>{children}</Animated.View>
      {ringColor && (
        <Animated.View
          style={[StyleSheet.absoluteFill, { borderRadius, borderWidth, borderColor: ringColor }]}
        />
      )}
      <Pressable style={StyleSheet.absoluteFill} accessibilityLabel={t("common.close")} onPress={onPress} />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  window: { position: "absolute", overflow: "hidden" },
  content: { position: "absolute" },
});
