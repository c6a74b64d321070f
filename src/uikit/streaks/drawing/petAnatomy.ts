import type { Point } from "../matrix";
import { clampStage, type Stage } from "../streakView";
import type { PetStyle } from "../styles";
import type { GlyphColor } from "./nodes";

export interface Pet {
  species: "cat" | "bunny" | "bear" | "wolf" | "fox";
  look: "he" | "she";
}

export const PETS: Readonly<Record<PetStyle, Pet>> = {
  pet_cat_m: { species: "cat", look: "he" },
  pet_bunny_m: { species: "bunny", look: "he" },
  pet_bear_m: { species: "bear", look: "he" },
  pet_wolf_m: { species: "wolf", look: "he" },
  pet_cat_f: { species: "cat", look: "she" },
  pet_bunny_f: { species: "bunny", look: "she" },
  pet_fox_f: { species: "fox", look: "she" },
};

export const INK: GlyphColor = { fixed: "#2B2530" };
export const WHITE: GlyphColor = { fixed: "#FFFFFF" };

/** Pets are designed on a grid of 48 × 48; one step of it is this many units of the glyph's square. */
export const STEP = 2.08;

export function onGrid(x: number, y: number): Point {
  return [STEP * x - 2, STEP * y + 2];
}

export const EGG_CENTER = onGrid(24, 27);

/** Left, then right. */
export const SIDES = [-1, 1] as const;

export type Side = (typeof SIDES)[number];

/** In units of the glyph's square. Everything else of a hatched pet is measured from its head. */
export interface Head {
  center: Point;
  radius: number;
  eyeRadius: number;
}

function head(y: number, radius: number, eyeShare: number): Head {
  return { center: onGrid(24, y), radius: STEP * radius, eyeRadius: STEP * radius * eyeShare };
}

export const HEADS: Readonly<Record<Exclude<Stage, 1>, Head>> = {
  2: head(21, 9, 0.18),
  3: head(27, 12, 0.19),
  4: head(21, 11, 0.17),
  5: head(20, 12, 0.15),
  6: head(20, 12, 0.15),
};

/** A point so many head radii to the right of the head's centre, and below it. */
export function onHead({ center: [x, y], radius }: Head, right: number, down: number): Point {
  return [x + right * radius, y + down * radius];
}

/** A point so many grid steps to the right of the chin, and below it. */
export function fromChin(head: Head, right: number, down: number): Point {
  const [x, y] = onHead(head, 0, 1);
  return [x + right * STEP, y + down * STEP];
}

export const eyeCenter = (head: Head, side: Side) => onHead(head, side * 0.38, -0.05);

export const bodyCenter = (head: Head) => fromChin(head, 0, 5);

/** The point about which a pet breathes. The index is the stage less one. */
export function petBodyCenter(stageIndex: number): Point {
  const stage = clampStage(stageIndex + 1);
  return stage === 1 ? EGG_CENTER : bodyCenter(HEADS[stage]);
}

/** The points about which the eyes blink, the left one first. An egg has none. */
export function petEyeCenters(stageIndex: number): Point[] {
  const stage = clampStage(stageIndex + 1);
  return stage === 1 ? [] : SIDES.map((side) => eyeCenter(HEADS[stage], side));
}

export const eyeTag = (index: number) => (index === 0 ? "eyeL" : "eyeR");

/** One path out of a shape and its mirror image. */
export function bothSides(shape: (side: Side) => string): string {
  return SIDES.map(shape).join("");
}
