/*
 * Builds a pet as a sticker out of pieces, each holding the nodes to draw and the silhouettes that
 * the rim must follow. The pieces are listed from back to front and then split into two flat
 * lists: silhouettes become the shadow and the white rim, and parts go on top. An egg is a case of
 * its own, while everything on a hatched pet but the shell, the snore and the crown's star is
 * placed from its head.
 */
import type { Point } from "../matrix";
import type { Stage } from "../streakView";
import type { PetStyle } from "../styles";
import { fill, type GlyphColor, type GlyphNode, neon, solid, tagged } from "./nodes";
import {
  bodyCenter,
  bothSides,
  EGG_CENTER,
  fromChin,
  HEADS,
  type Head,
  INK,
  onGrid,
  onHead,
  PETS,
  type Pet,
  type Side,
  STEP,
  WHITE,
} from "./petAnatomy";
import { petFace } from "./petFace";
import { at, circle, curve, ellipse, polyline, star } from "./shapes";

/** An outer part of a pet, around which the sticker's outline runs. `w` is the width of a mere line. */
interface Silhouette {
  d: string;
  w?: number;
  anim?: string;
}

interface PetParts {
  parts: GlyphNode[];
  silhouettes: Silhouette[];
}

const SHADOW: GlyphColor = { fixed: "#000000" };
const OUTLINE_WIDTH = 2;
const TAIL_WIDTH = 6;
const SNORE = "M74 20h7l-7 8h7M84 10h5l-5 6h5";

/** A pet as a sticker: a soft shadow, a white rim, and on them its parts, which do not glow. */
export function petNodes(style: PetStyle, stage: Stage, asleep: boolean): GlyphNode[] {
  const { parts, silhouettes } = petParts(style, stage, asleep);
  // A stroke lies half outside its path. At the default width the white rim is 2.4 + 6.6 = 9 wide
  // and shows 4.5 beyond the shape; the shadow is 11.4 wide and shows 5.7, so 1.2 of it peeks out.
  const rim = (color: GlyphColor, extraWidth: number, opacity: number) =>
    silhouettes.map(
      ({ d, w = 2.4, anim }): GlyphNode => ({ kind: "halo", d, w: w + extraWidth, color, opacity, anim }),
    );
  // Both rims of all pieces come before any part, so the rim of a front piece cannot cover a piece
  // behind it and the sticker gets one joint outline.
  return [
    ...rim(SHADOW, 9, 0.16),
    ...rim(WHITE, 6.6, 1),
    ...parts.map((node) => (node.kind === "neon" ? { ...node, plain: true } : node)),
  ];
}

/** From back to front. */
export function petParts(style: PetStyle, stage: Stage, asleep: boolean): PetParts {
  // Must come before the head is looked up, as `HEADS` has no entry for stage 1.
  if (stage === 1) return egg();
  const pet = PETS[style];
  const head = HEADS[stage];
  // A piece that the stage or state does not call for is `false` here and is filtered out below.
  // At stage 2 the shell takes the place of the bow.
  const pieces = [
    stage >= 5 && tail(head),
    stage >= 4 && body(head, stage),
    outlined(bothSides((side) => ear(pet, head, side))),
    outlined(circle(...head.center, head.radius)),
    marks(petFace(pet, head, asleep)),
    stage === 2 ? shell() : bow(pet, head),
    stage === 6 && crown(head),
    asleep && marks(tagged("zzz", neon(SNORE, 1.3))),
  ].filter((piece) => piece !== false);
  return {
    parts: pieces.flatMap((piece) => piece.parts),
    silhouettes: pieces.flatMap((piece) => piece.silhouettes),
  };
}

function outlined(d: string, color?: GlyphColor, width = OUTLINE_WIDTH): PetParts {
  return { parts: [solid(d, color), neon(d, width, INK)], silhouettes: [{ d }] };
}

/** The rim breathes with the part that it runs around. */
function breathing(d: string): PetParts {
  return { parts: tagged("body", ...outlined(d).parts), silhouettes: [{ d, anim: "body" }] };
}

/**
 * For details that lie within the pet or float beside it, and should get no rim.
 */
function marks(parts: GlyphNode[]): PetParts {
  return { parts, silhouettes: [] };
}

/**
 * Adds nodes on top of a piece without widening its outline.
 */
function adorned({ parts, silhouettes }: PetParts, ...extras: GlyphNode[]): PetParts {
  return { parts: [...parts, ...extras], silhouettes };
}

