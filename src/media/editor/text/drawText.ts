/*
 * Measures texts and paints them on a canvas. `fontMeasure` gives line widths to `layoutText`,
 * `textLayoutOf` caches the finished layout, and `drawPlacedText` paints that layout through the
 * object's matrix. Measuring and painting both go through `lineParagraph`, so they use the same
 * font string. Font readiness is read at the time of the call, and it is part of the cache keys.
 */
import { createSurface } from "../../../platform/canvas";
import { SANS_SERIF } from "../../../platform/sansSerif";
import type { TextObject } from "../document/editDoc";
import type { AffineMatrix, Rect, Size } from "../document/geometry";
import { type Canvas, drawUnder } from "../ink/raster";
import { fontStatus } from "./fontLoader";
import { SYSTEM_FONT, textFont } from "./fonts";
import { objectMatrix } from "./objectGeometry";
import {
  LAYOUT_FONT_SIZE,
  layoutText,
  type Measure,
  objectBox,
  plateRects,
  type TextLayout,
  type TextPaint,
  textPaint,
} from "./textLayout";

export interface PassPaint {
  color: string;
  fontSize?: number;
  /** With a stroke, the outline is drawn in place of the letters. */
  stroke?: TextPaint["stroke"];
}

export interface Paragraph extends Size {
  /** From its top left. */
  paint(canvas: Canvas, x: number, y: number): void;
}

/** A cache that is emptied whole when it is full. */
function boundedCache<Value>(maxEntries: number) {
  const entries = new Map<string, Value>();
  return (key: string, make: () => Value): Value => {
    const known = entries.get(key);
    // Compared with undefined, so that a width of 0 counts as known.
    if (known !== undefined) return known;
    // With room for 300, the 301st new key empties the map and is then stored alone.
    if (entries.size >= maxEntries) entries.clear();
    const value = make();
    entries.set(key, value);
    return value;
  };
}

const cachedWidth = boundedCache<number>(4000);
const cachedLayout = boundedCache<TextLayout>(300);

/** What was measured in the fallback face must not be found again once the font is ready. */
const fontKey = (id: string) => `${id}|${fontStatus(id)}`;

/**
 * One canvas shared by all measuring, so its font must be set before a text is measured.
 */
let ruler: Canvas | undefined;

/**
 * Until a font is ready its texts are set in the system font. The sans-serif list stands last in
 * either case.
 */
function canvasFont(id: string, size: number): string {
  const { family, weight } = fontStatus(id) === "ready" ? textFont(id) : SYSTEM_FONT;
  return `${weight} ${size}px ${family === null ? "" : `"${family}", `}${SANS_SERIF}`;
}

/** One line, never wrapped. */
export function lineParagraph(
  text: string,
  fontId: string,
  { color, fontSize = LAYOUT_FONT_SIZE, stroke }: PassPaint,
): Paragraph {
  const font = canvasFont(fontId, fontSize);
  ruler ??= createSurface(1, 1).ctx;
  ruler.font = font;
  // The font's own box, not the ink of these letters, so "a" and "g" in one font get equal
  // heights.
  const { width, fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent } = ruler.measureText(text);
  return {
    width,
    height: ascent + descent,
    // `fillText` and `strokeText` count from the baseline, hence the ascent: with y at 10 and an
    // ascent of 24 the baseline is at 34.
    paint(canvas, x, y) {
      canvas.font = font;
      if (!stroke) {
        canvas.fillStyle = color;
        return canvas.fillText(text, x, y + ascent);
      }
      canvas.strokeStyle = stroke.color;
      canvas.lineWidth = stroke.width;
      // Mitred joins would throw spikes from sharp corners of letters.
      canvas.lineJoin = "round";
      canvas.strokeText(text, x, y + ascent);
    },
  };
}

export function fontMeasure(fontId: string): Measure {
  return (text) =>
    cachedWidth(`${fontKey(fontId)}|${text}`, () => lineParagraph(text, fontId, { color: "#000000" }).width);
}

/**
 * Style and colour are left out of the key because they do not affect the layout. Equal texts
 * share one layout object, so callers must not change it.
 */
export function textLayoutOf({ font, align, text }: TextObject): TextLayout {
  return cachedLayout(`${fontKey(font)}|${align}|${text}`, () => layoutText(text, align, fontMeasure(font)));
}

export const boxOf = (object: TextObject): Rect => objectBox(textLayoutOf(object), object.style);

/** The drop that centres a line in its slot. */
const fontBoxOffset = (lineHeight: number, paragraphHeight: number) => (lineHeight - paragraphHeight) / 2;

/** In layout units around the origin. */
export function drawTextObject(canvas: Canvas, { style, color, font }: TextObject, layout: TextLayout): void {
  const { fill, stroke, plate } = textPaint(style, color);
  if (plate) {
    // All plates form one path and are filled once, so a translucent colour does not darken where
    // they overlap.
    canvas.beginPath();
    for (const { x, y, w, h, r } of plateRects(layout)) canvas.roundRect(x, y, w, h, r);
    canvas.fillStyle = plate;
    canvas.fill();
  }
  // The outline goes first, because half its width falls inside the letters and the fill then
  // covers that half.
  const passes: PassPaint[] = stroke ? [{ color: fill, stroke }, { color: fill }] : [{ color: fill }];
  for (const { text, x, y } of layout.lines.filter((line) => line.text !== "")) {
    for (const pass of passes) {
      const paragraph = lineParagraph(text, font, pass);
      paragraph.paint(canvas, x, y + fontBoxOffset(layout.lineHeight, paragraph.height));
    }
  }
}

/** On its place of the photo; `view` leads from source pixels to the canvas. */
export function drawPlacedText(canvas: Canvas, source: Size, object: TextObject, view: AffineMatrix): void {
  drawUnder(canvas, objectMatrix(source, object, view), () =>
    drawTextObject(canvas, object, textLayoutOf(object)),
  );
}
