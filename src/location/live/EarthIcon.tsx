/*
 * Draws the outline of a globe and, on request, a ring that grows and fades behind it without end.
 * The ring needs both the `pulse` of the caller and a device that allows decorative animations;
 * otherwise the box shrinks to the plain size of the icon. The animation is played on the view
 * through a reference, so no state of these components changes with it.
 */
import { type ComponentRef, useEffect, useRef } from "react";
import { KeepRound, useTheme } from "../../foundation/theme";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { Circle, Path, Svg } from "../../platform/svg";
import { playPoses } from "../../platform/viewMotion";
import { useDeviceCapabilities } from "../../uikit/device/devicePerformance";

const PULSE_MS = 2400;
/**
 * The last scale belongs together with the doubled box in `EarthIcon`: a larger one would carry
 * the ring beyond the space that the icon takes.
 */
const PULSE = [
  { opacity: 0.55, scale: 1 },
  { opacity: 0, scale: 2 },
];
/**
 * As control points of a cubic Bézier curve these make progress equal 2t − t²: halfway through the
 * time, the ring has covered three quarters of its way.
 */
const QUADRATIC_OUT = [1 / 3, 2 / 3, 2 / 3, 1] as const;
const STROKES = "M11 15c4 0 7 2 7 5s-2 4 1 6 6 1 7 4-1 6-2 10M29 9c-2 3-1 6 2 7s3 5 8 4";

interface EarthIconProps {
  size?: number;
  color?: string;
  pulse?: boolean;
}

/** While it pulses, it takes twice its size, which is as far as the ring grows. */
export function EarthIcon({ size = 22, color, pulse = false }: EarthIconProps) {
  const { colors } = useTheme();
  const isPulsing = useDeviceCapabilities().decorativeAnimations && pulse;
  const stroke = color ?? colors.inkSecondary;
  const box = isPulsing ? 2 * size : size;
  return (
    <View aria-hidden style={[styles.box, { width: box, height: box }]}>
      {isPulsing && <Ring size={size} color={stroke} />}
      <Svg width={size} height={size} viewBox="0 0 48 48" fill="none" stroke={stroke} strokeWidth={2.5}>
        <Circle cx={24} cy={24} r={16} />
        <Path d={STROKES} strokeLinecap="round" strokeLinejoin="round" />
      </Svg>
    </View>
  );
}

/**
 * The ring lies outside the layout, and the box centres it under the globe. Its animation starts
 * once for each mount; a new size needs no restart, because the poses are relative to the view.
 * Without `KeepRound` the console look would turn the circle into a square.
 */
function Ring({ size, color }: { size: number; color: string }) {
  const ring = useRef<ComponentRef<typeof View>>(null);
  useEffect(
    () => playPoses(ring.current, PULSE, { durationMs: PULSE_MS, curve: QUADRATIC_OUT, endless: true }),
    [],
  );

  const shape = { width: size, height: size, borderRadius: size / 2, borderColor: color };
  return (
    <KeepRound>
      <View ref={ring} style={[styles.ring, shape]} />
    </KeepRound>
  );
}

const styles = StyleSheet.create({
  box: { alignItems: "center", justifyContent: "center" },
  ring: { position: "absolute", borderWidth: 1, pointerEvents: "none" },
});
