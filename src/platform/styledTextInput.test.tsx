/*
 * Checks the styled field from two sides. `ShortDraft` is an owner that accepts at most five
 * characters and logs what it hears, so one test sees both the order of the callbacks and the fate
 * of refused text. The table below needs no rendering: it feeds marked strings to `carrySelection`
 * and compares the selection that comes out.
 */
import { render, screen } from "@testing-library/react";
import { useState } from "react";
import { Text } from "react-native";
import { describe, expect, it } from "vitest";
import { carrySelection } from "./internal/styledInput/selection";
import { StyledTextInput } from "./styledTextInput";
import { testPlatform as t } from "./testing";

function ShortDraft({ heard }: { heard: unknown[] }) {
  const [draft, setDraft] = useState("");
  return (
    <StyledTextInput
      testID="draft"
      onChangeText={(text) => {
        heard.push(text);
        // "hello" has 5 characters and is kept; "hello there" has 11, so it is heard but `draft`
        // stays as it was.
        if (text.length <= 5) setDraft(text);
      }}
      onSelectionChange={(selection) => heard.push(selection)}
    >
      <Text>{draft.slice(0, 2)}</Text>
      {draft.slice(2)}
    </StyledTextInput>
  );
}

it("reports the text before its selection, and shows only what the owner accepts", () => {
  const heard: unknown[] = [];
  render(<ShortDraft heard={heard} />);
  t.type("draft", "hello", { start: 1, end: 3 });
  expect(heard).toEqual(["hello", { start: 1, end: 3 }]);
  t.type("draft", "hello there");
  expect(screen.getByTestId<HTMLTextAreaElement>("draft").value).toBe("hello");
});

describe("when the app changes the text, the selection", () => {
  // Brackets mark the selection and are no part of the text. "a [b] c" reads as "a b c" with start
  // 2 and end 3: the closing bracket is at 4, less one for the opening bracket before it.
  const read = (marked: string) => ({
    text: marked.replace(/[[\]]/g, ""),
    selection: { start: marked.indexOf("["), end: marked.indexOf("]") - 1 },
  });

  it.each([
    ["follows an emoji put in at the caret", "a[]b", "a😀[]b"],
    ["follows a repeated letter", "a[]a", "aa[]a"],
    ["follows a deletion before it", "ab[]c", "a[]c"],
    ["stays when the change lies behind it", "a[]bc", "a[]bX"],
    ["ends up behind a draft that was put in", "[]", "draft[]"],
    ["keeps a word that got markers", "a [b] c", "a [**b**] c"],
    ["keeps a word that lost them", "a [**b**] c", "a [b] c"],
    ["does not select what replaced it", "a [b] c", "a 😀[] c"],
    ["survives the emptying", "a[b]c", "[]"],
  ])("%s", (_, marked, markedAfter) => {
    const [before, after] = [read(marked), read(markedAfter)];
    expect(carrySelection(before.selection, before.text, after.text)).toEqual(after.selection);
  });
});
