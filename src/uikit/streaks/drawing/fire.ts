/*
 * Builds the fire for a stage: a spark with two small dots at the first, then one flame path at a
 * growing scale.
 */
import type { Point } from "../matrix";
import type { Stage } from "../streakView";
import { type GlyphNode, glowing, group, neon, tagged, twinkling } from "./nodes";
import { circle, scaleAt, star } from "./shapes";

export const SPARK_CENTER: Point = [50, 56];
export const FLAME_BASE: Point = [50, 88];

const FLAME =
  "M50 10C58 27 76 38 74 60C73 77 63 88 50 88C37 88 27 77 26 61C25 46 37 40 40 25C46 34 46 40 50 45C53 32 47 21 50 10Z";
const FLAME_SCALE = { 2: 0.66, 3: 0.76, 4: 0.86, 5: 0.93, 6: 1 };

/** A spark, then a flame that grows from its base. */
export function fireNodes(stage: Stage): GlyphNode[] {
  if (stage === 1) {
    return [
      ...tagged("flame", ...glowing(star(...SPARK_CENTER, 18), 0.2)),
      ...twinkling(circle(72, 34, 2.5), circle(30, 40, 2)),
    ];
  }
  // The tongue is the flame's own path, nested in the flame's group, so both scales multiply: at
  // stage 2 it is 0.55 × 0.66 = 0.363 of the path's size. It follows the flame's motion and adds
  // its own.
  const tongue = tagged("tongue", group(scaleAt(0.55, ...FLAME_BASE), [neon(FLAME, 2)]));
  return [
    ...tagged("flame", group(scaleAt(FLAME_SCALE[stage], ...FLAME_BASE), [...glowing(FLAME), ...tongue])),
    ...(stage === 6 ? twinkling(star(82, 22, 5), star(20, 34, 3.5)) : []),
  ];
}
