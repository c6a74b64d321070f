import { useEffect, useMemo } from "react";
import { useChatStore, useReactionsStore } from "../../chatdata/chatData";
import { draftPeerOf } from "../../chatdata/conversations/draftConversation";
import { ensureUsers } from "../../chatdata/directory/userLookup";
import { type ChatMessage, isUndecryptablePlaceholder } from "../../chatdata/model/message";
import { usePlaceholderGraceStore } from "../../engine/protocol/heal/placeholderGraceStore";
import { setTimer } from "../../platform/clock";

const NO_MESSAGES: readonly ChatMessage[] = [];

/** The loaded window, oldest first, without the placeholders whose key may still arrive. */
export function useShownMessages(conversationId: string): readonly ChatMessage[] {
  const window = useChatStore((state) => state.messages[conversationId] ?? NO_MESSAGES);
  const held = usePlaceholderGraceStore((state) => state.messages);
  useLoadedReactions(conversationId);
  useAuthorCards(window);
  useEffect(() => () => reattachWindow(conversationId), [conversationId]);

  return useMemo(() => {
    const shown = window.filter((message) => !(isUndecryptablePlaceholder(message) && held[message.msgId]));
    return shown.length === window.length ? window : shown;
  }, [window, held]);
}

/** A group's list of members names nobody who has left it. */
function useAuthorCards(messages: readonly ChatMessage[]): void {
  useEffect(
    () => ensureUsers(messages.flatMap(({ senderId, replyTo }) => [senderId, replyTo?.senderId])),
    [messages],
  );
}

/** Clearing the history unloads the reactions, so they may have to be loaded more than once. */
function useLoadedReactions(conversationId: string): void {
  const loaded = useReactionsStore((state) => conversationId in state.byConv);
  useEffect(() => {
    if (loaded || draftPeerOf(conversationId)) return;
    // Reactions load after the first page of messages, which would otherwise wait for the thousands that a long
    // chat has.
    return setTimer(() => void useReactionsStore.getState().load(conversationId), 0);
  }, [conversationId, loaded]);
}

/**
 * The window returns to the newest messages, so that the next visit starts there wherever this one has jumped
 * to.
 */
function reattachWindow(conversationId: string): void {
  const { hasNewer, jumpToLatest } = useChatStore.getState();
  if (hasNewer[conversationId]) void jumpToLatest(conversationId);
}
