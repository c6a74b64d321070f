/*
 * Runs arbitrary input through the rich text operations and checks properties that must hold
 * whatever was parsed, instead of exact outputs. One helper sends a text through both readers,
 * then hands each resulting value to the writers and the splitter. The first test feeds it short
 * random jumbles, the second a megabyte of one repeated unit.
 */
import { describe, expect, it } from "vitest";
import { seededRandom } from "../../tests/support/seededRandom";
import { replyHeaderText } from "./envelope/replyQuote";
import { tokenize } from "./markdown/tokenize";
import {
  fromMarkdown,
  fromWhatsApp,
  hasListLines,
  richTextToHtml,
  richTextToPlain,
  splitRichText,
  toMarkdown,
  validateEntities,
} from "./richText";

/**
 * The surrogate halves, the joiner and the half flag can land side by side, so valid and broken
 * characters both turn up.
 */
const SYNTAX = [
  ...[
    "*",
    "**",
    "_",
    "__",
    "~",
    "~~",
    "+",
    "++",
    "\u200b",
    "[",
    "](",
    "(",
    ")",
    "](tel:1)",
    "](zuna://user/u)",
  ],
  ...["\n", "\n> ", "\n>", "\n```", "www.", "https://", "a", "1234", " ", ".", "<", "😀", "🇷", "\u0301"],
  ...["\ud800", "\udc00", "\u200d"],
];

/**
 * Splitting drops separators and trims the parts, so only the other characters can be compared
 * afterwards.
 */
const visible = (text: string) => text.replace(/\s/g, "");

/** Sends a text through every reader and writer, and checks what each of them promises for any input. */
function checkEveryOperation(text: string, limit: number): void {
  const tokens = tokenize(text).map((token) => token.text);
  // Comparing down to a boolean keeps a failure from printing a diff of a megabyte.
  expect(tokens.join("") === text && !tokens.includes("")).toBe(true);

  for (const value of [fromMarkdown(text), fromWhatsApp(text)]) {
    // An equal count means that validation found nothing to drop from what the reader produced.
    expect(validateEntities(value.body, value.entities)).toHaveLength(value.entities?.length ?? 0);
    // The `[ >]` after the name matters: without it `<script` would pass as `<s`.
    expect(richTextToHtml(value)).not.toMatch(/<(?!\/?(?:a|br|strong|em|s|u|pre|code|blockquote)[ >])/);
    expect(richTextToPlain(value).length).toBeGreaterThanOrEqual(value.body.length);
    expect(() => toMarkdown(value)).not.toThrow();

    const parts = splitRichText(value, limit).map(({ body }) => body);
    expect(parts.every((part) => part.length <= limit)).toBe(true);
    expect(visible(parts.join("")) === visible(value.body)).toBe(true);
  }
  hasListLines([{ text, styles: [] }]);
  replyHeaderText({ msgId: "m", senderId: "u" }, text, "");
}

describe("text from other people", () => {
  it("breaks no promise when it is a jumble of syntax", () => {
    const random = seededRandom(3);
    for (let round = 0; round < 1500; round++) {
      checkEveryOperation(random.list(0, 30, () => random.pick(SYNTAX)).join(""), random.int(1, 20));
    }
  });

  // At this size anything quadratic runs for minutes, so the time limit needs no fine tuning.
  it.each(["[", "*", "`", " ", "\n", "1", "\u0301", "\ud800", "🇷", " __a", "[a](b", "www.)"])(
    "does not hang on a megabyte of %j",
    { timeout: 60_000 },
    (unit) => {
      // `length` counts UTF-16 units, so the half flag, with 2 units, is repeated 500,000 times.
      checkEveryOperation(unit.repeat(1_000_000 / unit.length), 4096);
    },
  );
});
