/*
 * Builds the list of people that may be mentioned in a chat from its type and members, the user's
 * contacts and the user's own id.
 */
import { useMemo } from "react";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { useContactsStore } from "../../chats/contacts/contactsStore";
import { usePersonLookup } from "../../chats/contacts/personLookup";
import { type MentionCandidate, mentionCandidates } from "../../rendering/mentions/mentionCandidates";
import { useMyUserId } from "../../session/account/myUserId";

export function useMentionCandidates({ type: chatType, members }: ConversationMeta): MentionCandidate[] {
  const contacts = useContactsStore((state) => state.contacts);
  const personOf = usePersonLookup();
  const myUserId = useMyUserId();

  // The list is built again when the members, the contacts or the person lookup change, and keeps
  // its identity through other renders of the screen.
  return useMemo(() => {
    const lookup = {
      card: (userId: string) => personOf(userId).card,
      bookName: (userId: string) => personOf(userId).bookName,
    };
    return mentionCandidates({ chatType, members, contacts, myUserId, lookup });
  }, [chatType, members, contacts, myUserId, personOf]);
}
