import type { GlyphState } from "../drawing/nodes";
import type { GlyphMotion } from "../motion/tracks";
import { GLINT_DEGREES } from "./ringGeometry";

const GLINT_RUN_MS = 2400;

/** The glint runs from the top to the end of the days reached, fading in and out on its way. */
export function ringMotion(state: GlyphState, spanDeg = 360): GlyphMotion {
  if (state !== "alive") return {};
  return {
    glint: [
      { prop: "rotate", keyframes: [0, Math.max(0, spanDeg - GLINT_DEGREES)], durationMs: GLINT_RUN_MS },
      { prop: "opacity", keyframes: [0, 1, 1, 0], durationMs: GLINT_RUN_MS },
    ],
  };
}
