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
