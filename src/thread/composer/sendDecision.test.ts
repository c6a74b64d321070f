/*
 * Pins down `decideSend` case by case: blank input, new messages around the limit of 12288, and
 * edits around 4096. The table covers the chosen kind and its numbers; the second test covers the
 * draft, the parsed text and the message that goes along.
 */
import { describe, expect, it } from "vitest";
import { aMessage } from "../../../tests/support/messages";
import { decideSend } from "./sendDecision";

const letters = (count: number) => "a".repeat(count);
const [editing, replying] = [aMessage("edited"), aMessage("answered")];

describe("what a press on send does", () => {
  // Four paragraphs of 3000 letters with three breaks of two units between them make 12006 after
  // the trim. Two paragraphs need 6002, more than the 4096 of one part, so a fourth part is needed
  // although 12006 is below 12288.
  it.each([
    ["nothing for blanks", " \n\uFEFF", {}, { kind: "ignore" }],
    ["nothing for zero-width spaces", "\u200B\u200B", { editing }, { kind: "ignore" }],
    ["sends three full parts", letters(12288), {}, { kind: "send", replying: null }],
    ["refuses a fourth part", letters(12289), {}, { kind: "tooLong", n: 12289, max: 12288 }],
    ["counts parts, not units", `${letters(3000)}\n\n`.repeat(4), {}, { kind: "tooLong", n: 12006 }],
    ["does not count markers", `**${letters(4096)}**`, { editing }, { kind: "edit" }],
    ["never splits an edit", letters(4097), { editing }, { kind: "editTooLong", n: 4097, max: 4096 }],
  ])("%s", (_, input, context, decision) => {
    // The match is partial, so a row names only the fields that matter to it.
    expect(decideSend(input, context)).toMatchObject(decision);
  });

  it("keeps the markup in the draft, and the reply target only for a new message", () => {
    const parsed = { draft: "**hi**", text: expect.objectContaining({ body: "hi" }) };
    expect(decideSend(" **hi**\n", { replying })).toEqual({ kind: "send", ...parsed, replying });
    expect(decideSend(" **hi**\n", { replying, editing })).toEqual({ kind: "edit", ...parsed, editing });
  });
});
