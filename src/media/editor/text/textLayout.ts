// A text is laid out once, in layout units around its own centre, whatever its size, place and turn.
// So the stage and the export wrap it alike.
import { isGraphemeBoundary } from "../../../content/text/graphemes";
import { contrastColor } from "../document/colors";
import type { TextAlign, TextStyle } from "../document/editDoc";
import { grow, type Point, type Rect, type Size } from "../document/geometry";

export const LAYOUT_FONT_SIZE = 100;
export const LINE_HEIGHT = 125;
const WRAP_WIDTH = 1200;
const PLATE_PAD_X = 30;
const PLATE_PAD_Y = 6;
const PLATE_RADIUS = 22;
/** Half of it lies outside the letters. */
const OUTLINE_WIDTH = 16;
const MIN_BOX_WIDTH = 50;

const SLACK_ON_THE_LEFT: Record<TextAlign, number> = { left: 0, center: 0.5, right: 1 };

const BOX_PADDING: Record<TextStyle, [x: number, y: number]> = {
  plain: [0, 0],
  outline: [OUTLINE_WIDTH / 2, OUTLINE_WIDTH / 2],
  plate: [PLATE_PAD_X, PLATE_PAD_Y],
};

export type Measure = (text: string) => number;

export interface TextLayout extends Size {
  /** Each with the top left of its slot. */
  lines: (Point & { text: string; width: number })[];
  lineHeight: number;
}

export interface TextPaint {
  fill: string;
  stroke: { color: string; width: number } | null;
  plate: string | null;
}

export function wrapText(text: string, measure: Measure, maxWidth = WRAP_WIDTH): string[] {
  const fits = (line: string) => measure(line) <= maxWidth;
  return text.split(/\r\n|\r|\n/).flatMap((paragraph) => wrapParagraph(paragraph, fits));
}

function wrapParagraph(paragraph: string, fits: (line: string) => boolean): string[] {
  const lines: string[] = [];
  let line = "";
  for (const run of paragraph.trimStart().match(/\s+|\S+/g) ?? []) {
    if (run.trim() === "" || fits(line + run)) {
      line += run;
      continue;
    }
    if (line !== "") lines.push(line.trimEnd());
    const pieces = fits(run) ? [run] : breakWord(run, fits);
    line = pieces.pop() ?? "";
    lines.push(...pieces);
  }
  return [...lines, line.trimEnd()];
}

/** A piece holds at least one grapheme, even one that is too wide. */
function breakWord(word: string, fits: (line: string) => boolean): string[] {
  const cuts = Array.from({ length: word.length + 1 }, (_, at) => at).filter((at) =>
    isGraphemeBoundary(word, at),
  );
  const pieces: string[] = [];
  for (let from = 0; from < cuts.length - 1; ) {
    let [low, high] = [from + 1, cuts.length - 1];
    while (low < high) {
      const middle = Math.ceil((low + high) / 2);
      if (fits(word.slice(cuts[from], cuts[middle]))) low = middle;
      else high = middle - 1;
    }
    pieces.push(word.slice(cuts[from], cuts[low]));
    from = low;
  }
  return pieces;
}

export function layoutText(
  text: string,
  align: TextAlign,
  measure: Measure,
  maxWidth = WRAP_WIDTH,
): TextLayout {
  const measured = wrapText(text, measure, maxWidth).map((line) => ({
    text: line,
    width: line ? measure(line) : 0,
  }));
  const width = Math.max(...measured.map((line) => line.width));
  const height = measured.length * LINE_HEIGHT;
  const lines = measured.map((line, index) => ({
    ...line,
    x: -width / 2 + (width - line.width) * SLACK_ON_THE_LEFT[align],
    y: -height / 2 + index * LINE_HEIGHT,
  }));
  return { lines, width, height, lineHeight: LINE_HEIGHT };
}

/** What counts as the object for a touch and for the selection frame. */
export function objectBox({ width, height }: TextLayout, style: TextStyle): Rect {
  const w = Math.max(width, MIN_BOX_WIDTH);
  return grow({ x: -w / 2, y: -height / 2, w, h: height }, ...BOX_PADDING[style]);
}

export function plateRects({ lines, lineHeight }: TextLayout): (Rect & { r: number })[] {
  return lines
    .filter(({ width }) => width > 0)
    .map(({ x, y, width }) => ({
      ...grow({ x, y, w: width, h: lineHeight }, ...BOX_PADDING.plate),
      r: PLATE_RADIUS,
    }));
}

/** The chosen colour goes to the outline or the plate, where there is one, and the letters stand out from it. */
export function textPaint(style: TextStyle, color: string): TextPaint {
  return {
    fill: style === "plain" ? color : contrastColor(color),
    stroke: style === "outline" ? { color, width: OUTLINE_WIDTH } : null,
    plate: style === "plate" ? color : null,
  };
}
