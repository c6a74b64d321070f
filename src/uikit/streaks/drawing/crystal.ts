/*
 * Builds the crystal for a stage: a shard at the first, then one gem outline at a growing scale,
 * with stars from stage 5. Facets carry a tag that the outline lacks, so they can move by
 * themselves.
 */
import type { Stage } from "../streakView";
import { type GlyphNode, glowing, group, neon, tagged, twinkling } from "./nodes";
import { scaleAt, star } from "./shapes";

const SHARD = "M44 28L62 42L48 82Z";
const SHARD_FACETS = "M44 28L52 46L48 82M52 46L62 42";
const GEM = "M22 38L36 24H64L78 38L50 86Z";
const GEM_FACETS = "M22 38H78M36 24L32 38L50 86L68 38L64 24M44 24L40 38L50 86M56 24L60 38L50 86";
const GEM_SCALE = { 2: 0.68, 3: 0.78, 4: 0.88, 5: 0.95, 6: 1.06 };

/** A shard, then a cut gem that grows. */
export function crystalNodes(stage: Stage): GlyphNode[] {
  if (stage === 1) return [...glowing(SHARD), ...tagged("glint", neon(SHARD_FACETS, 1.4))];
  // Stars stay outside the scaled group and keep their own size and place.
  return [
    group(scaleAt(GEM_SCALE[stage], 50, 55), [
      ...glowing(GEM, 0.16),
      ...tagged("glint", neon(GEM_FACETS, 1.2)),
    ]),
    ...(stage === 5 ? twinkling(star(82, 22, 4)) : []),
    ...(stage === 6 ? twinkling(star(82, 22, 6), star(18, 68, 4), star(80, 78, 3)) : []),
  ];
}
