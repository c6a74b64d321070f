/*
 * Fixes where long texts are cut and when a send or an edit is refused. The two tables use a tiny
 * limit, so that each body needs only a cut or two, and compare whole parts, with entity offsets
 * counted from the start of their own part. The last group uses the real limits.
 */
import { describe, expect, it } from "vitest";
import { rich, span } from "../../../tests/support/richText";
import { parseHubError } from "../../foundation/errors/errorBody";
import { assertEditFits } from "./limits";
import { splitForSend, splitRichText } from "./split";

/**
 * The upper half of the first window starts at position 5, and the bodies place their separators
 * on either side of it.
 */
const LIMIT = 10;
const link = (start: number, end: number) => span("link", start, end, { url: "tel:1" });
const mention = (start: number, end: number) => span("mention", start, end, { userId: "u" });

/**
 * Hands back the result when nothing is thrown, so the matcher that follows fails instead of
 * passing unnoticed.
 */
function errorOf(action: () => unknown): unknown {
  try {
    return action();
  } catch (error) {
    return error;
  }
}

describe("splitting a long message", () => {
  // In the accent case the space is at 7, but the part after it would start at 8 with the bare
  // accent, so the cut falls hard at 10. In the endless grapheme, 10 lies inside a surrogate pair,
  // so the first part ends at 9.
  it.each([
    ["nothing that fits, not even its spaces", " abcdefgh ", [" abcdefgh "]],
    ["at a paragraph before a later line", "aaaaa\n\nb\nccccc", ["aaaaa", "b\nccccc"]],
    ["at a line before a later sentence", "aaaaa\nb. ccccc", ["aaaaa", "b. ccccc"]],
    ["at a sentence before a later space", "aaaa… b ccccc", ["aaaa…", "b ccccc"]],
    [
      "at a space in the upper half before a paragraph in the lower",
      "a\n\nbbbb ccccc",
      ["a\n\nbbbb", "ccccc"],
    ],
    ["in the lower half before cutting a word", "aa bbbbbbbbb", ["aa", "bbbbbbbbb"]],
    ["hard, but never inside a flag", "🇷🇺🇷🇺🇷🇺", ["🇷🇺🇷🇺", "🇷🇺"]],
    ["not at a space that carries an accent", "aaaaaaa \u0301bbbb", ["aaaaaaa \u0301b", "bbb"]],
    [
      "an endless grapheme into full parts of whole characters",
      `a${"🏽".repeat(8)}`,
      ["a🏽🏽🏽🏽", "🏽🏽🏽🏽"],
    ],
    ["white space into nothing", " ".repeat(25), []],
  ])("cuts %s", (_, body, parts) => {
    expect(splitRichText({ body }, LIMIT)).toEqual(parts.map((part) => rich(part)));
  });

  // A link is cut only when no soft cut outside it exists: the space at 1 wins over the one at 7
  // inside the link, although it leaves a part of one unit. A cut mention vanishes from both
  // parts, while links and code are clipped and continue in the next one.
  it.each([
    [
      "before a mention",
      rich("aaaaaa@b cccc", mention(6, 13)),
      [rich("aaaaaa"), rich("@b cccc", mention(0, 7))],
    ],
    [
      "through a mention that fills the window",
      rich("@aaaaaaaaabb", mention(0, 12)),
      [rich("@aaaaaaaaa"), rich("bb")],
    ],
    [
      "before a link, even early",
      rich("a bbbbb cccc", link(2, 12)),
      [rich("a"), rich("bbbbb cccc", link(0, 10))],
    ],
    [
      "at a space in a link rather than hard",
      rich("aabbbbb cccc", link(2, 12)),
      [rich("aabbbbb", link(2, 7)), rich("cccc", link(0, 4))],
    ],
    [
      "code at its line breaks only, keeping its indentation",
      rich("ab\n  c d e f", span("pre", 0, 12, { lang: "js" })),
      [rich("ab", span("pre", 0, 2, { lang: "js" })), rich("  c d e f", span("pre", 0, 9, { lang: "js" }))],
    ],
  ])("cuts %s", (_, value, parts) => {
    expect(splitRichText(value, LIMIT)).toEqual(parts);
  });
});

describe("the limits of a send", () => {
  it("allow three full parts", () => {
    // Without any separator each cut is hard and fills its part, so 3 × 4096 = 12288 units just
    // fit.
    expect(splitForSend({ body: "a".repeat(12288) }).map(({ body }) => body.length)).toEqual([
      4096, 4096, 4096,
    ]);
  });

  it("refuse a shorter text that needs four, in the form of a hub error", () => {
    // Two paragraphs with their break take 4202 units, more than one message holds, so each gets
    // its own part. The total is 4 × 2100 + 3 × 2 = 8406, well below `max`.
    const body = Array(4).fill("a".repeat(2100)).join("\n\n");
    const error = errorOf(() => splitForSend({ body }));
    expect(error).toMatchObject({
      name: "MessageTooLongError",
      code: "MESSAGE_TOO_LONG",
      n: 8406,
      max: 12288,
    });
    // The error's message is JSON in the hub's format, which lets the same parser read it.
    expect(parseHubError(error)).toMatchObject({
      error: "MESSAGE_TOO_LONG",
      details: { n: 8406, max: 12288 },
    });
  });

  it("refuse an edit beyond one message", () => {
    expect(() => assertEditFits({ body: "a".repeat(4096) })).not.toThrow();
    expect(errorOf(() => assertEditFits({ body: "a".repeat(4097) }))).toMatchObject({
      code: "MESSAGE_EDIT_TOO_LONG",
      n: 4097,
      max: 4096,
    });
  });
});
