/*
 * Builds editor documents for tests: a stroke or a text with plain defaults, and a crowded
 * document composed of many of both. The crowded one takes its positions, tools and colours from
 * each item's index instead of random numbers, so the same size and counts give the same layers
 * and texts.
 */
import { PALETTE } from "../../src/media/editor/document/colors";
import {
  createDoc,
  type EditDoc,
  type InkLayer,
  type InkTool,
  type TextObject,
} from "../../src/media/editor/document/editDoc";
import type { Size } from "../../src/media/editor/document/geometry";

/**
 * An eraser layer carries no colour, so `color` is ignored for it.
 */
export function sampleStroke(
  tool: InkTool | "eraser",
  points: number[],
  size = 10,
  color = "#FF0000",
): InkLayer {
  return tool === "eraser" ? { kind: "erase", size, points } : { kind: "stroke", tool, color, size, points };
}

/**
 * `fields` is spread last and wins over the defaults, even over `cx` and `cy` if it has a
 * `transform`.
 */
export function sampleText(fields: Partial<TextObject> = {}, cx = 0, cy = 0): TextObject {
  const tool = { font: "system", color: "#FFFFFF", style: "plain", align: "center", size: 40 } as const;
  return {
    kind: "text",
    id: "o1",
    text: "Text",
    ...tool,
    transform: { cx, cy, scale: 1, rotation: 0 },
    inkBelow: 0,
    ...fields,
  };
}

/** A fifth of them neon or blur. */
const TOOL_ROUND = [
  "pen",
  "marker",
  "neon",
  "arrow",
  "pen",
  "marker",
  "pen",
  "blur",
  "pen",
  "eraser",
] as const;

/** Strokes a third of the photo long, all over it, with the texts spread evenly through the stack. The last text is in the middle. */
export function crowdedDoc({ width, height }: Size, layerCount: number, textCount: number): EditDoc {
  // The fractional part of the product, from 0 up to 1: with salt 0.618, indexes 0, 1 and 2 give
  // 0, 0.618 and 0.236.
  const scatter = (index: number, salt: number) => (index * salt) % 1;
  const layers = Array.from({ length: layerCount }, (_, index) => {
    const [x, y] = [scatter(index, 0.618) * width * 0.67, scatter(index, 0.414) * height];
    // The last step lies 49/150 of the width after the first; as `x` starts below 0.67 of it, no
    // stroke leaves the photo sideways.
    const points = Array.from({ length: 50 }, (_, step) => [
      x + (step * width) / 150,
      y + (Math.sin(step / 6 + index) * height) / 10,
    ]);
    return sampleStroke(
      TOOL_ROUND[index % TOOL_ROUND.length] ?? "pen",
      points.flat(),
      width / 40,
      PALETTE[index % PALETTE.length]?.hex,
    );
  });
  // With 20 layers and 4 texts, `inkBelow` is 0, 5, 10 and 15.
  const objects = Array.from({ length: textCount }, (_, index) => {
    const fromLast = textCount - 1 - index;
    const fields = {
      id: `o${index + 1}`,
      text: `Подпись ${index + 1}`,
      style: "outline",
      inkBelow: (index * layerCount) / textCount,
    } as const;
    return sampleText(
      fields,
      width * ((0.5 + fromLast * 0.618) % 1),
      height * ((0.5 + fromLast * 0.414) % 1),
    );
  });
  return { ...createDoc(width, height), layers, objects };
}
