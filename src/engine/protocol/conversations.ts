import type { ConversationMeta, Member } from "../../chatdata/model/conversation";
import { quietly } from "../../foundation/async/quietly";
import type { ConversationDetails } from "../../wire/chat";
import { isNotParticipantError } from "../notParticipant";
import type { ProtocolContext } from "./context";

/** The call that was answered with "you are no participant". */
type NotMineSource = "chat.getConversation" | "chat.readHistory";

const LIST_RETRY = "conversations";

export async function hydrateServerConversations(context: ProtocolContext): Promise<void> {
  if (await mergeServerList(context)) context.skipNextMerge = true;
}

/** Completes with false when the list could not be had, or came for a user who has since signed out. */
export async function mergeServerList(context: ProtocolContext): Promise<boolean> {
  const { api, sink, writer } = context;
  const isSameUser = watchUser(context);
  let listed: Set<string>;
  try {
    const { data } = await api.getConversations();
    listed = new Set(data.conversations.map(({ id }) => id));
    if (!isSameUser()) return false;
    sink.usersSeen(data.users);
    await writer.mergeServerConversations(data.conversations);
  } catch (error) {
    console.warn("[chat] не удалось получить список чатов с сервера:", error);
    if (isSameUser()) context.retries.later(LIST_RETRY, () => void quietly(mergeServerList(context)));
    return false;
  }
  context.retries.forget(LIST_RETRY);
  if (!isSameUser()) return false;
  sink.conversationsListed();
  await backfillGroupMembers(context, listed);
  return isSameUser();
}

/**
 * The server's list names no members, and nothing can be encrypted for a group without them. A group that the
 * list lacks is asked about too: the user may be out of it, or it may be newer than the list.
 */
async function backfillGroupMembers(context: ProtocolContext, listed: ReadonlySet<string>): Promise<void> {
  const isSameUser = watchUser(context);
  const conversations = await (await context.db()).getConversations();
  for (const conversation of conversations) {
    if (!isSameUser()) return;
    const { id, type } = conversation;
    if (isUnconfirmedGroup(context, conversation) || (type === "group" && !listed.has(id)))
      await refreshGroup(context, id);
  }
}

/** Only the server's answer puts the user among a group's members, so without them it is still owed. */
export function isUnconfirmedGroup({ state }: ProtocolContext, conversation?: ConversationMeta): boolean {
  return (
    conversation?.type === "group" && !conversation.members?.some(({ userId }) => userId === state.myUserId())
  );
}

/** Never fails. */
export function refreshGroup(context: ProtocolContext, conversationId: string): Promise<void> {
  return hydrateOrForget(context, conversationId).catch((error) =>
    console.warn(`[chat] состав группы ${conversationId} не дотянулся:`, error),
  );
}

/**
 * Brings the conversation up to date, or removes it when the server says that it is not the user's. After a
 * failure it tries again by itself, since the update that asked for it does not come a second time.
 */
export async function hydrateOrForget(context: ProtocolContext, conversationId: string): Promise<void> {
  const { epoch, retries } = context;
  const question = questionAbout(context, conversationId);
  try {
    await hydrateConversation(context, conversationId).catch((error) => {
      if (!isNotParticipantError(error)) throw error;
      if (epoch === context.epoch) return forget(context, conversationId, "chat.getConversation", question);
    });
    retries.forget(conversationId);
  } catch (error) {
    if (epoch === context.epoch)
      retries.later(conversationId, () => void refreshGroup(context, conversationId));
    throw error;
  }
}

/** The update log calls this before it changes or removes a conversation. */
export function noteConversationUpdate({ updateCounts }: ProtocolContext, conversationId: string): void {
  updateCounts.set(conversationId, (updateCounts.get(conversationId) ?? 0) + 1);
}

export async function hydrateConversation(context: ProtocolContext, conversationId: string): Promise<void> {
  const { api, sink, writer, updateCounts } = context;
  const isSameUser = watchUser(context);
  const updatesBefore = updateCounts.get(conversationId);
  const { data } = await api.getConversation(conversationId);
  if (!isSameUser()) return;
  // Written now, the answer would undo what the update did, or bring back a group that it removed.
  if (updateCounts.get(conversationId) !== updatesBefore) return hydrateConversation(context, conversationId);
  const { id, peerUserId, title, avatarId, closed } = data;
  sink.usersSeen(data.users);
  if (data.conversationType !== "group") {
    if (peerUserId) await writer.ensureDirectConversation(id, peerUserId);
    return;
  }
  await Promise.all([
    writer.upsertGroupConversation({ id, title, avatarId, members: membersOf(data) }),
    writer.updateStoreColumns(id, () => ({ closed: closed || null }), "hydrateClosed"),
  ]);
}

/** Notes how things stand when the server is asked. Its "no" does not hold for what comes afterwards. */
function questionAbout({ now, state }: ProtocolContext, conversationId: string) {
  return { askedAt: now(), lastMessageAt: state.conversation(conversationId)?.lastMessageAt };
}

export function forgetConversationNotMine(
  context: ProtocolContext,
  conversationId: string,
  source: NotMineSource,
): void {
  void quietly(forget(context, conversationId, source, questionAbout(context, conversationId)));
}

async function forget(
  context: ProtocolContext,
  conversationId: string,
  source: NotMineSource,
  { askedAt, lastMessageAt }: ReturnType<typeof questionAbout>,
): Promise<void> {
  const { foreignConversations, state, writer, e2ee } = context;
  const stored = state.conversation(conversationId);
  const isForgotten = foreignConversations.has(conversationId) && !stored;
  foreignConversations.set(conversationId, askedAt);
  if (isForgotten) return;
  // A message that was stored meanwhile may mean that the user has been added again.
  if (stored && stored.lastMessageAt !== lastMessageAt) return hydrateOrForget(context, conversationId);
  console.warn(`[chat] я не участник ${conversationId} (${source}) — чат убран локально`);
  e2ee
    .resetGroupSession(conversationId)
    .catch((error) => console.warn(`[chat] сессия группы ${conversationId} не сброшена:`, error));
  await writer.removeConversation(conversationId);
}

/**
 * These calls also run before `start`, when there is no epoch, so a late answer is recognised by a change of
 * user.
 */
function watchUser({ state }: ProtocolContext): () => boolean {
  const userId = state.myUserId();
  return () => state.myUserId() === userId;
}

function membersOf({ participants, users }: ConversationDetails): Member[] {
  const names = new Map(users.map((card) => [card.id, card.displayName]));
  return participants.map(({ userId, role }) => ({ userId, displayName: names.get(userId) ?? "", role }));
}
