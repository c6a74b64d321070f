/*
 * Draws a plant that grows through six stages. sproutNodes lays down the ground line and puts what
 * plant builds behind it in the list, so that the plant is painted over it. Moving parts carry
 * numbered tags such as leaf0 or crown1, by which the motion table in glyphMotion addresses them.
 * That table also reads SPROUT_LEAVES and GROVE, so the order of their rows sets tag numbers and
 * delays, and their positions set the pivots.
 */
import { mapPoint, rotation } from "../matrix";
import type { Stage } from "../streakView";
import { type GlyphNode, glowing, neon, tagged, twinkling } from "./nodes";
import { at, circle, ellipse, star } from "./shapes";

/** Where the leaf grows from, where it points (degrees clockwise from the right), and how long it is. */
type Leaf = readonly [x: number, y: number, angle: number, length: number];

export const SPROUT_LEAVES: Readonly<Record<2 | 3, readonly Leaf[]>> = {
  2: [
    [50, 63, -155, 18],
    [50, 63, -25, 18],
  ],
  3: [
    [49, 72, -160, 20],
    [50, 66, -20, 22],
    [50, 54, -150, 18],
    [50, 48, -35, 16],
  ],
};

/** The tallest tree comes last, in front of the other two. */
export const GROVE = [
  { center: 27, scale: 0.6 },
  { center: 73, scale: 0.66 },
  { center: 50, scale: 0.95 },
] as const;

const BUSH = "M24 82C16 76 20 64 30 64C28 52 42 46 50 52C58 44 74 50 70 62C82 62 86 76 76 82Z";

/** Seed, shoot, sapling, bush, tree, grove. */
export function sproutNodes(stage: Stage): GlyphNode[] {
  // The grove's outer trunks stand at 27 and 73, almost at the ends of the short line, so it gets
  // a longer one.
  return [neon(stage === 6 ? "M12 87H88" : "M26 87H74", 1.6), ...plant(stage)];
}

function plant(stage: Stage): GlyphNode[] {
  switch (stage) {
    case 1:
      return [...glowing(ellipse(50, 80, 9, 6)), ...tagged("leaf0", neon("M55 75q3-7 9-8", 1.8))];
    case 2:
      return [neon("M50 87V62", 2.2), ...leaves(stage)];
    case 3:
      return [neon("M50 87V40", 2.2), ...leaves(stage), ...tagged("star0", neon(ellipse(50, 37, 3.5, 5.5)))];
    case 4:
      return [...glowing(BUSH), ...twinkling(circle(40, 70, 2.6), circle(60, 64, 2.6), circle(54, 76, 2.2))];
    case 5:
      // The twigs carry no crown tag, so they keep still while the crown sways.
      return [...tree(50, 1, 2.6, "crown0"), neon("M50 70L42 62M50 66L58 58", 1.6)];
    case 6:
      return [
        ...GROVE.flatMap(({ center, scale }, index) => tree(center, scale, 2.2, `crown${index}`)),
        ...twinkling(star(86, 20, 5)),
      ];
  }
}

function leaves(stage: 2 | 3): GlyphNode[] {
  return SPROUT_LEAVES[stage].flatMap((row, index) => tagged(`leaf${index}`, ...glowing(leaf(...row))));
}

/**
 * The outline is laid out 22 long and then scaled and turned: [50, 63, -25, 18] has its tip at
 * 66.3 55.4.
 */
function leaf(x: number, y: number, angle: number, length: number): string {
  const p = (along: number, across: number) => {
    const [dx, dy] = mapPoint(rotation(angle), [(along * length) / 22, (across * length) / 22]);
    return at([x + dx, y + dy]);
  };
  return `M${p(0, 0)}C${p(6, -7)} ${p(16, -7)} ${p(22, 0)}C${p(16, 7)} ${p(6, 7)} ${p(0, 0)}Z`;
}

function tree(center: number, scale: number, trunkWidth: number, crownTag: string): GlyphNode[] {
  // Scales about the trunk's foot, so y 86 stays put at any scale. With center 27 and scale 0.6,
  // the crown's top (50, 24) lands at (27, 48.8).
  const p = (x: number, y: number) => at([center + (x - 50) * scale, 86 + (y - 86) * scale]);
  const crown = [
    `M${p(28, 56)}`,
    `C${p(22, 40)} ${p(34, 24)} ${p(50, 24)}`,
    `C${p(66, 24)} ${p(78, 40)} ${p(72, 56)}`,
    `C${p(66, 64)} ${p(34, 64)} ${p(28, 56)}Z`,
  ].join("");
  return [neon(`M${p(50, 86)}L${p(50, 58)}`, trunkWidth), ...tagged(crownTag, ...glowing(crown))];
}
