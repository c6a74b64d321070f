/*
 * Keeps one direct conversation per pair of accounts, found through the index state.directChats.
 * Creating it makes both people members but shows it to neither; resolving it reveals it to the
 * caller alone. Deleting for both hides it and leaves conversation and index entry in place, so a
 * later resolve brings back the same one.
 */
import { limitsOf } from "../accounts/configuration";
import type { Backend, Caller } from "../backend";
import { countNews } from "../core/flood";
import { refuse } from "../core/refusal";
import type { Account } from "../state/account";
import type { Conversation } from "../state/conversation";
import {
  addMember,
  conceal,
  createConversation,
  isReadOnly,
  membershipOf,
  reveal,
  tellMembers,
} from "./conversations";

/**
 * Sorting makes the key the same from either side: ("b", "a") and ("a", "b") both give "a b".
 */
const pairOf = (aId: string, bId: string) => [aId, bId].sort().join(" ");

export function findDirect({ state }: Backend, aId: string, bId: string): Conversation | undefined {
  const id = state.directChats.get(pairOf(aId, bId));
  return id ? state.conversations.get(id) : undefined;
}

function createDirect(backend: Backend, a: Account, b: Account): Conversation {
  const conversation = createConversation(backend, "direct", null);
  for (const account of [a, b]) addMember(conversation, account, "member");
  backend.state.directChats.set(pairOf(a.id, b.id), conversation.id);
  return conversation;
}

/** Two people always have the same direct chat. It appears in the peer's list with the first message. */
export function resolveDirect(caller: Caller, peer: Account): Conversation {
  const { backend, account } = caller;
  if (peer === account) refuse("USER_ID_INVALID");
  const conversation = findDirect(backend, account.id, peer.id) ?? createDirect(backend, account, peer);
  reveal(backend, conversation, membershipOf(caller, conversation.id).member);
  return conversation;
}

export function deleteDirectForBoth(caller: Caller, conversation: Conversation): void {
  if (!limitsOf(caller.account).chatDeleteForBoth) refuse("PREMIUM_REQUIRED");
  countNews(caller);
  // Emptied here because conceal drops just the member's own pins and would leave those with scope
  // "all".
  conversation.pins = [];
  conversation.lastMessageAt = null;
  for (const member of conversation.members.values()) conceal(caller.backend, conversation, member);
}

export function announceReadOnly(backend: Backend, a: Account, b: Account): void {
  const conversation = findDirect(backend, a.id, b.id);
  if (!conversation) return;
  // Read from a's contacts and sent to both members, so a's contact list must be changed before
  // this runs.
  const readOnly = isReadOnly(conversation, a);
  tellMembers(backend, conversation, {
    type: "updateChatReadOnly",
    conversationId: conversation.id,
    readOnly,
  });
}
