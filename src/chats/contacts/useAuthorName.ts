/*
 * Gives the conversation views a lookup from user id to displayed name, combining the chat, its
 * members and what is known of the person.
 */
import { useCallback } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { useMyUserId } from "../../session/account/myUserId";
import { resolveAuthorName } from "./displayNames";
import { usePersonLookup } from "./personLookup";

export type AuthorName = (userId: string) => string;

/** Names the people of a conversation. The same function until something that names them changes. */
export function useAuthorName(conversationId: string, chatTitle: string | undefined): AuthorName {
  // Picking single fields keeps changes elsewhere in the conversation from causing a render. An
  // unknown conversation counts as no group.
  const isGroup = useChatStore((state) => state.conversations[conversationId]?.type === "group");
  const members = useChatStore((state) => state.conversations[conversationId]?.members);
  const personOf = usePersonLookup();
  const myUserId = useMyUserId();

  return useCallback(
    (userId) =>
      resolveAuthorName({
        isMe: userId === myUserId,
        isGroup,
        chatTitle,
        ...personOf(userId),
        memberName: members?.find((member) => member.userId === userId)?.displayName,
      }),
    [myUserId, isGroup, chatTitle, members, personOf],
  );
}
