/*
 * Makes list entries for drafts from the newest message in each. The message gives the
 * conversation id, and later spreads override earlier ones, so the send time of that message ends
 * up as `lastMessageAt`.
 */
import { useMemo } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { draftMeta, draftPeerOf } from "../../chatdata/conversations/draftConversation";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import type { ChatMessage } from "../../chatdata/model/message";
import { stickerEmoji } from "../../chatdata/previews/boundPreview";
import type { ChatMemoryState } from "../../chatdata/store/chatState";
import { previewOf } from "../../chatdata/writer/conversationRules";
import { shownInList } from "../../chatdata/writer/operations/lastMessage";
import { useShallow } from "../../platform/store";

const preview = (message: ChatMessage, own: boolean) => previewOf(message, own, stickerEmoji);

/**
 * An id that is no draft and a draft without messages both end as `[]`, which `flatMap` drops.
 */
const newestInDrafts = ({ messages }: ChatMemoryState): ChatMessage[] =>
  Object.keys(messages).flatMap((id) => (draftPeerOf(id) && messages[id]?.at(-1)) || []);

/** The chats that the server has not made yet, by the first messages that wait in them. */
export function useChatsToCome(): ConversationMeta[] {
  // The selector builds a new array each time; without the shallow comparison every store change
  // would look like a new result.
  const newest = useChatStore(useShallow(newestInDrafts));
  return useMemo(
    () =>
      newest.map((last) => ({
        ...draftMeta(last.conversationId, draftPeerOf(last.conversationId) ?? ""),
        ...shownInList({ preview }, last),
        lastMessageAt: last.sentAt,
      })),
    [newest],
  );
}
