import { glyphNodes } from "../drawing/glyphNodes";
import { remembered } from "../remembered";
import { DRAWN_STAGES } from "../streakView";
import type { GlyphStyle } from "../styles";
import { type GlyphBox, nodesBox } from "./nodesBox";

/** In points: the side of the square canvas, its offset inside the indicator, and the indicator's width. */
export interface GlyphPlacement {
  canvas: number;
  left: number;
  top: number;
  width: number;
}

// Every row of the chat list asks, and measuring a style samples twelve drawings.
const boxes = new Map<string, GlyphBox>();
const heights = new Map<string, number>();

/** A broken glyph has the box of the gray one: its strike is not measured. */
export function glyphBox(style: GlyphStyle, stage: number, gray: boolean): GlyphBox {
  return remembered(boxes, `${style}:${stage}:${gray ? 1 : 0}`, () =>
    nodesBox(glyphNodes(style, stage, gray ? "gray" : "alive")),
  );
}

/** The height of the style's tallest drawing. */
export function styleHeight(style: GlyphStyle): number {
  return remembered(heights, style, () => {
    const all = DRAWN_STAGES.flatMap((stage) => [
      glyphBox(style, stage, false),
      glyphBox(style, stage, true),
    ]);
    return Math.max(...all.map((box) => box.height));
  });
}

/**
 * Stands a glyph in the lower left corner of a box that is exactly as wide as it is. All stages of a style
 * share one scale, so a seed stays small beside its tree.
 */
export function glyphPlacement(
  style: GlyphStyle,
  stage: number,
  gray: boolean,
  height: number,
): GlyphPlacement {
  const scale = height / styleHeight(style);
  const box = glyphBox(style, stage, gray);
  return {
    canvas: 100 * scale,
    left: -box.x * scale,
    top: height - (box.y + box.height) * scale,
    width: box.width * scale,
  };
}
