/*
 * Shows progress as a ring that fills clockwise from the top, or as a spinner while the progress
 * is unknown. The double form nests two such rings, one for each stage of a video's upload, and
 * passes its colours on to both. Undefined and 0 differ throughout: the first means a spinner, the
 * second an empty track.
 */
import { t } from "../../foundation/i18n/translate";
import { ActivityIndicator, StyleSheet, View } from "../../foundation/trackedToolkit";
import { Circle, Svg } from "../../platform/svg";
import { clampFraction } from "./fraction";

interface RingLook {
  size?: number;
  color?: string;
  trackColor?: string;
}

interface ProgressRingProps extends RingLook {
  /** From 0 to 1. While it is unknown, the ring is a spinner. */
  progress?: number;
  thickness?: number;
  testID?: string;
}

const DEFAULT_SIZE = 40;
const INNER_SHARE = 0.62;

export function ProgressRing({
  progress,
  size = DEFAULT_SIZE,
  thickness = 3,
  color = "#FFFFFF",
  trackColor = "rgba(255,255,255,0.35)",
  testID,
}: ProgressRingProps) {
  const square = { width: size, height: size };
  if (progress === undefined) {
    return (
      <View testID={testID} style={[styles.centred, square]}>
        <ActivityIndicator color={color} />
      </View>
    );
  }

  const done = clampFraction(progress);
  const centre = size / 2;
  // The stroke straddles the circle's line, so the radius gives up half the thickness: at size 40
  // and thickness 3 it is 18.5, and the outer edge lies exactly at 20.
  const ring = { cx: centre, cy: centre, r: (size - thickness) / 2, strokeWidth: thickness, fill: "none" };
  // One dash as long as the circle is pushed back by the part not yet done. With a radius of 18.5
  // the length is about 116.2; at 0.25 the offset is about 87.2 and a quarter shows. SVG circles
  // start at three o'clock, hence the rotation by -90 degrees.
  const circumference = 2 * Math.PI * ring.r;
  return (
    <View
      testID={testID}
      accessibilityRole="progressbar"
      aria-label={t("screens.loading")}
      accessibilityValue={{ min: 0, max: 100, now: Math.round(done * 100) }}
      style={square}
    >
      <Svg {...square}>
        <Circle {...ring} stroke={trackColor} />
        <Circle
          {...ring}
          stroke={color}
          strokeLinecap="round"
          strokeDasharray={circumference}
          strokeDashoffset={circumference * (1 - done)}
          transform={`rotate(-90 ${centre} ${centre})`}
        />
      </Svg>
    </View>
  );
}

/** A video's compression inside the ring of its upload. */
export function DualProgressRing({
  prepare,
  upload,
  size = DEFAULT_SIZE,
  ...colors
}: RingLook & { prepare?: number; upload?: number }) {
  // Once preparation has a value but the upload has none, the outer ring is an empty track, as a
  // spinner would turn around the inner ring. With neither value it spins alone.
  const isPreparing = prepare !== undefined;
  return (
    <View style={{ width: size, height: size }}>
      <ProgressRing
        {...colors}
        testID="ring-outer"
        size={size}
        progress={upload ?? (isPreparing ? 0 : undefined)}
      />
      {isPreparing && (
        <View style={[StyleSheet.absoluteFill, styles.centred, styles.untouchable]}>
          <ProgressRing
            {...colors}
            testID="ring-inner"
            size={Math.round(size * INNER_SHARE)}
            thickness={2}
            progress={prepare}
          />
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  centred: { alignItems: "center", justifyContent: "center" },
  untouchable: { pointerEvents: "none" },
});
