/*
 * Draws the face of a hatched pet. Positions and sizes are shares of the head's radius or of the
 * eye's, so one set of numbers fits every stage, while line widths stay fixed. Open eyes are
 * tagged left and right for blinking; closed ones carry no tag.
 */
import type { Point } from "../matrix";
import { fill, type GlyphNode, neon, solid, tagged } from "./nodes";
import {
  bothSides,
  eyeCenter,
  eyeTag,
  type Head,
  INK,
  onHead,
  type Pet,
  SIDES,
  type Side,
  WHITE,
} from "./petAnatomy";
import { at, curve, ellipse, polyline } from "./shapes";

/** Width and height in head radii, for the species that have one. */
const MUZZLES: Partial<Record<Pet["species"], Point>> = {
  fox: [0.55, 0.38],
  wolf: [0.55, 0.38],
  bear: [0.4, 0.3],
};

export function petFace(pet: Pet, head: Head, asleep: boolean): GlyphNode[] {
  const { radius } = head;
  const muzzle = MUZZLES[pet.species];
  // Later nodes cover earlier ones, so the pale muzzle comes first and the nose and mouth lie on
  // it.
  return [
    ...(muzzle
      ? [fill(ellipse(...onHead(head, 0, 0.38), muzzle[0] * radius, muzzle[1] * radius), 0.45, WHITE)]
      : []),
    ...(asleep ? [closedEyes(head)] : openEyes(pet, head)),
    solid(ellipse(...onHead(head, 0, 0.25), 0.1 * radius, 0.07 * radius), INK),
    mouth(head),
    ...(pet.species === "cat" ? [whiskers(head)] : []),
  ];
}

/** A point so many eye radii to the right of an eye's centre, and below it. */
function onEye(head: Head, side: Side, right: number, down: number): Point {
  // `right` is not mirrored by itself. A caller that wants a point towards the outside multiplies
  // by the side.
  const [x, y] = eyeCenter(head, side);
  return [x + right * head.eyeRadius, y + down * head.eyeRadius];
}

function closedEyes(head: Head): GlyphNode {
  const lid = (side: Side) =>
    curve(onEye(head, side, -1, 0), onEye(head, side, 0, 1), onEye(head, side, 1, 0));
  return neon(bothSides(lid), 1.6, INK);
}

function openEyes({ species, look }: Pet, head: Head): GlyphNode[] {
  const { eyeRadius } = head;
  const isHunter = species === "fox" || species === "wolf";
  // A fox's or wolf's eye is wider and flatter: at stage 5 the eye radius is 2.08 × 12 × 0.15 =
  // 3.74, giving half-axes of 4.31 and 2.81.
  const [width, height] = isHunter ? [1.15, 0.75] : [1, 1];

  const eyes = SIDES.flatMap((side, index) => {
    // The highlight sits up and to the right in both eyes, unmirrored, as if lit from one side. It
    // shares the eye's tag and so moves with it.
    const [cx, cy] = onEye(head, side, 0.35, -0.35);
    return tagged(
      eyeTag(index),
      solid(ellipse(...eyeCenter(head, side), width * eyeRadius, height * eyeRadius), INK),
      { kind: "circle", cx, cy, r: 0.3 * eyeRadius, color: WHITE },
    );
  });
  // The outer end is 1.9 eye radii up and the inner one 1.2, so the brows slope down towards the
  // nose.
  const brow = (side: Side) =>
    polyline(onEye(head, side, side * 1.3, -1.9), onEye(head, side, -side * 1.1, -1.2));
  const lash = (side: Side) =>
    polyline(onEye(head, side, side * 0.9, -0.5), onEye(head, side, side * 1.7, -1.2));
  return [
    ...eyes,
    ...(isHunter ? [neon(bothSides(brow), 1.4, INK)] : []),
    ...(look === "she" ? [neon(bothSides(lash), 1.2, INK)] : []),
  ];
}

function mouth(head: Head): GlyphNode {
  const p = (right: number, down: number) => at(onHead(head, right, 0.42 + down));
  return neon(`M${p(-0.13, 0)}Q${p(-0.06, 0.08)} ${p(0, -0.02)}Q${p(0.06, 0.08)} ${p(0.13, 0)}`, 1.2, INK);
}

function whiskers(head: Head): GlyphNode {
  const whisker = (side: Side) => polyline(onHead(head, side * 0.5, 0.32), onHead(head, side * 1.05, 0.24));
  return neon(bothSides(whisker), 0.9, INK);
}
