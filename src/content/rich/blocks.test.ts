/*
 * Checks how toRichBlocks divides a body into paragraphs, quotes and code, and then how the text
 * of one paragraph is divided into runs. The values are built from a body and spans given by start
 * and end. All comparisons are strict, so an optional field that does not apply must be absent,
 * not undefined.
 */
import { describe, expect, it } from "vitest";
import { rich, span } from "../../../tests/support/richText";
import { toRichBlocks } from "./blocks";

const run = (text: string, fields: object = {}) => ({ text, styles: [], ...fields });
const paragraph = (...segments: object[]) => ({ kind: "paragraph", segments });
const code = (text: string, fields: object = {}) => ({ kind: "codeblock", text, ...fields });

describe("blocks", () => {
  // In the second row the code covers 3 to 4, so the breaks at 2 and 4 belong to nobody, while
  // those at 0 and 6 remain text. With two breaks between blocks both are counted in `gapBefore`;
  // with three, the middle one becomes a paragraph of its own.
  it.each([
    ["are none in an empty body", rich(""), []],
    [
      "take one line break on each side and leave the others",
      rich("\na\nb\nc\n", span("pre", 3, 4, { lang: "js" })),
      [paragraph(run("\na")), code("b", { lang: "js" }), paragraph(run("c\n"))],
    ],
    ["may touch", rich("a\nb", span("pre", 0, 1), span("pre", 2, 3)), [code("a"), code("b")]],
    [
      "remember a blank line between them",
      rich("a\n\nb", span("pre", 0, 1), span("quote", 3, 4)),
      [code("a"), { kind: "quote", segments: [run("b")], gapBefore: 2 }],
    ],
    [
      "make a paragraph of a wider gap",
      rich("a\n\n\nb", span("pre", 0, 1), span("pre", 4, 5)),
      [code("a"), paragraph(run("\n")), code("b")],
    ],
    [
      "skip an unknown type and a block that overlaps another",
      rich("a\nb\ncd", span("pre", 0, 3), span("quote", 2, 6), span("spoiler", 4, 5)),
      [code("a\nb"), paragraph(run("cd"))],
    ],
  ])("%s", (_, value, blocks) => {
    expect(toRichBlocks(value)).toStrictEqual(blocks);
  });

  it("carry offsets and no autolinks when asked so", () => {
    const value = rich("a\n1234 b", span("pre", 0, 1), span("bold", 7, 8));
    // "1234" would be a code, yet with autolinks off it stays in one run with the blank after it.
    // The offsets count from the start of the body, not of the paragraph.
    expect(toRichBlocks(value, { offsets: true, autolinks: false })).toStrictEqual([
      code("a", { at: 0 }),
      paragraph(run("1234 ", { at: 2 }), run("b", { styles: ["bold"], at: 7 })),
    ]);
  });
});

describe("the runs of a paragraph", () => {
  // Both halves of the cut link carry the flag, although neither "a." nor "b" alone matches the
  // address.
  const selfLabeled = { url: "https://a.b", selfLabeled: true };
  const found = { url: "https://www.a", autolink: true };

  // The bold over 2 to 4 covers only half of the mention and is dropped, since a mention is not
  // cut. In the last row the link ends the address before it, and "1234" is no code because it
  // touches the link.
  it.each([
    [
      "keep a mention whole, in the styles that cover all of it",
      rich("@Ann!", span("italic", 0, 5), span("mention", 0, 4, { userId: "u" }), span("bold", 2, 4)),
      [run("@Ann", { styles: ["italic"], mentionUserId: "u" }), run("!", { styles: ["italic"] })],
    ],
    [
      "judge a cut link by its whole label",
      rich("a.b", span("link", 0, 3, { url: "https://a.b" }), span("bold", 2, 3)),
      [run("a.", selfLabeled), run("b", { styles: ["bold"], ...selfLabeled })],
    ],
    [
      "give each piece of an address the whole of it",
      rich("www.a 1234", span("bold", 0, 2)),
      [
        run("ww", { styles: ["bold"], ...found }),
        run("w.a", found),
        run(" "),
        run("1234", { copy: "1234", autolink: true }),
      ],
    ],
    [
      "end an address at a link, and find nothing in it or touching it",
      rich("www.awww.b1234", span("link", 5, 10, { url: "tel:1" })),
      [run("www.a", found), run("www.b", { url: "tel:1" }), run("1234")],
    ],
  ])("%s", (_, value, segments) => {
    expect(toRichBlocks(value)).toStrictEqual([paragraph(...segments)]);
  });
});
