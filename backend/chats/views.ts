/*
 * Turns stored conversations into the answers that one account receives, either as rows of its
 * list or as the details of a single conversation. Both start from the same head, which is built
 * from the viewer's side because the peer depends on who is looking. The user cards travel beside
 * the conversations and are made for the same viewer.
 */
import type { AnswerOf } from "../../src/wire/api";
import type { ConversationDetails, ListedConversation } from "../../src/wire/chat";
import { cardsOf } from "../accounts/cards";
import type { Caller } from "../backend";
import type { Account } from "../state/account";
import type { Conversation } from "../state/conversation";
import { listedStreak } from "../streaks/counting";
import { conversationsOf, isReadOnly, peerIdOf } from "./conversations";

function headOf(conversation: Conversation, viewer: Account) {
  const { id, type, title, avatarId = null, closed } = conversation;
  const peerUserId = peerIdOf(conversation, viewer.id) ?? null;
  return { id, conversationType: type, peerUserId, title, avatarId, closed };
}

export function listConversations({ backend, account }: Caller): AnswerOf<"chat.getConversations"> {
  const conversations = conversationsOf(backend, account).flatMap((conversation): ListedConversation[] => {
    const member = conversation.members.get(account.id);
    // An account without a member entry and a member whose entry is not visible both give an empty
    // array, which flatMap drops, so neither gets a row.
    if (!member?.visible) return [];
    return [
      {
        ...headOf(conversation, account),
        createdAt: conversation.createdAt,
        lastMessageAt: conversation.lastMessageAt,
        outboxDeliveredUpTo: member.outbox.deliveredUpTo ?? null,
        outboxReadUpTo: member.outbox.readUpTo ?? null,
        muteUntil: member.muteUntil,
        pinnedAt: member.pinnedAt,
        streak: listedStreak(conversation, member),
        readOnly: isReadOnly(conversation, account),
      },
    ];
  });
  // A conversation without a peer has null here. It becomes an empty array and vanishes, so only
  // real ids reach the cards.
  const peerIds = conversations.flatMap(({ peerUserId }) => peerUserId ?? []);
  return { conversations, users: cardsOf(backend, peerIds, account) };
}

export function describeConversation(
  { backend, account }: Caller,
  conversation: Conversation,
): ConversationDetails {
  const { members } = conversation;
  return {
    ...headOf(conversation, account),
    participants: [...members.values()].map(({ userId, role, joinedAt }) => ({ userId, role, joinedAt })),
    users: cardsOf(backend, members.keys(), account),
  };
}
