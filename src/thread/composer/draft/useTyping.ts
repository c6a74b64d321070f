import { useEffect, useRef, useState } from "react";
import { quietly } from "../../../foundation/async/quietly";
import { getString } from "../../../platform/clipboard";
import { setTimer } from "../../../platform/clock";
import { insertAtSelection, type TextEdit } from "../../../uikit/emoji/emojiText";
import { clearRememberedCopy, rememberedCopy, resolveRichPaste } from "./richPaste";
import type { Draft } from "./useDraft";

/** For this long after the last keystroke, the button in the input is a line break. */
const LINE_BREAK_WINDOW_MS = 3000;

/** What the user types or pastes, as opposed to the changes that the composer makes itself. */
export function useTyping(draft: Draft) {
  const [isTyping, setIsTyping] = useState(false);
  const cancelTimer = useRef<() => void>(undefined);
  useEffect(() => () => cancelTimer.current?.(), []);

  function restartWindow(): void {
    setIsTyping(true);
    cancelTimer.current?.();
    cancelTimer.current = setTimer(() => setIsTyping(false), LINE_BREAK_WINDOW_MS);
  }

  /** The same words may have been copied elsewhere since; only the clipboard can tell. */
  async function restoreFormatting(pasted: string, plain: string, formatted: TextEdit): Promise<void> {
    const clipboard = await quietly(getString());
    if (clipboard !== plain || draft.latest().text !== pasted) return;
    clearRememberedCopy();
    draft.editAndMoveCaret(formatted);
    restartWindow();
  }

  function onChangeText(text: string): void {
    const before = draft.latest();
    const copy = rememberedCopy();
    const formatted = resolveRichPaste(before.text, text, copy, before.selection);
    draft.setText(text);
    restartWindow();
    if (copy && formatted) void restoreFormatting(text, copy.plain, formatted);
  }

  function breakLine(): void {
    const { text, selection } = draft.latest();
    draft.edit(insertAtSelection(text, selection, "\n"));
    restartWindow();
  }

  return { isTyping, onChangeText, breakLine };
}
