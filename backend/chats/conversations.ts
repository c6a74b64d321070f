import { randomUUID } from "node:crypto";
import type { ConversationType, ParticipantRole } from "../../src/wire/chat";
import type { IsoTime } from "../../src/wire/records";
import type { ConversationUpdate } from "../../src/wire/updates";
import { accountOf } from "../accounts/accounts";
import type { Backend, Caller } from "../backend";
import { refuse } from "../core/refusal";
import { iso } from "../core/time";
import type { Account } from "../state/account";
import type { Conversation, Member } from "../state/conversation";
import { appendUpdate } from "../updates/log";

export interface Membership {
  conversation: Conversation;
  member: Member;
}

/**
 * Either refusal makes the device delete the chat, so both are only ever given about the caller's own
 * membership.
 */
export function membershipOf({ backend, account }: Caller, conversationId: string): Membership {
  const conversation = backend.state.conversations.get(conversationId) ?? refuse("CHAT_NOT_FOUND");
  const member = conversation.members.get(account.id) ?? refuse("CHAT_NOT_PARTICIPANT");
  return { conversation, member };
}

export const conversationsOf = ({ state }: Backend, account: Account): Conversation[] =>
  [...account.conversationIds].flatMap((id) => state.conversations.get(id) ?? []);

export const memberAccounts = (backend: Backend, { members }: Conversation): Account[] =>
  [...members.keys()].map((userId) => accountOf(backend, userId));

export function peerIdOf({ type, members }: Conversation, userId: string): string | undefined {
  return type === "direct" ? [...members.keys()].find((id) => id !== userId) : undefined;
}

/** Only contacts may write to each other. */
export function isReadOnly(conversation: Conversation, account: Account): boolean {
  const peerId = peerIdOf(conversation, account.id);
  return peerId !== undefined && !account.contacts.has(peerId);
}

/** Stamps rise strictly within a conversation, because read marks and re-sent messages are matched by them. */
export function nextStamp({ now }: Backend, conversation: Conversation): IsoTime {
  conversation.lastStamp = Math.max(now(), conversation.lastStamp + 1);
  return iso(conversation.lastStamp);
}

/**
 * Returns the present time, or the conversation's last stamp when a burst of messages has pushed that ahead
 * of the clock.
 */
export const presentStamp = ({ now }: Backend, { lastStamp }: Conversation) =>
  iso(Math.max(now(), lastStamp));

export function createConversation(
  backend: Backend,
  type: ConversationType,
  title: string | null,
): Conversation {
  const now = backend.now();
  const conversation: Conversation = {
    id: randomUUID(),
    type,
    title,
    createdAt: iso(now),
    closed: false,
    members: new Map(),
    lastStamp: now,
    lastMessageAt: null,
    pins: [],
  };
  backend.state.conversations.set(conversation.id, conversation);
  return conversation;
}

export function addMember(
  conversation: Conversation,
  account: Account,
  role: ParticipantRole,
  joinedAt = conversation.createdAt,
): Member {
  const settings = { visible: false, muteUntil: null, pinnedAt: null };
  const member: Member = { userId: account.id, role, joinedAt, ...settings, inbox: {}, outbox: {} };
  conversation.members.set(account.id, member);
  account.conversationIds.add(conversation.id);
  return member;
}

/** The device that caused the change is told too: the answer to its call may have been lost. */
export function tellMembers(backend: Backend, conversation: Conversation, update: ConversationUpdate): void {
  for (const account of memberAccounts(backend, conversation)) appendUpdate(backend, account, update);
}

/** For what matters only where the chat is shown: a direct chat exists before the other side has heard of it. */
export function tellViewers(backend: Backend, { members }: Conversation, update: ConversationUpdate): void {
  for (const { userId, visible } of members.values())
    if (visible) appendUpdate(backend, accountOf(backend, userId), update);
}

/** Puts the chat into a member's list, unless it is there. */
export function reveal(backend: Backend, conversation: Conversation, member: Member): void {
  if (member.visible) return;
  member.visible = true;
  const account = accountOf(backend, member.userId);
  const details =
    conversation.title === null
      ? { peerUserId: peerIdOf(conversation, account.id), readOnly: isReadOnly(conversation, account) }
      : { title: conversation.title };
  appendUpdate(backend, account, {
    type: "updateChatCreated",
    conversationId: conversation.id,
    conversationType: conversation.type,
    date: iso(backend.now()),
    ...details,
  });
}

export function dropOwnPins(conversation: Conversation, userId: string): void {
  conversation.pins = conversation.pins.filter((pin) => pin.scope === "all" || pin.pinnedById !== userId);
}

/** Removes the chat from the list on all of a member's devices, without ending the membership. */
export function conceal(backend: Backend, conversation: Conversation, member: Member): void {
  if (!member.visible) return;
  member.visible = false;
  member.pinnedAt = null;
  dropOwnPins(conversation, member.userId);
  const account = accountOf(backend, member.userId);
  const date = nextStamp(backend, conversation);
  member.deletedAt = date;
  appendUpdate(backend, account, { type: "updateChatDeleted", conversationId: conversation.id, date });
}
