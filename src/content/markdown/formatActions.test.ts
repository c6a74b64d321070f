/*
 * Checks the two draft edits on drafts written as one string, in which ‹ and › mark the selection.
 * Each row of the table runs in both directions, so a second toggle has to give back the text and
 * selection that the first one started from.
 */
import { describe, expect, it } from "vitest";
import { type InlineMarker, ZWSP as Z } from "./dialect";
import { type DraftEdit, toggleInlineMarker, wrapLink } from "./formatActions";

/** A draft whose selection stands between angle brackets. */
function draft(marked: string): DraftEdit {
  // The end loses one unit because the removed "‹" stood before it: "a‹b›c" has its signs at 1 and
  // 3, which gives "abc" with 1 to 2.
  return {
    text: marked.replace(/[‹›]/g, ""),
    selection: { start: marked.indexOf("‹"), end: marked.indexOf("›") - 1 },
  };
}

describe("format actions", () => {
  it.each<[InlineMarker, string, string]>([
    ["**", "a‹b›c", "a**‹b›**c"],
    ["__", "a ‹b›c", `a __‹b›__${Z}c`],
    ["__", "a‹›b", `a${Z}__‹›__${Z}b`],
    ["++", "a‹b›c", "a++‹b›++c"],
    ["++", "‹x+›", `${Z}++‹x+›++${Z}`],
    ["++", "a‹ b›", `a${Z}++‹ b›++${Z}`],
  ])("toggle %s on %j and off again", (marker, plain, wrapped) => {
    const toggle = ({ text, selection }: DraftEdit) => toggleInlineMarker(text, selection, marker);
    expect(toggle(draft(plain))).toEqual(draft(wrapped));
    expect(toggle(draft(wrapped))).toEqual(draft(plain));
  });

  // The range takes in the ZWSP, so the opener matches in its explicit form and the closer in its
  // plain one.
  it("take off markers that were selected with their text", () => {
    expect(toggleInlineMarker(`a${Z}__b__`, { start: 1, end: 7 }, "__")).toEqual(draft("a‹b›"));
  });

  it("order and clamp the selection", () => {
    expect(toggleInlineMarker("x", { start: 5, end: -1 }, "~~")).toEqual(draft("~~‹x›~~"));
  });

  it("leave the caret where a link's address goes", () => {
    expect(wrapLink("see it", { start: 0, end: 3 })).toEqual(draft("[see](‹›) it"));
  });
});
