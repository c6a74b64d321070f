import { useMemo } from "react";
import { selectDirectoryEntry } from "../../chatdata/directory/directoryEntry";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { useContactNames } from "../../chats/contacts/contactNames";
import { useContactsStore } from "../../chats/contacts/contactsStore";
import { type MentionCandidate, mentionCandidates } from "../../rendering/mentions/mentionCandidates";
import { useMyUserId } from "../../session/account/myUserId";

export function useMentionCandidates({ type: chatType, members }: ConversationMeta): MentionCandidate[] {
  const contacts = useContactsStore((state) => state.contacts);
  const directory = useUserDirectoryStore((state) => state.byId);
  const bookNames = useContactNames();
  const myUserId = useMyUserId();

  return useMemo(() => {
    const lookup = {
      card: (userId: string) => selectDirectoryEntry(directory, userId),
      bookName: (userId: string) => bookNames[userId],
    };
    return mentionCandidates({ chatType, members, contacts, myUserId, lookup });
  }, [chatType, members, contacts, myUserId, directory, bookNames]);
}
