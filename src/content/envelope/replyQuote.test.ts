/*
 * Checks how a quote is cut from a selection, how a received one is clipped or refused, and which
 * text a reply's header shows.
 */
import { describe, expect, it } from "vitest";
import { makeReplyQuote, parseReplyQuote, replyHeaderText } from "./replyQuote";

describe("a reply's quote", () => {
  // In the first case the start is raised from -1 to 0 and the two leading spaces move the offset
  // to 2. In the last, both ends become 0 and nothing is selected.
  it.each([
    ["a reversed selection, trimmed", 99, -1, { text: "hello", offset: 2 }],
    ["a part", 3, 5, { text: "el", offset: 3 }],
    ["white space", 0, 2, undefined],
    ["a range before the text", -5, -2, undefined],
  ])("is made of %s", (_, anchor, focus, quote) => {
    expect(makeReplyQuote("  hello  ", anchor, focus)).toEqual(quote);
  });

  it("is clipped on receipt, never inside a flag", () => {
    // The first flag takes units 1023 to 1026. A plain cut at 1024 would leave half of it, so the
    // whole flag must go.
    const letters = "a".repeat(1022);
    expect(parseReplyQuote({ text: `${letters}🇷🇺🇬🇧`, offset: 0, x: 1 })).toEqual({
      text: letters,
      offset: 0,
    });
  });

  it.each([
    ["a negative offset", { text: "a", offset: -1 }],
    ["a fractional offset", { text: "a", offset: 1.5 }],
    ["an offset in words", { text: "a", offset: "3" }],
    ["a blank text", { text: "  ", offset: 0 }],
    ["a text that is blank once clipped", { text: `${" ".repeat(1024)}a`, offset: 0 }],
  ])("is refused with %s", (_, raw) => {
    expect(parseReplyQuote(raw)).toBeUndefined();
  });
});

describe("a reply's header", () => {
  // The order is quote, live text, excerpt. An empty live text still wins over the excerpt, and
  // then gives way to the fallback.
  it.each([
    ["the quote, in one line", { quote: { text: "a \n\n b  c", offset: 0 } }, "live", "a b  c", true],
    ["the live text before the excerpt", { excerpt: "x" }, "live", "live", false],
    ["the excerpt of a message that is not loaded", { excerpt: "x" }, undefined, "x", false],
    ["the fallback for an empty live text", { excerpt: "x" }, "", "Сообщение", false],
  ])("shows %s", (_, members, live, text, quote) => {
    expect(replyHeaderText({ msgId: "m", senderId: "u", ...members }, live, "Сообщение")).toEqual({
      text,
      quote,
    });
  });
});
