/*
 * Checks that emoji are counted, deleted and inserted as whole glyphs, and that the catalogue
 * agrees with the reaction envelope. The editing cases build a text and a caret or selection by
 * hand and compare both the new text and the new caret. The last test runs the whole catalogue
 * through encoding and parsing.
 */
import { describe, expect, it } from "vitest";
import { encodeReactionEnvelope } from "../../content/envelope/encode";
import { parseEnvelope } from "../../content/envelope/parse";
import { allEmojiGlyphs, emojiGroups } from "./emojiCatalogue";
import { deleteBackward, emojiOnlyCount, insertAtSelection } from "./emojiText";

it.each([
  ["😀 \n🇷🇺\u00A0👍🏽", 3],
  ["👩‍👩‍👧‍👦", 1],
  ["🧑🏻‍❤️‍💋‍🧑🏿", 1],
  ["\u2764\u2764\uFE0F1️⃣", 3],
  ["😀😀😀😀", 0],
  ["😀a", 0],
  ["1", 0],
  [" ", 0],
])("%j is a message of %i emoji", (text, count) => {
  expect(emojiOnlyCount(text)).toBe(count);
});

describe("backspace", () => {
  it.each([
    ["an emoji with its tone", "a", "👍🏽"],
    ["both letters of a flag", "🇷🇺", "🇸🇪"],
    ["a whole family", "👩", "👩‍👩‍👧‍👦"],
    ["an emoji with its selector", "a", "❤️"],
    ["nothing of the selector that colours the emoji before", "❤️", "😀"],
    ["both units of a rare letter", "a", "𝒳"],
    ["one letter", "😀", "a"],
    ["nothing at the start", "", ""],
  ])("takes %s", (_, kept, taken) => {
    // Offsets count UTF-16 units: "a" and a thumb with its tone give 1 + 4 = 5. The "!" behind the
    // caret must survive.
    const caret = kept.length + taken.length;
    expect(deleteBackward(`${kept}${taken}!`, { start: caret, end: caret })).toEqual({
      text: `${kept}!`,
      caret: kept.length,
    });
  });
});

// In the second case 9 is clamped to 4 and the ends are swapped, so 2 to 4 is replaced and the
// caret lands at 2 + 2 = 4.
it("takes a selection whose ends are swapped or out of range", () => {
  expect(deleteBackward("abcd", { start: 3, end: 1 })).toEqual({ text: "ad", caret: 1 });
  expect(insertAtSelection("abcd", { start: 9, end: 2 }, "😀")).toEqual({ text: "ab😀", caret: 4 });
});

it("offers nothing that others would not take for a reaction", async () => {
  const glyphs = allEmojiGlyphs(await emojiGroups());
  const arrives = (emoji: string) =>
    parseEnvelope(encodeReactionEnvelope("c", { senderId: "u", msgId: "m" }, [emoji]));
  // An empty catalogue would let the next check pass without testing a single glyph.
  expect(glyphs.length).toBeGreaterThan(3000);
  expect(glyphs.filter((emoji) => !JSON.stringify(arrives(emoji)).includes(emoji))).toEqual([]);
});
