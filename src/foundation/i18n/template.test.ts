/*
 * Pins down how a text template is filled, in three tables: the category of a number, the
 * expansion of plural blocks, and the filling of placeholders. Blocks and placeholders are tested
 * apart here, though `t` runs them one after the other.
 */
import { describe, expect, it } from "vitest";
import { pluralCategory } from "./pluralCategory";
import { applyPlaceholders, applyPlurals } from "./template";

describe("plural categories", () => {
  it.each([
    ["ru", "one", [1, 21, 101]],
    ["ru", "few", [2, 4, 22, 2.5]],
    ["ru", "many", [0, 5, 11, 12, 14, 111, 112, 1.5, -1]],
    ["en", "one", [1]],
    ["en", "other", [0, 2, 21, 1.5]],
    ["fr", "one", [0, 1]],
    ["ja", "other", [1]],
  ])("in %s, %s is for %j", (language, category, numbers) => {
    expect(numbers.map((n) => pluralCategory(language, n))).toEqual(numbers.map(() => category));
  });
});

describe("plural blocks", () => {
  // It has no "few" or "many" form, so in Russian 5, which is "many", has to fall back to "other".
  const block = "{n, plural, one{# день} other{# дней}}";

  // A chosen form is not expanded again: its "#" signs are replaced even within a nested block,
  // but that block stays. Expansion goes on after the closing brace, and stops at a block that is
  // never closed.
  it.each([
    ["fall back to the other form", block, 5, "5 дней"],
    ["are empty without a fitting form", "a{n, plural, one{x}}b", 5, "ab"],
    ["are all expanded", `${block}, ${block}`, 21, "21 день, 21 день"],
    ["let the later of two like forms win", "{n,plural,one {a} ? one{b # #}}", 1, "b 1 1"],
    [
      "keep the braces inside a form",
      `{n, plural, one{{who} ${block}}}`,
      1,
      "{who} {n, plural, one{1 день} other{1 дней}}",
    ],
    ["stay whole for a number passed as text", block, "5", block],
    ["need the name right after the brace", "{ n, plural, other{#}}", 5, "{ n, plural, other{#}}"],
    ["end at one that is never closed", `${block} {n, plural, one{#}`, 1, "1 день {n, plural, one{#}"],
  ])("%s", (_, text, n, expected) => {
    expect(applyPlurals(text, { n }, "ru")).toBe(expected);
  });
});

describe("placeholders", () => {
  // Values come in through a replacer function, so "$&" stays literal, and a single pass leaves a
  // "{b}" inside a value alone. Null counts as no value, and "constructor" is not found because
  // own properties alone count. Line breaks and runs of blank characters shrink to one space,
  // while a single no-break space within a number stays.
  it.each([
    ["take zero, false and the empty text", "{a}|{b}|{c}", { a: 0, b: false, c: "" }, "0|false|"],
    ["stay without a value", "{a} {b} {constructor}", { a: null }, "{a} {b} {constructor}"],
    ["insert a value unread", "{a} {b}", { a: "{b} # $&", b: "x" }, "{b} # $& x"],
    ["are plain ASCII names only", "{имя} { a }", { имя: "x", a: "y" }, "{имя} { a }"],
    ["turn nothing around", "{a} left", { a: "\u2069\u202eAnn" }, "Ann left"],
    [
      "begin no line of their own",
      "{a} joined",
      { a: "Ann\r\nBob left\u2029Cid" },
      "Ann Bob left Cid joined",
    ],
    [
      "push nothing to the next line",
      "{a} joined",
      { a: `Ann${"\u2800\u200b\u00a0\u200d".repeat(30)}${"\uffa0".repeat(30)}Bob` },
      "Ann Bob joined",
    ],
    ["keep what holds a number together", "{a} points", { a: "1\u00a0000" }, "1\u00a0000 points"],
    ["keep a name from the right apart", "{a} left 5 groups", { a: "דנה" }, "\u2068דנה\u2069 left 5 groups"],
    ["survive a value that has no text form", "{a}", { a: { toString: 1 } }, "[object Object]"],
  ])("%s", (_, text, params, expected) => {
    expect(applyPlaceholders(text, params)).toBe(expected);
  });
});
