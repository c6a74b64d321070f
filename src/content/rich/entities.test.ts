/*
 * Checks the rules that entities must meet before they are used: validation of raw lists, the
 * addresses that may be opened, and how slicing and trimming move or drop entities. The validation
 * tables share one body, so their offsets only make sense against it. Expected lists are in
 * canonical order, which differs from the input order in several rows.
 */
import { describe, expect, it } from "vitest";
import { rich, span } from "../../../tests/support/richText";
import { validateEntities } from "./entities";
import { safeHref } from "./links";
import { sliceRichText, trimRichText } from "./slice";

/**
 * The lines cover 0 to 3, 4 to 7 and 8 to 11. The emoji takes units 9 and 10, so an edge at 10
 * would split it, and 12 is past the end.
 */
const BODY = "abc\ndef\ng😀";
const link = (start: number, end: number, url = "tel:1") => span("link", start, end, { url });
const mention = (start: number, end: number, userId = "u-1") => span("mention", start, end, { userId });

describe("validating entities", () => {
  // Each row must lose all its entries. The quote from 0 to 4 takes in the line break and so ends
  // at "d", not at the end of a line.
  it.each([
    ["what is no record", [null, 7, "bold", []]],
    ["a type that is empty or too long", [span("", 0, 1), span("x".repeat(33), 0, 1)]],
    ["numbers that are not whole", [span("bold", 0.5, 1.5), { type: "bold", offset: "0", length: 1 }]],
    ["ranges that are empty or outside", [span("bold", 1, 1), span("bold", -1, 1), span("bold", 0, 12)]],
    ["an edge inside a surrogate pair", [span("bold", 8, 10), span("bold", 10, 11)]],
    ["blocks that are not whole lines", [span("quote", 1, 3), span("pre", 0, 2), span("quote", 0, 4)]],
    ["unsafe and endless links", [link(0, 1, "javascript:x"), link(0, 1, `tel:${"1".repeat(2045)}`)]],
    ["mentions of no possible user", [mention(0, 1, "../x"), mention(0, 1, ""), span("mention", 0, 1)]],
  ])("drops %s", (_, raw) => {
    expect(validateEntities(BODY, raw)).toEqual([]);
  });

  // Order settles the conflicts: by offset, then the longer first, then by type name, which puts
  // "link" before "mention" and "pre" before "quote". The two strikes merge to 0 to 5, become
  // longer than the code and so come before it, which drops the code.
  it.each([
    [
      "merges touching runs of one style only",
      [span("bold", 3, 5), span("italic", 5, 6), span("bold", 0, 3), span("bold", 1, 2)],
      [span("bold", 0, 5), span("italic", 5, 6)],
    ],
    [
      "lets styles, quotes and references overlap",
      [link(1, 2), span("quote", 0, 7), span("bold", 0, 7), mention(2, 3)],
      [span("bold", 0, 7), span("quote", 0, 7), link(1, 2), mention(2, 3)],
    ],
    ["prefers a link to an equal mention", [mention(0, 2), link(0, 2)], [link(0, 2)]],
    ["prefers the earlier reference", [link(1, 3), mention(0, 2)], [mention(0, 2)]],
    ["prefers code to an equal quote", [span("quote", 0, 3), span("pre", 0, 3)], [span("pre", 0, 3)]],
    ["drops a style inside code", [span("bold", 1, 2), span("pre", 0, 3)], [span("pre", 0, 3)]],
    [
      "drops code under a style that merging made longer",
      [span("pre", 0, 3), span("strike", 0, 2), span("strike", 2, 5)],
      [span("strike", 0, 5)],
    ],
    [
      "loses a bad language and stray fields, not their entities",
      [
        span("pre", 0, 3, { lang: "c sharp" }),
        span("pre", 4, 7, { lang: "c#" }),
        span("bold", 8, 9, { x: 1 }),
      ],
      [span("pre", 0, 3), span("pre", 4, 7, { lang: "c#" }), span("bold", 8, 9)],
    ],
    [
      "carries an unknown type through any conflict, with its scalars",
      [span("pre", 0, 3), span("spoiler", 1, 2, { a: "x", nested: {}, b: true, long: "x".repeat(2049) })],
      [span("pre", 0, 3), span("spoiler", 1, 2, { a: "x", b: true })],
    ],
  ])("%s", (_, raw, valid) => {
    // Merging lengthens a run in place, so it has to work on copies; the clone shows whether the
    // caller's entries were changed.
    const untouched = structuredClone(raw);
    expect(validateEntities(BODY, raw)).toStrictEqual(valid);
    expect(raw).toEqual(untouched);
  });

  it("keeps the first eight fields of an unknown type", () => {
    const fields = Object.fromEntries([..."abcdefghijkl"].map((name) => [name, 1]));
    const [entity] = validateEntities(BODY, [span("spoiler", 0, 1, fields)]);
    // The first three keys are type, offset and length, which are written before the foreign
    // fields.
    expect(Object.keys(entity!).slice(3).join("")).toBe("abcdefgh");
  });

  it("counts failing entries among the hundred that it reads", () => {
    // A free unit between the runs keeps them from touching, or they would merge into one.
    const valid = Array.from({ length: 100 }, (_, index) => span("bold", index * 2, index * 2 + 1));
    // The null uses up one of the hundred places, so the last valid entry is never read.
    expect(validateEntities("x".repeat(200), [null, ...valid])).toEqual(valid.slice(0, 99));
  });
});

describe("opening a link", () => {
  it.each([
    ["WWW.a.b", "https://WWW.a.b"],
    ["HTTPS://a.b", "HTTPS://a.b"],
    ["mailto:a@b.c", "mailto:a@b.c"],
    ["zuna://user/1", null],
    ["a.b/https://c", null],
    ["https://a.b/\u202egnp.exe", null],
    ["https://a\u200b.b", null],
    ["https://a.b/\u0085", null],
  ])("of %j gives %j", (url, href) => {
    expect(safeHref(url)).toBe(href);
  });
});

describe("cutting a value", () => {
  const value = rich("abcdef", link(0, 3), mention(3, 6));

  // From 1 to 5 the link keeps its part, 0 to 2 in the new body, but the mention loses its last
  // unit and goes entirely. An end past the body is clamped.
  it.each([
    ["clips a link and drops a cut mention", 1, 5, rich("bcde", link(0, 2))],
    ["clamps the range and keeps a whole mention", 3, 99, rich("def", mention(0, 3))],
    ["gives nothing for a reversed range", 4, 2, rich("")],
  ])("%s", (_, start, end, cut) => {
    expect(sliceRichText(value, start, end)).toStrictEqual(cut);
  });

  // Unlike a slice, trimming shortens a mention instead of dropping it. White space inside code
  // counts as content: only the breaks around " x " go.
  it.each([
    ["shifts what it keeps", rich("  ab  ", span("bold", 2, 4)), rich("ab", span("bold", 0, 2))],
    ["clips a mention", rich(" ab", mention(0, 3)), rich("ab", mention(0, 2))],
    ["stops at code", rich("\n x \n", span("pre", 1, 4)), rich(" x ", span("pre", 0, 3))],
    ["leaves nothing of white space", rich(" \ufeff\n", span("bold", 0, 3)), rich("")],
  ])("trimming %s", (_, untrimmed, trimmed) => {
    expect(trimRichText(untrimmed)).toStrictEqual(trimmed);
  });
});
