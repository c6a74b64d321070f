import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import type { DraftSelection } from "../../../content/markdown/formatActions";
import { os } from "../../../platform/device";
import type { StyledTextInputHandle } from "../../../platform/styledTextInput";
import type { TextEdit } from "../../../uikit/emoji/emojiText";

export interface Draft {
  /** As last rendered. */
  text: string;
  selection: DraftSelection;
  /** With the changes that the owner has not rendered yet. Every edit starts from here. */
  latest(): { text: string; selection: DraftSelection };
  select(selection: DraftSelection): void;
  setText(text: string): void;
  /** The next edit follows this one; the input's own caret is left to go along with the text. */
  edit(edit: TextEdit): void;
  /** Also puts the input's own caret there, as soon as the input shows the text. */
  editAndMoveCaret(edit: TextEdit): void;
}

/** The owner's text and the input's selection, safe against several edits between two renders. */
export function useDraft(
  text: string,
  onChange: (text: string) => void,
  input: RefObject<StyledTextInputHandle | null>,
): Draft {
  const [selection, setSelection] = useState<DraftSelection>({ start: 0, end: 0 });
  const latest = useRef({ text, selection });
  const awaitedCaret = useRef<TextEdit>(undefined);

  useLayoutEffect(() => {
    latest.current = { ...latest.current, text };
    if (awaitedCaret.current?.text !== text) return;
    const { caret } = awaitedCaret.current;
    awaitedCaret.current = undefined;
    input.current?.setSelection(caret, caret);
  });

  const isEmpty = text === "";
  useLayoutEffect(() => {
    // On iOS an input whose spans have all been removed keeps showing them, so it is cleared by hand.
    if (isEmpty && os === "ios") input.current?.clear();
  }, [isEmpty, input]);

  function select(next: DraftSelection): void {
    latest.current = { ...latest.current, selection: next };
    setSelection(next);
  }

  function setText(next: string): void {
    latest.current = { ...latest.current, text: next };
    awaitedCaret.current = undefined;
    onChange(next);
  }

  function edit({ text: next, caret }: TextEdit): void {
    select({ start: caret, end: caret });
    setText(next);
  }

  function editAndMoveCaret(change: TextEdit): void {
    edit(change);
    awaitedCaret.current = change;
  }

  return { text, selection, latest: () => latest.current, select, setText, edit, editAndMoveCaret };
}
