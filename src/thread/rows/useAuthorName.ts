/*
 * Gathers what can name a person, from the conversation, the directory, the contacts and the
 * account, and returns a function that hands it all to `resolveAuthorName`. Each store is read
 * through a narrow selector, so an unread count or a new preview leaves the function as it is.
 * That matters because the function is part of the setting shared by the rows, and a new one draws
 * them all.
 */
import { useCallback } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { selectDirectoryEntry } from "../../chatdata/directory/directoryEntry";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { useContactNames } from "../../chats/contacts/contactNames";
import { resolveAuthorName } from "../../chats/contacts/displayNames";
import { useMyUserId } from "../../session/account/myUserId";

export type AuthorName = (userId: string) => string;

/** Names the people of a conversation. The same function until something that names them changes. */
export function useAuthorName(conversationId: string, chatTitle: string | undefined): AuthorName {
  const isGroup = useChatStore((state) => state.conversations[conversationId]?.type === "group");
  const members = useChatStore((state) => state.conversations[conversationId]?.members);
  const directory = useUserDirectoryStore((state) => state.byId);
  const bookNames = useContactNames();
  const myUserId = useMyUserId();

  // Ids come from messages and may equal a built-in member such as "constructor", hence
  // `Object.hasOwn` before the lookup.
  return useCallback(
    (userId) =>
      resolveAuthorName({
        isMe: userId === myUserId,
        isGroup,
        chatTitle,
        bookName: Object.hasOwn(bookNames, userId) ? bookNames[userId] : undefined,
        memberName: members?.find((member) => member.userId === userId)?.displayName,
        card: selectDirectoryEntry(directory, userId),
      }),
    [myUserId, isGroup, chatTitle, bookNames, members, directory],
  );
}
