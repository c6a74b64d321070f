import type { Member } from "../../chatdata/model/conversation";
import { quietly } from "../../foundation/async/quietly";
import type { ConversationDetails } from "../../wire/chat";
import type { ProtocolContext } from "./context";

/** The call that was answered with "you are no participant". */
type NotMineSource = "chat.getConversation" | "chat.readHistory";

export async function hydrateServerConversations(context: ProtocolContext): Promise<void> {
  if (await mergeServerList(context)) context.skipNextMerge = true;
}

/** Completes with false when the list could not be had, or came for a user who has since signed out. */
export async function mergeServerList(context: ProtocolContext): Promise<boolean> {
  const { api, sink, writer } = context;
  const isSameUser = watchUser(context);
  try {
    const { data } = await api.getConversations();
    if (!isSameUser()) return false;
    sink.usersSeen(data.users);
    await writer.mergeServerConversations(data.conversations);
  } catch (error) {
    console.warn("[chat] не удалось получить список чатов с сервера:", error);
    return false;
  }
  if (isSameUser()) await backfillGroupMembers(context);
  return isSameUser();
}

/** The server's list names no members, and nothing can be encrypted for a group without them. */
async function backfillGroupMembers(context: ProtocolContext): Promise<void> {
  const isSameUser = watchUser(context);
  const conversations = await (await context.db()).getConversations();
  for (const { id, type, members } of conversations) {
    if (!isSameUser()) return;
    if (type !== "group" || members?.length) continue;
    await hydrateConversation(context, id).catch((error) =>
      console.warn(`[chat] состав группы ${id} не дотянулся:`, error),
    );
  }
}

export async function hydrateConversation(context: ProtocolContext, conversationId: string): Promise<void> {
  const { api, sink, writer } = context;
  const isSameUser = watchUser(context);
  const { data } = await api.getConversation(conversationId);
  if (!isSameUser()) return;
  const { id, peerUserId, title, avatarId, closed } = data;
  sink.usersSeen(data.users);
  if (data.conversationType !== "group") {
    if (peerUserId) await writer.ensureDirectConversation(id, peerUserId);
    return;
  }
  await writer.upsertGroupConversation({ id, title, avatarId, members: membersOf(data) });
  if (isSameUser()) await writer.updateStoreColumns(id, () => ({ closed: closed || null }), "hydrateClosed");
}

export function forgetConversationNotMine(
  { foreignConversations, state, writer, e2ee, now }: ProtocolContext,
  conversationId: string,
  source: NotMineSource,
): void {
  const isForgotten = foreignConversations.has(conversationId) && !state.conversation(conversationId);
  foreignConversations.set(conversationId, now());
  if (isForgotten) return;
  console.warn(`[chat] я не участник ${conversationId} (${source}) — чат убран локально`);
  void quietly(writer.removeConversation(conversationId));
  e2ee
    .resetGroupSession(conversationId)
    .catch((error) => console.warn(`[chat] сессия группы ${conversationId} не сброшена:`, error));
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
