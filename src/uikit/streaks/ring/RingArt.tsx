/*
 * Draws the streak ring around an avatar, and the strike that crosses a broken one out. RingArt
 * takes its paths from ringGeometry and stacks them in RingCanvas, which sizes the drawing so that
 * the ring clears the avatar. The glint is the one moving part: it is mounted just while animate
 * is set, and follows the shared clock through MotionG.
 */
import { memo, type ReactNode, useMemo } from "react";
import { View } from "../../../foundation/trackedToolkit";
import { Path, Svg } from "../../../platform/svg";
import { ROUND_LINE } from "../canvas/neonShapes";
import { useGradient } from "../canvas/useGradient";
import type { Palette } from "../drawing/palettes";
import { MotionG } from "../motion/MotionG";
import { useMotionClock } from "../motion/motionClock";
import { RING_RADIUS, RING_STRIKE, type RingGeometry, ringGeometry } from "./ringGeometry";
import { ringMotion } from "./ringMotion";

/** From the avatar's edge to the middle of the ring's line. */
const CLEARANCE_POINTS = 3.5;

/** Two glows and the core, from the bottom up. */
const REACHED_LAYERS = [
  { strokeWidth: 7, strokeOpacity: 0.14 },
  { strokeWidth: 4, strokeOpacity: 0.26 },
  { strokeWidth: 1.8, strokeOpacity: 1 },
];

interface CanvasProps {
  /** The side of what the ring runs around. */
  size: number;
  colors: Palette;
  backdrop: string;
}

interface RingArtProps extends CanvasProps {
  length: number;
  /**
   * Null after the last stage, which draws the ring full whatever the length.
   */
  next: number | null;
  dim: string;
  animate: boolean;
}

/**
 * memo compares props by identity, so a palette object built anew at each render would defeat it.
 */
export const RingArt = memo(function RingArt({
  length,
  next,
  size,
  colors,
  dim,
  backdrop,
  animate,
}: RingArtProps) {
  const geometry = ringGeometry(length, next);
  const { open, closed, ticks, glint } = geometry;
  const { definition, paint } = useRingGradient(colors);
  // The order matters: a partly filled single arc has a full circle as its open path, which the
  // reached layers must cover, and the ticks then cut through both.
  return (
    <RingCanvas size={size} testID="streak-ring">
      {definition}
      {open !== "" && <Path {...ROUND_LINE} d={open} stroke={dim} strokeWidth={1.4} />}
      {closed !== "" &&
        REACHED_LAYERS.map((layer) => (
          <Path key={layer.strokeWidth} {...ROUND_LINE} {...layer} d={closed} stroke={paint} />
        ))}
      {ticks !== "" && <Path d={ticks} fill="none" stroke={backdrop} strokeWidth={0.6} />}
      {animate && glint !== "" && <Glint geometry={geometry} />}
    </RingCanvas>
  );
});

/** A drawing of its own, to be laid over the avatar: under it, with the ring, it could not be seen. */
export function RingStrike({ size, colors, backdrop }: CanvasProps) {
  const { definition, paint } = useRingGradient(colors);
  // The backdrop line is 6 wide under a line of 2, which leaves a clear margin of 2 on either
  // side.
  return (
    <RingCanvas size={size} testID="streak-ring-strike">
      {definition}
      <Path {...ROUND_LINE} d={RING_STRIKE} stroke={backdrop} strokeWidth={6} />
      <Path {...ROUND_LINE} d={RING_STRIKE} stroke={paint} strokeWidth={2} />
    </RingCanvas>
  );
}

function useRingGradient(colors: Palette) {
  // The gradient runs between the ring's left and right edges, 50 - 40 and 50 + 40.
  return useGradient("ring", colors, [10, 0], [90, 0]);
}

function RingCanvas({ size, testID, children }: { size: number; testID: string; children: ReactNode }) {
  // Solves for the side at which a radius of 40 in 100 equals half the avatar plus the clearance.
  // A size of 56 gives 78.75, and an offset of -11.375 centres it.
  const side = (100 * (size / 2 + CLEARANCE_POINTS)) / RING_RADIUS;
  const offset = -(side - size) / 2;
  return (
    <View
      testID={testID}
      aria-hidden
      style={{ position: "absolute", left: offset, top: offset, pointerEvents: "none" }}
    >
      <Svg width={side} height={side} viewBox="0 0 100 100">
        {children}
      </Svg>
    </View>
  );
}

function Glint({ geometry: { glint, spanDeg } }: { geometry: RingGeometry }) {
  const clock = useMotionClock();
  // The array has to stay the same between renders, or MotionG would leave the clock and join it
  // again each time.
  const tracks = useMemo(() => ringMotion("alive", spanDeg).glint ?? [], [spanDeg]);
  return (
    <MotionG tracks={tracks} clock={clock}>
      <Path {...ROUND_LINE} d={glint} stroke="#FFFFFF" strokeWidth={2.4} opacity={0.8} />
    </MotionG>
  );
}
