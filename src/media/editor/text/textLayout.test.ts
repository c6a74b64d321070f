/*
 * Pins down wrapping, alignment, boxes and paint with a measure that only counts units, so each
 * expected figure can be worked out by hand.
 */
import { expect, it } from "vitest";
import { layoutText, objectBox, plateRects, textPaint, wrapText } from "./textLayout";

/** Every UTF-16 unit is ten wide. */
const measure = (text: string) => text.length * 10;

// The limit of 50 is five units, and a line of exactly that width still fits, as "ab  c" does. A
// flag takes four units, so two of them need two lines.
it.each([
  ["between words, dropping the blanks at the break", "ab  c   de", ["ab  c", "de"]],
  ["at every kind of line break, keeping empty lines", " a\r\n\rb", ["a", "", "b"]],
  ["a long word, and goes on behind its last piece", "a bcdefghi j", ["a", "bcdef", "ghi j"]],
  ["never inside a flag or a letter with its accent", "🇷🇺🇷🇺e\u0301", ["🇷🇺", "🇷🇺", "e\u0301"]],
  ["around a grapheme that is too wide by itself", "a👨‍👩‍👧b", ["a", "👨‍👩‍👧", "b"]],
])("wraps %s", (_, text, lines) => {
  expect(wrapText(text, measure, 50)).toEqual(lines);
});

it.each([
  ["left", -20],
  ["center", -10],
  ["right", 0],
] as const)("aligns a short line %s, around the text's centre", (align, x) => {
  expect(layoutText("abcd\nab", align, measure).lines).toMatchObject([
    { x: -20, y: -125 },
    { x, y: 0 },
  ]);
});

// Three lines are 375 high, so the first slot starts at -187.5 and its plate 6 higher. The empty
// text is widened from 0 to 50, and the outline adds 8 on each side.
it("gives an empty line its height but no plate, and an empty text a box", () => {
  expect(plateRects(layoutText("ab\n\nab", "left", measure))).toMatchObject([
    { x: -40, y: -193.5, w: 80, h: 137 },
    { y: 56.5 },
  ]);
  expect(objectBox(layoutText("", "left", measure), "outline")).toEqual({ x: -33, y: -70.5, w: 66, h: 141 });
});

it.each([
  ["plain", { fill: "#FFD60A", stroke: null, plate: null }],
  ["outline", { fill: "#000000", stroke: { color: "#FFD60A", width: 16 }, plate: null }],
  ["plate", { fill: "#000000", stroke: null, plate: "#FFD60A" }],
] as const)("gives the chosen colour to the right part of the style %s", (style, paint) => {
  expect(textPaint(style, "#FFD60A")).toEqual(paint);
});
