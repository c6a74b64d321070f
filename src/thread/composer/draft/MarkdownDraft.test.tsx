/*
 * Holds a draft that is edited in place to the markup of one mounted afresh with the same text.
 * One test replays random edits on a single mounted draft; the other uses `isTyping` to hold
 * styles back and then lets them catch up.
 */
import { render } from "@testing-library/react";
import { expect, it } from "vitest";
import { seededRandom } from "../../../../tests/support/seededRandom";
import { ThemeProvider } from "../../../foundation/theme";
import { MarkdownDraft } from "./MarkdownDraft";

const PIECES = ["**", "__", "~~", "a", "word ", " ", "\n", "> ", "```\n", "https://example.com "];

it("shows after any edits what a draft drawn anew shows", () => {
  const random = seededRandom(1);
  const edited = render(<MarkdownDraft text="" />, { wrapper: ThemeProvider });
  let text = "";
  for (let edit = 0; edit < 300; edit++) {
    const at = random.int(0, text.length);
    // A removal that reaches past the end just cuts to the end, since `slice` clamps.
    text =
      text.slice(0, at) +
      random.list(0, 2, () => random.pick(PIECES)).join("") +
      text.slice(at + random.int(0, 8));
    edited.rerender(<MarkdownDraft text={text} />);

    const anew = render(<MarkdownDraft text={text} />, { wrapper: ThemeProvider });
    expect(edited.container.textContent).toBe(text);
    expect(edited.container.innerHTML).toBe(anew.container.innerHTML);
    anew.unmount();
  }
});

it("keeps a long draft's text exact while its far styles wait for the typing to end", () => {
  // 540 plain characters and 1140 with bold words: long enough that the tail lies more than 800
  // characters behind an edit at the start.
  const rest = `${"A plain sentence. ".repeat(30)}${"and **bold** words ".repeat(60)}`;
  const edited = render(<MarkdownDraft text={rest} />, { wrapper: ThemeProvider });
  for (const typed of ["*", "**", "**a", "**"]) {
    edited.rerender(<MarkdownDraft text={typed + rest} isTyping />);
    expect(edited.container.textContent).toBe(typed + rest);
  }
  const anew = render(<MarkdownDraft text={`**${rest}`} />, { wrapper: ThemeProvider }).container.innerHTML;
  // Without a lag here, the last comparison would prove nothing about catching up.
  expect(edited.container.innerHTML).not.toBe(anew);

  edited.rerender(<MarkdownDraft text={`**${rest}`} />);
  expect(edited.container.innerHTML).toBe(anew);
});
