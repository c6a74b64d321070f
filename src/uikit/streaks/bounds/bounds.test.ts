/*
 * Checks how the box around a glyph's drawing is measured and how that box is turned into a place
 * in a line of text. The measuring cases feed in small hand-written nodes whose boxes can be
 * worked out on paper. The placing cases use the real drawings, so a change to the artwork can
 * alter their numbers.
 */
import { describe, expect, it } from "vitest";
import { type GlyphNode, group, neon, solid } from "../drawing/nodes";
import { scaleAt } from "../drawing/shapes";
import { DRAWN_STAGES } from "../streakView";
import { GLYPH_STYLES } from "../styles";
import { nodesBox } from "./nodesBox";
import { glyphBox, glyphPlacement, styleHeight } from "./placement";

/**
 * Curves are measured from samples and scales leave fractions, so numbers are compared within a
 * tolerance: one digit allows a difference below 0.05.
 */
const near = (numbers: number[], digits = 1) => numbers.map((value) => expect.closeTo(value, digits));

describe("measuring a drawing", () => {
  // The expected numbers are x, y, width and height. In the nested case the stroke reaches from -2
  // to 102; halving about 50 gives 24 to 76, and the shift by 10 gives 34 to 86, hence x 34 and
  // width 52.
  it.each<[string, GlyphNode[], number[]]>([
    ["nothing", [], [50, 50, 0, 0]],
    ["a lone move, with half its stroke around it", [neon("M5 5", 2)], [4, 4, 2, 2]],
    ["numbers after a relative move as lines", [solid("m1 1 4 0 0 3z l-1-1")], [0, 0, 5, 4]],
    ["numbers without blanks between them", [solid("M.5.5h1e1v-2")], [0.5, -1.5, 10, 2]],
    ["a curve and not its control points", [solid("M0 0Q5 10 10 0T20 0")], [0, -5, 20, 10]],
    ["a smooth cubic curve", [solid("M0 0c0 8 10 8 10 0s10-8 10 0")], [0, -6, 20, 12]],
    ["the small arc", [solid("M10 0A10 10 0 0 1 0 10")], [0, 0, 10, 10]],
    ["the large arc", [solid("M10 0A10 10 0 1 0 0 10")], [-10, -10, 20, 20]],
    ["an arc whose radii are too short", [solid("M0 0A1 1 0 0 1 20 0")], [0, -10, 20, 10]],
    ["an arc on a turned axis", [solid("M0 0A20 5 90 0 1 10 0")], [0, -20, 10, 20]],
    ["an arc without a radius as its end", [solid("M0 0A0 9 0 1 1 4 0")], [0, 0, 4, 0]],
    [
      "strokes in nested groups",
      [group("translate(10)", [group(scaleAt(0.5), [neon("M0 0H100", 4)])])],
      [34, 24, 52, 2],
    ],
  ])("measures %s", (_, nodes, box) => {
    // Object.values relies on nodesBox building its result in the order x, y, width, height.
    expect(Object.values(nodesBox(nodes))).toEqual(near(box));
  });

  // Unknown input has to throw, as a wrong box would go unnoticed. The third case puts numbers
  // after a close, where no command is left to repeat.
  it.each([
    [group("rotate(4)", []), "glyphBounds: transform rotate не поддержан"],
    [solid("M0 0B1 1"), "glyphBounds: команда пути B не поддержана"],
    [solid("M0 0Z1 1"), "не поддержана"],
    [{ kind: "text" } as unknown as GlyphNode, "glyphBounds: неизвестный примитив"],
  ])("refuses %j", (node, message) => {
    expect(() => nodesBox([node])).toThrow(message);
  });
});

describe("placing a glyph in a line", () => {
  it("stands it on the bottom edge, at the scale of the style's tallest stage", () => {
    // The box is 73 high, but the canvas of 24.845 means a scale of 20 / 80.5, set by a taller
    // stage. The top follows as 20 - (16.5 + 73) * 0.24845 = -2.236.
    expect(glyphBox("signal", 1, false)).toEqual({ x: 10.5, y: 16.5, width: 67, height: 73 });
    expect(Object.values(glyphPlacement("signal", 1, false, 20))).toEqual(
      near([24.845, -2.609, -2.236, 16.646], 3),
    );
  });

  it("counts ears that reach out of the square", () => {
    expect([glyphBox("pet_bunny_f", 5, false).y, styleHeight("pet_bunny_f")]).toEqual(near([-10.3, 110.5]));
  });

  it.each(GLYPH_STYLES)("gives every stage of %s a width, on a canvas without the wide glow", (style) => {
    for (const stage of DRAWN_STAGES) {
      const { canvas, width } = glyphPlacement(style, stage, false, 20);
      expect(width).toBeGreaterThan(4);
      // The canvas is 100 * 20 / styleHeight, so staying below 28 requires a style's tallest
      // drawing to exceed about 71 units.
      expect(canvas).toBeLessThan(28);
    }
  });
});
