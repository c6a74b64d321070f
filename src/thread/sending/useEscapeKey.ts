import { useCallback } from "react";
import { onEscape } from "../../platform/deskInput";
import { useFocusEffect } from "../../platform/navigation";
import type { DraftStore } from "./draftStore";

/** Escape cancels a reply or an edit, and leaves only a chat in which nothing would be lost. */
export function useEscapeKey(draft: DraftStore, isComposing: boolean): void {
  useFocusEffect(
    useCallback(() => {
      if (!isComposing) return;
      return onEscape(() => {
        const { editTarget, replyTarget, text, attachments, endEdit, cancelReply } = draft.getState();
        if (editTarget) endEdit();
        else if (replyTarget) cancelReply();
        else return text.trim() !== "" || attachments.length > 0;
        return true;
      });
    }, [draft, isComposing]),
  );
}
