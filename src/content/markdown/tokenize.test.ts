/*
 * Checks tokenize and, through it, toBlocks. Where only the split matters, a row is one outline
 * that holds both the input and the result: the draft is the outline with its notation taken out.
 * The exact fields of a token are compared in full in one longer example.
 */
import { describe, expect, it } from "vitest";
import { ZWSP as Z } from "./dialect";
import { toBlocks } from "./token";
import { tokenize } from "./tokenize";

/** The draft with its markers in angle brackets and a bar between two tokens of content. */
function outline(draft: string): string {
  // The bars beside a marker go, so a bar stays only between two content tokens: "a", "**", "b"
  // first join to "a|‹**›|b" and end as "a‹**›b".
  return tokenize(draft)
    .map(({ text, marker }) => (marker ? `‹${text}›` : text))
    .join("|")
    .replace(/\|?(‹[^›]*›)\|?/g, "$1");
}

describe("tokenizing a draft", () => {
  it("gives every token its styles, block and address", () => {
    // A marker has the styles outside its pair, so both "**" carry only italic while the label
    // between the brackets carries both styles. The comparison is strict: a key set to undefined
    // would fail it.
    expect(tokenize("__**[a](tel:1)**__\n> www.b")).toStrictEqual([
      { text: "__", styles: [], marker: true },
      { text: "**", styles: ["italic"], marker: true },
      { text: "[", styles: ["italic", "bold"], marker: true },
      { text: "a", styles: ["italic", "bold"], url: "tel:1" },
      { text: "](tel:1)", styles: ["italic", "bold"], marker: true },
      { text: "**", styles: ["italic"], marker: true },
      { text: "__", styles: [], marker: true },
      { text: "\n", styles: [] },
      { text: "> ", styles: [], marker: true, block: "quote" },
      { text: "www.b", styles: [], block: "quote", url: "https://www.b" },
    ]);
  });

  it.each([
    ["bold inside a word", "a‹**›b‹**›c"],
    ["underline inside a word", "a‹++›b‹++›c"],
    ["italic inside a word, in its explicit forms", `a‹${Z}__›b‹__${Z}›c`],
    ["an explicit underline past a plain close", `‹${Z}++›a++ b‹++${Z}›`],
    ["the first close, without counting pairs", "‹**›a __b‹**› c__"],
    ["a pair after one that was empty", "*‹**›*a‹**›"],
    ["nothing inside a link", "‹**›‹[›a**]b‹](x(**))›‹**›"],
    ["nothing inside an address", "‹__›see |www.a/__b__/c| d‹__›"],
    ["a close that ends an address", "‹**›www.a.b‹**›, c"],
    ["a link after one that failed", "[a](b c) ‹[›d‹](e)›"],
    ["a literal break", `a*‹${Z}›*b${Z}c`],
    ["quote lines", "‹>›\n‹> ›\n|>x"],
    ["code, verbatim", `‹\`\`\`js›‹\n›**a**\n*${Z}*‹\n›‹\`\`\`›`],
    ["empty code", "‹```›‹\n›‹```›\n‹```›‹\n›‹\n›‹```›"],
  ])("finds %s", (_, expected) => {
    // A draft in this table cannot itself contain ‹, › or |, since they are removed before
    // tokenizing.
    expect(outline(expected.replace(/[‹›|]/g, ""))).toBe(expected);
  });

  it.each(["x **y", "****", "__x__y", "𝐀__x__", "i++ and j++", "[](a)", "[a]()", "[a](b((c)))", "```"])(
    "leaves %j plain",
    (draft) => {
      // One single token is expected, so text given up as a marker must also be merged with the
      // plain text around it.
      expect(tokenize(draft)).toStrictEqual([{ text: draft, styles: [] }]);
    },
  );

  it("groups the content into blocks", () => {
    // The two code blocks are parted by one line break, which is held back and then put between
    // their texts, giving "d\ne". The breaks where the kind changes vanish.
    const blocks = toBlocks(tokenize("**a**\nb\n> c\n```\nd\n```\n```\ne\n```"));
    expect(blocks).toMatchObject([
      { kind: "paragraph", segments: [{ text: "a" }, { text: "\n" }, { text: "b" }] },
      { kind: "quote", segments: [{ text: "c" }] },
      { kind: "codeblock", text: "d\ne" },
    ]);
  });
});
