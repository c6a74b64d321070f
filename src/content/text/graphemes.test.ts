/*
 * Checks that splitting and clipping never separate an accent, an emoji sequence or a flag.
 */
import { describe, expect, it } from "vitest";
import { clipToGraphemes, splitGraphemes } from "./graphemes";

describe("graphemes", () => {
  // The lone surrogates stand low before high, because the other order would join them into one
  // character.
  it.each([
    ["a letter with its accent", ["e\u0301", "x"]],
    ["a joined family and a skin tone", ["👨‍👩‍👧", "👍🏽", "😀"]],
    ["flags in pairs, counted from the first", ["a", "🇷🇺", "🇬🇧", "🇷"]],
    ["a keycap and a tag sequence", ["1️⃣", "🏴\u{e0067}\u{e0062}\u{e007f}"]],
    ["nothing else", ["\r", "\n", "\udc00", "\ud800"]],
  ])("keep together %s", (_, graphemes) => {
    expect(splitGraphemes(graphemes.join(""))).toEqual(graphemes);
  });

  // The thumb takes 4 units: 3 cuts a pair and 2 strips the skin tone, so nothing remains.
  it.each([
    ["ab😀", 4, "ab😀"],
    ["ab😀", 3, "ab"],
    ["🇷🇺🇬🇧", 6, "🇷🇺"],
    ["👍🏽", 3, ""],
  ])("clip %s at %i units to '%s'", (text, max, clipped) => {
    expect(clipToGraphemes(text, max)).toBe(clipped);
  });
});
