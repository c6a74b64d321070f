/*
 * Runs `resolveRichPaste` over a table of edits, each given as the marked text before and the
 * plain text after. The expected column is the text with its markdown back in place, or undefined
 * where the change must not count as a paste.
 */
import { expect, it } from "vitest";
import { fromMarkdown } from "../../../content/richText";
import { resolveRichPaste } from "./richPaste";

/** Brackets mark the selection before the change, and the caret in the result. */
it.each([
  ["at the caret", "**ab**", "x []y", "x aby", "x **ab**[]y"],
  ["over the selection", "**ab**", "x [old] y", "x ab y", "x **ab**[] y"],
  ["behind the same words, typed before", "**ab**", "ab[]", "abab", "ab**ab**[]"],
  ["where it first fits when the caret is not known", "**ab**", "ab", "abab", "**ab**[]ab"],
  ["not for a copy without formatting", "ab", "[]", "ab", undefined],
  ["not for a single character", "**a**", "[]", "a", undefined],
  ["not when its last letter was typed", "**ab**", "a[]", "ab", undefined],
  ["not when a selected beginning was completed", "**abc**", "[ab]", "abc", undefined],
  ["not when more went than was selected", "**ab**", "[x]yz", "abz", undefined],
])("restores a copy's formatting %s", (_, markdown, marked, next, expected) => {
  const rich = fromMarkdown(markdown);
  // The opening bracket goes too, so the end moves back by one: "x [old] y" gives 2 to 5 in "x old
  // y". Without brackets the selection is null, the case of an unknown caret.
  const selection = marked.includes("[")
    ? { start: marked.indexOf("["), end: marked.indexOf("]") - 1 }
    : null;
  const edit = resolveRichPaste(marked.replace(/[[\]]/g, ""), next, { plain: rich.body, rich }, selection);
  expect(edit ? `${edit.text.slice(0, edit.caret)}[]${edit.text.slice(edit.caret)}` : undefined).toBe(
    expected,
  );
});
