import type { ConversationMeta, Member } from "../../chatdata/model/conversation";
import { parseIsoTime } from "../../chatdata/model/serverTimes";
import { bestEffort } from "../../foundation/async/bestEffort";
import { quietly } from "../../foundation/async/quietly";
import { currentStay } from "../../session/account/stay";
import type { ConversationDetails } from "../../wire/chat";
import type { TransportEnvelope } from "../../wire/hub";
import { plainName } from "../../wire/names";
import { isNotParticipantError } from "../notParticipant";
import { type Period, serverTimeOf } from "./period";

/** The call that was answered with "you are no participant". */
type NotMineSource = "chat.getConversation" | "chat.readHistory";

const LIST_RETRY = "conversations";

export async function fetchConversations(period: Period): Promise<void> {
  if (await mergeServerList(period)) period.conversations.skipNextMerge = true;
}

/** Completes with false when the list could not be had, or came for a user who has since signed out. */
export async function mergeServerList(period: Period): Promise<boolean> {
  const { api, sink, state, writer } = period;
  // This also runs while the chat is stopped, when a sign-out does not end the period.
  const stay = currentStay();
  const askedWith = state.conversations();
  let listed: Set<string>;
  try {
    const { data } = await api.getConversations();
    listed = new Set(data.conversations.map(({ id }) => id));
    sink.usersSeen(data.users);
    await writer.mergeServerConversations(data.conversations, { askedWith });
  } catch (error) {
    console.warn("[chat] не удалось получить список чатов с сервера:", error);
    if (!stay.isOver)
      period.retries.later(LIST_RETRY, () => void quietly(stay.within(() => mergeServerList(period))));
    return false;
  }
  period.retries.forget(LIST_RETRY);
  if (stay.isOver) return false;
  sink.conversationsListed();
  await backfillGroupMembers(period, listed);
  return !stay.isOver;
}

/**
 * The server's list names no members, and nothing can be encrypted for a group without them. A group that the
 * list lacks is asked about too: the user may be out of it, or it may be newer than the list.
 */
async function backfillGroupMembers(period: Period, listed: ReadonlySet<string>): Promise<void> {
  for (const conversation of await period.db.getConversations()) {
    const { id, type } = conversation;
    if (isUnconfirmedGroup(period, conversation) || (type === "group" && !listed.has(id)))
      await refreshGroup(period, id);
  }
}

/** Only the server's answer puts the user among a group's members, so without them it is still owed. */
export function isUnconfirmedGroup({ state }: Period, conversation?: ConversationMeta): boolean {
  return (
    conversation?.type === "group" && !conversation.members?.some(({ userId }) => userId === state.myUserId())
  );
}

/** Never fails. */
export function refreshGroup(period: Period, conversationId: string): Promise<void> {
  return fetchOrForget(period, conversationId).catch((error) =>
    console.warn(`[chat] состав группы ${conversationId} не дотянулся:`, error),
  );
}

/**
 * Brings the conversation up to date, or removes it when the server says that it is not the user's. After a
 * failure it tries again by itself, since the update that asked for it does not come a second time.
 */
export async function fetchOrForget(period: Period, conversationId: string): Promise<void> {
  const { retries } = period;
  const question = questionAbout(period, conversationId);
  try {
    await fetchConversation(period, conversationId).catch((error) => {
      if (!isNotParticipantError(error)) throw error;
      return forget(period, conversationId, "chat.getConversation", question);
    });
    retries.forget(conversationId);
  } catch (error) {
    retries.later(conversationId, () => void refreshGroup(period, conversationId));
    throw error;
  }
}

/** The update log calls this before it changes or removes a conversation. */
export function noteConversationUpdate({ conversations }: Period, conversationId: string): void {
  const { updateCounts } = conversations;
  updateCounts.set(conversationId, (updateCounts.get(conversationId) ?? 0) + 1);
}

export async function fetchConversation(period: Period, conversationId: string): Promise<void> {
  const { api, sink, state, writer } = period;
  const { updateCounts } = period.conversations;
  const updatesBefore = updateCounts.get(conversationId);
  const { data } = await api.getConversation(conversationId);
  // Written now, the answer would undo what the update did, or bring back a group that it removed.
  if (updateCounts.get(conversationId) !== updatesBefore) return fetchConversation(period, conversationId);
  const { id, peerUserId, title, avatarId, closed } = data;
  sink.usersSeen(data.users);
  const own = data.participants.find(({ userId }) => userId === state.myUserId());
  const joinedAt = parseIsoTime(own?.joinedAt);
  if (data.conversationType !== "group") {
    if (peerUserId) await writer.ensureDirectConversation(id, peerUserId, joinedAt);
    return;
  }
  if (own) period.conversations.joinedAt.set(id, joinedAt ?? 0);
  await Promise.all([
    writer.upsertGroupConversation({ id, title, avatarId, members: membersOf(data), joinedAt }),
    writer.updateStoreColumns(id, () => ({ closed: closed || null }), "hydrateClosed"),
  ]);
}

/**
 * Whoever was taken out of a group and added again is given no key to what was written before, and has lost the
 * messages that could be read.
 */
export async function isFromBeforeJoining(period: Period, envelope: TransportEnvelope): Promise<boolean> {
  const { conversationId, conversationType } = envelope;
  const { joinedAt } = period.conversations;
  if (conversationType !== "group") return false;
  if (!joinedAt.has(conversationId)) await refreshGroup(period, conversationId);
  return serverTimeOf(period, envelope) < (joinedAt.get(conversationId) ?? 0);
}

/** Notes how things stand when the server is asked. Its "no" does not hold for what comes afterwards. */
function questionAbout({ now, state }: Period, conversationId: string) {
  return { askedAt: now(), lastMessageAt: state.conversation(conversationId)?.lastMessageAt };
}

export function forgetConversationNotMine(
  period: Period,
  conversationId: string,
  source: NotMineSource,
): void {
  void quietly(forget(period, conversationId, source, questionAbout(period, conversationId)));
}

async function forget(
  period: Period,
  conversationId: string,
  source: NotMineSource,
  { askedAt, lastMessageAt }: ReturnType<typeof questionAbout>,
): Promise<void> {
  const { state, writer, e2ee, outbox } = period;
  const { refusedAt } = period.conversations;
  // The server may take what is just being sent, because the user has been added again.
  const onItsWay = outbox.storing.get(conversationId) ?? outbox.sending.get(conversationId);
  if (onItsWay) {
    await quietly(onItsWay);
    return fetchOrForget(period, conversationId);
  }
  const stored = state.conversation(conversationId);
  const isForgotten = refusedAt.has(conversationId) && !stored;
  refusedAt.set(conversationId, askedAt);
  if (isForgotten) return;
  // A message that was stored meanwhile may mean that the user has been added again.
  if (stored && stored.lastMessageAt !== lastMessageAt) return fetchOrForget(period, conversationId);
  console.warn(`[chat] я не участник ${conversationId} (${source}) — чат убран локально`);
  bestEffort(e2ee.resetGroupSession(conversationId), `[chat] сессия группы ${conversationId} не сброшена:`);
  await writer.removeConversation(conversationId);
}

function membersOf({ participants, users }: ConversationDetails): Member[] {
  const names = new Map(users.map((card) => [card.id, plainName(card.displayName)]));
  return participants.map(({ userId, role }) => ({ userId, displayName: names.get(userId) ?? "", role }));
}
