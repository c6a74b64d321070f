import { Path } from "../../../platform/svg";
import { FILL_OPACITY, NEON_WIDTH } from "../drawing/nodes";
import { useCanvas } from "./NeonCanvas";

interface ShapeProps {
  d: string;
  /** The canvas's gradient when absent. */
  color?: string;
}

export const ROUND_LINE = { fill: "none", strokeLinecap: "round", strokeLinejoin: "round" } as const;

// The shapes fade their paint and not themselves: `opacity` would give each a layer of its own, and a list
// of streaks hundreds.

/** A crisp core on two soft glows. `plain` draws the core alone. */
export function NeonPath({
  d,
  color,
  w = NEON_WIDTH,
  dashed = false,
  plain = false,
}: ShapeProps & { w?: number; dashed?: boolean; plain?: boolean }) {
  const { gradient, compact } = useCanvas();
  const line = { ...ROUND_LINE, d, stroke: color ?? gradient };
  return (
    <>
      {!plain && !compact && <Path {...line} strokeWidth={4 * w} strokeOpacity={0.1} />}
      {!plain && <Path {...line} strokeWidth={2.2 * w} strokeOpacity={0.22} />}
      <Path {...line} strokeWidth={w} strokeDasharray={dashed ? "3 3" : undefined} />
    </>
  );
}

export function NeonFill({ d, color, opacity = FILL_OPACITY }: ShapeProps & { opacity?: number }) {
  const { gradient } = useCanvas();
  return <Path d={d} fill={color ?? gradient} fillOpacity={opacity} />;
}

export function NeonSolid({ d, color }: ShapeProps) {
  return <NeonFill d={d} color={color} opacity={1} />;
}
