/*
 * Checks that the drawings agree with the motion tables, which are tied to them only by tag
 * strings, and pins how stages, states and unknown styles are handled. Drawings are compared as
 * data, so nothing is rendered. The last cases fix the starting colours of palettes and the
 * arithmetic of mixing.
 */
import { describe, expect, it } from "vitest";
import { glyphMotion } from "../motion/glyphMotion";
import { DRAWN_STAGES } from "../streakView";
import { GLYPH_STYLES, type GlyphStyle } from "../styles";
import { glyphNodes, strikeNodes } from "./glyphNodes";
import type { GlyphNode } from "./nodes";
import { glyphColors, mix } from "./palettes";

/**
 * Gathers tags at every depth of groups. The empty arrays vanish in the flattening, and the set
 * and the sort make the result independent of repeats and drawing order.
 */
function tagsOf(nodes: readonly GlyphNode[]): string[] {
  const tags = nodes.flatMap((node) =>
    [node.anim ?? [], node.kind === "group" ? tagsOf(node.children) : []].flat(),
  );
  return [...new Set(tags)].sort();
}

describe("the glyphs", () => {
  it.each(GLYPH_STYLES)("%s moves exactly the parts that it draws, at every stage", (style) => {
    for (const stage of DRAWN_STAGES) {
      const moved = Object.keys(glyphMotion(style, stage, "alive")).sort();
      expect(moved, `stage ${stage}`).toEqual(tagsOf(glyphNodes(style, stage, "alive")));
    }
  });

  it.each(["battery", "signal"] as const)("%s lights a cell a stage, and one when gray", (style) => {
    // There are only five cells, so the sixth tag at stage 6 is the star's, which sorts last.
    expect(DRAWN_STAGES.map((stage) => tagsOf(glyphNodes(style, stage, "alive")).length)).toEqual([
      1, 2, 3, 4, 5, 6,
    ]);
    expect(tagsOf(glyphNodes(style, 6, "alive")).at(-1)).toBe("star0");
    expect(tagsOf(glyphNodes(style, 6, "gray"))).toEqual(["cell0"]);
  });

  it("lets a gray pet sleep fully grown, and strikes a broken one through", () => {
    const asleep = glyphNodes("pet_fox_f", 5, "gray");
    expect(tagsOf(asleep)).toEqual(["body", "zzz"]);
    // The stage asked for has no effect on a gray pet.
    expect(glyphNodes("pet_fox_f", 1, "gray")).toEqual(asleep);
    expect(glyphNodes("pet_fox_f", 6, "broken")).toEqual([...asleep, ...strikeNodes()]);
  });

  it("draws the nearest stage for one that has no picture", () => {
    expect(glyphNodes("fire", 0, "alive")).toEqual(glyphNodes("fire", 1, "alive"));
    expect(glyphNodes("fire", 7, "alive")).toEqual(glyphNodes("fire", 6, "alive"));
  });

  it.each(["ring", "pet_owl_m", "constructor"])("refuses the style %s", (style) => {
    // "constructor" is inherited by every plain object, so a lookup that did not ask for an own
    // key would find something.
    expect(() => glyphNodes(style as GlyphStyle, 1, "alive")).toThrow(`Неизвестный стиль серии: ${style}`);
  });

  it.each([
    ["fire", "alive", false, "#5B5BF0"],
    ["fire", "broken", false, "#77777F"],
    ["orbit", "alive", false, "#5DCAFF"],
    ["sprout", "gray", false, "#C9A24A"],
    ["pet_wolf_m", "gray", false, "#C9C7C0"],
    ["pet_wolf_m", "alive", true, "#9A98A2"],
    ["pet_cat_m", "alive", true, "#9FD0FF"],
  ] as const)("colours %s, %s, light: %s", (style, state, light, start) => {
    expect(glyphColors(style, 3, state, { light })[0]).toBe(start);
  });

  it("mixes colours channel by channel", () => {
    // Red goes from 0 to 10 and gives 5, padded to "05"; green goes from 255 to 0 and gives 127.5,
    // rounded to 128 or "80"; blue is equal at both ends.
    expect(mix("#00FF10", "#0A0010", 0.5)).toBe("#058010");
  });
});