function egg(): PetParts {
  const spot = (x: number, y: number, r: number) => fill(circle(...onGrid(x, y), r * STEP), 0.6, WHITE);
  const shape = breathing(ellipse(...EGG_CENTER, 12 * STEP, 15 * STEP));
  return adorned(shape, spot(19, 22, 2), spot(28, 30, 2.4), spot(21, 35, 1.5));
}

function shell(): PetParts {
  // Seven points, 4 steps apart, zigzag from x = 12 to x = 36, and both ends lie at y = 30 for the
  // arc to join.
  const crack = [30, 27, 31, 27, 31, 27, 30].map((y, index) => onGrid(12 + 4 * index, y));
  // The radii are 12 and 13 grid steps (12 × 2.08 = 24.96). The ends are 24 steps apart, so the
  // arc is exactly the lower half of an ellipse. A change of `STEP` needs new radii.
  return outlined(`${polyline(...crack)}A24.96 27.04 0 0 1 ${at(onGrid(12, 30))}Z`, WHITE, 1.6);
}

/**
 * A single thick line in the pet's own paint, without an ink edge. Its silhouette passes the width
 * on, so the rim is 6 + 6.6 = 12.6 wide.
 */
function tail(head: Head): PetParts {
  const d = curve(fromChin(head, 10, 8), fromChin(head, 19, 6), fromChin(head, 18, -4));
  return { parts: [neon(d, TAIL_WIDTH)], silhouettes: [{ d, w: TAIL_WIDTH }] };
}

function body(head: Head, stage: Stage): PetParts {
  const [rx, ry] = stage === 4 ? [8, 6.5] : [10, 7.5];
  // Uses the same centre that `petBodyCenter` reports, so the body swells about its middle.
  return breathing(ellipse(...bodyCenter(head), rx * STEP, ry * STEP));
}

function ear({ species }: Pet, head: Head, side: Side): string {
  // Mirrors by the side and turns "up" into a negative offset, as y grows downwards.
  const p = (out: number, up: number): Point => onHead(head, side * out, -up);
  switch (species) {
    case "cat":
      return `${polyline(p(0.95, 0.25), p(0.8, 1.25), p(0.2, 0.9))}Z`;
    case "fox":
      return `${polyline(p(1, 0.1), p(0.95, 1.55), p(0.2, 0.85))}Z`;
    case "wolf":
      return `${polyline(p(0.95, 0.35), p(0.65, 1.5), p(0.25, 0.85))}Z`;
    case "bunny":
      return ellipse(...p(0.4, 1.25), 0.25 * head.radius, 0.68 * head.radius);
    case "bear":
      return circle(...p(0.72, 0.72), 0.34 * head.radius);
  }
}

/** A male pet wears the bow under the chin, a female one on the head. */
function bow({ look }: Pet, head: Head): PetParts {
  // The second point is about 1.03 radii from the head's centre, so that bow sits on the edge of
  // the head, at the upper right.
  const [cx, cy] = look === "he" ? onHead(head, 0, 1) : onHead(head, 0.62, -0.82);
  // Two triangles that meet at the bow's centre, each 9 wide and 12 tall at its outer end.
  const d = bothSides((side) => `M${cx} ${cy}l${side * 9} -6v12Z`);
  const ribbon = {
    parts: [solid(d, { fixed: look === "he" ? "#4FA8FF" : "#FF4F7A" })],
    silhouettes: [{ d }],
  };
  if (look === "he") return ribbon;
  return adorned(ribbon, { kind: "circle", cx, cy, r: 2.6, color: { fixed: "#FF8FA8" } });
}

function crown(head: Head): PetParts {
  const [x, top] = onHead(head, 0, -1);
  // Zero lies 5 steps, or 10.4, above the top of the head. The crown's lower edge at 12 therefore
  // reaches 1.6 into the head and leaves no gap.
  const p = (right: number, down: number): Point => [x + right, top - 5 * STEP + down];
  const d = `${polyline(p(-14, 12), p(-14, 0), p(-7, 6), p(0, -4), p(7, 6), p(14, 0), p(14, 12))}Z`;
  // The star has a fixed place in the square, and as an extra it gets no rim.
  return adorned(outlined(d, { fixed: "#FFC93D" }, 1.4), solid(star(10, 30, 4), { fixed: "#FFE27A" }));
}
