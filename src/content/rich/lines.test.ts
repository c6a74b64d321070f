/*
 * Checks how runs are divided into lines, how the marker of a list item is parted from its
 * content, and how code is divided. Offsets must still point into the body after each cut.
 */
import { describe, expect, it } from "vitest";
import { hasListLines, listMarkerLength, splitCodeLines, splitRichLines } from "./lines";
import type { RichSegment } from "./segments";

const run = (text: string, fields: Partial<RichSegment> = {}): RichSegment => ({
  text,
  styles: [],
  ...fields,
});

describe("list lines", () => {
  // At most three digits make a number, a tab cannot follow the marker, and a marker with no
  // content behind it is none.
  it.each([
    ["- a", 2],
    ["12) a", 4],
    ["  •  a", 5],
    ["-a", 0],
    ["1234. a", 0],
    ["-  ", 0],
    ["-\ta", 0],
  ])("%j has a marker of %i units", (line, length) => {
    expect(listMarkerLength(line)).toBe(length);
  });

  it("are found across runs, but only at the start of a line", () => {
    // The marker "1. " is spread over two runs, so the texts must be joined before matching.
    expect(hasListLines([run("a\n1"), run(". b")])).toBe(true);
    expect(hasListLines([run("a"), run("- b")])).toBe(false);
  });

  it("part the marker from the content and keep styles and offsets", () => {
    const bold = (text: string, at: number) => run(text, { styles: ["bold"], at });
    expect(splitRichLines([bold("a\n\n- b\n", 10)])).toStrictEqual([
      { segments: [bold("a", 10)] },
      { segments: [] },
      { marker: [bold("- ", 13)], segments: [bold("b", 15)] },
      { segments: [] },
    ]);
  });

  it("never cut a mention", () => {
    const segments = [run("-"), run(" Ann", { mentionUserId: "u" })];
    // The marker "- " would end inside the mention, so the whole line stays without a marker.
    expect(splitRichLines(segments)).toStrictEqual([{ segments }]);
  });
});

describe("code lines", () => {
  it.each([
    ["", [""]],
    ["\n", [""]],
    ["a\n", ["a"]],
    ["a\n\n", ["a", ""]],
  ])("of %j are %j", (code, lines) => {
    expect(splitCodeLines(code)).toStrictEqual(lines.map((text) => ({ text })));
  });

  it("count their offsets from the base", () => {
    // The second line starts at 13: 10, two letters and the break.
    expect(splitCodeLines("ab\ncd", 10).map(({ at }) => at)).toEqual([10, 13]);
  });
});
