/*
 * Chooses, for a glyph's style, stage and state, the tracks that move each tagged part of its
 * drawing. glyphMotion sends living glyphs to one function per kind of style, and these build
 * their tables from a few shared track makers at the end. The tags have to match those in the
 * drawings, which is why positions and counts come from the drawing modules where possible.
 */
import { FLAME_BASE, SPARK_CENTER } from "../drawing/fire";
import { litCells } from "../drawing/meters";
import type { GlyphState } from "../drawing/nodes";
import { eyeTag, petBodyCenter, petEyeCenters } from "../drawing/petAnatomy";
import { GROVE, SPROUT_LEAVES } from "../drawing/sprout";
import type { Point } from "../matrix";
import { clampStage, type Stage } from "../streakView";
import { type GlyphStyle, isPetStyle } from "../styles";
import type { GlyphMotion, MotionTrack } from "./tracks";

/**
 * Both tracks share one period, so the jump back to the start happens when the opacity has reached
 * 0.
 */
const SNORING: GlyphMotion = {
  zzz: [
    { prop: "translateY", keyframes: [0, -6], durationMs: 2400 },
    { prop: "opacity", keyframes: [1, 0], durationMs: 2400 },
  ],
};

export function glyphMotion(style: GlyphStyle, anyStage: number, state: GlyphState): GlyphMotion {
  if (state !== "alive") return state === "gray" && isPetStyle(style) ? SNORING : {};
  const stage = clampStage(anyStage);
  if (isPetStyle(style)) return petMotion(stage);
  switch (style) {
    case "fire":
      return fireMotion(stage);
    case "sprout":
      return sproutMotion(stage);
    case "crystal":
      return crystalMotion(stage);
    case "battery":
      return meterMotion(stage, 180);
    case "signal":
      return meterMotion(stage, 150);
    case "orbit":
      return orbitMotion(stage);
  }
}

/**
 * The first stage is a spark with a pivot of its own and no tongue.
 */
function fireMotion(stage: Stage): GlyphMotion {
  if (stage === 1) return { flame: swell(SPARK_CENTER, 1.06, 1600), ...stars(2) };
  return {
    flame: swell(FLAME_BASE, 1.06, 1600),
    tongue: [{ prop: "opacity", keyframes: [1, 0.55, 1, 0.8, 1], durationMs: 1300 }],
    ...stars(stage === 6 ? 2 : 0),
  };
}

function sproutMotion(stage: Stage): GlyphMotion {
  switch (stage) {
    case 1:
      return { leaf0: sway([55, 75], 4, 2400) };
    case 2:
    case 3:
      // Each leaf turns about the point it grows from, 300 ms behind the one before.
      return {
        ...numbered("leaf", SPROUT_LEAVES[stage], ([x, y], index) => sway([x, y], 4, 2400, 300 * index)),
        ...stars(stage === 3 ? 1 : 0),
      };
    case 4:
      return stars(3);
    case 5:
      return { crown0: sway([50, 87], 2, 3200) };
    case 6:
      return {
        ...numbered("crown", GROVE, ({ center }, index) => sway([center, 87], 2, 3200, 400 * index)),
        ...stars(1),
      };
  }
}

function crystalMotion(stage: Stage): GlyphMotion {
  // Spreading false adds nothing, so the stages below 5 get the glint alone.
  return { glint: dim(0.4, 2000), ...(stage === 5 && stars(1)), ...(stage === 6 && stars(3)) };
}

function meterMotion(stage: Stage, stepMs: number): GlyphMotion {
  // The tag number is the position in the list from litCells, while the delay is worked out from
  // the listed item itself.
  return {
    ...numbered("cell", litCells(stage, false), (index) => wave(index, stepMs)),
    ...stars(stage === 6 ? 1 : 0),
  };
}

function orbitMotion(stage: Stage): GlyphMotion {
  // 0 and 360 degrees look the same, so the turn loops without a jump.
  if (stage === 6) return { spin: [{ prop: "rotate", keyframes: [0, 360], durationMs: 12_000 }] };
  return { surface: sway([50, 50], 6, 4000) };
}

function petMotion(stage: Stage): GlyphMotion {
  // The pet drawings count stages from 0, hence the stage - 1 here and below.
  const eyes = petEyeCenters(stage - 1).map((center, index) => [eyeTag(index), blink(center)] as const);
  const isOnlyHead = stage === 2 || stage === 3;
  return {
    ...Object.fromEntries(eyes),
    ...(!isOnlyHead && { body: swell(petBodyCenter(stage - 1), 1.03, 2400) }),
  };
}

/** The tags `name0`, `name1` and so on, one for each item. */
function numbered<Item>(
  name: string,
  items: readonly Item[],
  tracksOf: (item: Item, index: number) => MotionTrack[],
): GlyphMotion {
  return Object.fromEntries(items.map((item, index) => [`${name}${index}`, tracksOf(item, index)]));
}

function stars(count: number): GlyphMotion {
  return numbered("star", Array.from({ length: count }), (_, index) => twinkle(index));
}

/**
 * Three stars are a third of the period apart; a fourth would twinkle together with the first.
 */
function twinkle(index: number): MotionTrack[] {
  return dim(0.3, 1800, 600 * index);
}

function wave(index: number, stepMs: number): MotionTrack[] {
  return dim(0.45, 1500, index * stepMs);
}

function dim(lowest: number, durationMs: number, delayMs = 0): MotionTrack[] {
  return [{ prop: "opacity", keyframes: [1, lowest, 1], durationMs, delayMs }];
}

/**
 * Each keyframe is a quarter of the period apart: 4 degrees over 2400 ms peaks at 600 ms and
 * swings to -4 at 1800 ms.
 */
function sway(origin: Point, degrees: number, durationMs: number, delayMs = 0): MotionTrack[] {
  return [{ prop: "rotate", origin, keyframes: [0, degrees, 0, -degrees, 0], durationMs, delayMs }];
}

function swell(origin: Point, largest: number, durationMs: number): MotionTrack[] {
  return [{ prop: "scale", origin, keyframes: [1, largest, 1], durationMs }];
}

/**
 * Ten keyframes make nine steps of about 356 ms, so the eye stays open for seven of them and shuts
 * and reopens in the last two.
 */
function blink(origin: Point): MotionTrack[] {
  return [{ prop: "scaleY", origin, keyframes: [1, 1, 1, 1, 1, 1, 1, 1, 0.1, 1], durationMs: 3200 }];
}
