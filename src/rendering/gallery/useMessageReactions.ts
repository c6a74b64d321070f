/*
 * Joins the stored reactions of one conversation with the action that changes them. The selected
 * `rows` are a dependency of the memo, so both functions get a new identity when the reactions
 * change, and callers that depend on them recompute.
 */
import { useEffect, useMemo } from "react";
import { useChatStore, useReactionsStore } from "../../chatdata/chatData";
import type { ChatMessage } from "../../chatdata/model/message";
import {
  type ReactionSummary,
  reactionKey,
  summarizeReactions,
} from "../../chatdata/reactions/reactionRules";
import { reactionActions } from "../../chats/actions/reactionActions";
import { useMyUserId } from "../../session/account/myUserId";

/** The reactions of any message of a conversation, whether or not the thread has it loaded. */
export function useMessageReactions(conversationId: string) {
  const myUserId = useMyUserId();
  const peerUserId = useChatStore((state) => state.conversations[conversationId]?.peerUserId);
  const rows = useReactionsStore((state) => state.byConv[conversationId]);

  // `void` hides the result of `load` from React, which would otherwise take it for a cleanup.
  useEffect(() => void useReactionsStore.getState().load(conversationId), [conversationId]);

  return useMemo(
    () => ({
      // A deleted message shows no chips, whatever the store still holds for it.
      chipsOf: (message: ChatMessage | undefined): ReactionSummary[] =>
        message && !message.deleted ? summarizeReactions(rows?.[reactionKey(message)], myUserId) : [],
      react: (message: ChatMessage, emoji: string) =>
        reactionActions.react(conversationId, peerUserId, message, emoji),
    }),
    [conversationId, myUserId, peerUserId, rows],
  );
}
