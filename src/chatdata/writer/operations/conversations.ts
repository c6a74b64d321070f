import { optionalName } from "../../../content/envelope/members";
import type { ConversationType } from "../../../wire/chat";
import { draftConversationId } from "../../conversations/draftConversation";
import type { ChatDb } from "../../db/chatDb";
import {
  type ConversationMeta,
  type ConversationPatch,
  PROTOCOL_KEYS,
  type StorePatch,
} from "../../model/conversation";
import { applyFieldPatch, patchOf } from "../../model/patch";
import { createdPatch, storeColumnsPatch } from "../conversationPatch";
import type { GroupConversationInfo, MergeOptions, ServerConversationItem } from "../inputs";
import { mergeServerItem } from "../serverListMerge";
import type { TrimmedHistory } from "../sink";
import type { WriteContext } from "./context";
import { followNewest } from "./lastMessage";

/**
 * A conversation that the server's list lacks is spared when it was active this shortly before the list was
 * asked for: it may be newer than the list, or the two clocks may differ.
 */
export const RECONCILE_CLOCK_MARGIN_MS = 5 * 60 * 1000;

/** Answers with the fields to set, `null` to clear one, or with nothing to leave the conversation alone. */
export type StoreColumnsChange = (conversation: ConversationMeta) => StorePatch | null | undefined;

export async function createConversation(
  db: ChatDb,
  fields: StorePatch & { id: string; type: ConversationType },
  lastMessageAt: number,
): Promise<ConversationPatch> {
  await db.ensureConversation(fields, { lastMessageAt });
  const { id, type } = fields;
  const empty: ConversationMeta = { id, type, lastMessageAt, lastMessagePreview: "", unreadCount: 0 };
  return createdPatch(applyFieldPatch(empty, fields));
}

/** The messages that were written before the chat existed come with it. */
export async function ensureDirectConversation(
  context: WriteContext,
  id: string,
  peerUserId: string,
  createdAt = context.now(),
) {
  const { db } = context;
  const conversation = await db.getConversation(id);
  const patch = conversation
    ? await writeStoreColumns(db, conversation, { peerUserId })
    : await createConversation(db, { id, type: "direct", peerUserId }, createdAt);
  const created = !conversation;
  const draftId = draftConversationId(peerUserId);
  const messages = await db.moveToChat(draftId, id);
  const patches = [patch, messages.length > 0 ? await followNewest(context, id) : undefined];
  return { created, patches, first: { draftId, messages, areAll: created } };
}

export async function upsertGroupConversation({ db, now }: WriteContext, info: GroupConversationInfo) {
  const { id, avatarId, joinedAt = now() } = info;
  const fields = { title: optionalName(info.title), avatarId, members: info.members ?? undefined };
  const conversation = await db.getConversation(id);
  if (conversation) return writeStoreColumns(db, conversation, fields);
  return createConversation(db, { id, type: "group", ...fields, members: fields.members ?? [] }, joinedAt);
}

export async function updateStoreColumns(
  { db }: WriteContext,
  id: string,
  change: StoreColumnsChange,
  name: string,
) {
  const conversation = await db.getConversation(id);
  if (conversation) return writeStoreColumns(db, conversation, change(conversation) ?? {});
  console.warn(`[chat] ${name}(${id}): строки чата в базе нет — колонки не записаны`);
  return undefined;
}

export async function mergeInto(
  { db, now }: WriteContext,
  items: readonly ServerConversationItem[],
  options?: MergeOptions,
): Promise<ConversationPatch[]> {
  // All reads are sent in one round trip, and so are all writes: a list of a thousand must not make a thousand
  // trips.
  const known = new Map(
    await Promise.all(items.map(async ({ id }) => [id, await db.getConversation(id)] as const)),
  );
  const patches: ConversationPatch[] = [];
  const writes: Promise<void>[] = [];
  for (const item of items) {
    const local = known.get(item.id);
    const patch = mergeServerItem(local, item, now(), options);
    if (!patch) continue;
    const { meta, changed } = patch;
    if (local) {
      writes.push(db.updateConversationInfo(meta.id, patchOf(meta, changed)));
      if (changed.includes("lastMessageAt")) writes.push(db.bumpLastMessageAt(meta.id, meta.lastMessageAt));
    } else {
      writes.push(db.ensureConversation(meta, { lastMessageAt: meta.lastMessageAt }));
    }
    known.set(item.id, meta);
    patches.push(patch);
  }
  await Promise.all(writes);
  return patches;
}

/**
 * Makes the local list equal to the server's complete list: a conversation that the server lacks is deleted
 * with its history.
 */
export async function reconcileServerConversations(
  context: WriteContext,
  items: readonly ServerConversationItem[],
  requestedAt: number,
) {
  const listed = new Set(items.map((item) => item.id));
  const cutoff = requestedAt - RECONCILE_CLOCK_MARGIN_MS;
  const removedIds = (await context.db.getConversations())
    .filter(({ id, lastMessageAt }) => !listed.has(id) && lastMessageAt < cutoff)
    .map(({ id }) => id);
  for (const id of removedIds) await context.db.deleteConversationCascade(id);
  return { removedIds, patches: await mergeInto(context, items, { authoritative: true }) };
}

/**
 * The messages of a conversation that has come back can be stored before the news of its removal is. So with
 * `asOf` what was written later stays, and the conversation with it. Completes with nothing when all is gone.
 */
export async function removeConversation(
  context: WriteContext,
  id: string,
  asOf?: number,
): Promise<TrimmedHistory | undefined> {
  if (asOf !== undefined) await context.db.noteDeletedAt(id, asOf);
  return removeUpTo(context, id, asOf);
}

export async function removeUpTo(
  context: WriteContext,
  id: string,
  asOf: number | undefined,
): Promise<TrimmedHistory | undefined> {
  const { db } = context;
  if (asOf === undefined || !(await db.hasMessagesAfter(id, asOf))) {
    await db.deleteConversationCascade(id);
    return undefined;
  }
  const files = await db.keepMessagesAfter(id, asOf);
  const patches = [await markReadUpTo(context, id, asOf), await followNewest(context, id)];
  return { upTo: asOf, spared: await db.rowIdsUpTo(id, asOf), files, patches };
}

export async function clearHistory({ db }: WriteContext, id: string): Promise<ConversationPatch | undefined> {
  const conversation = await db.getConversation(id);
  if (!conversation) return undefined;
  await db.clearConversationHistory(id);
  const { lastMessageMsgId: _, lastMessageStatus: __, ...kept } = conversation;
  return {
    meta: { ...kept, lastMessagePreview: "", unreadCount: 0 },
    changed: PROTOCOL_KEYS,
  };
}

/** Only ever lowers the count: a late mark from another device must not bring read messages back. */
export async function markReadUpTo(
  { db }: WriteContext,
  id: string,
  upTo: number,
): Promise<ConversationPatch | undefined> {
  const conversation = await db.getConversation(id);
  if (!conversation?.unreadCount) return undefined;
  const unreadCount = await db.countIncomingAfter(id, upTo);
  if (unreadCount >= conversation.unreadCount) return undefined;
  await db.setUnread(id, unreadCount);
  return { meta: { ...conversation, unreadCount }, changed: ["unreadCount"] };
}

async function writeStoreColumns(db: ChatDb, conversation: ConversationMeta, fields: StorePatch) {
  const patch = storeColumnsPatch(conversation, fields);
  if (patch) await db.updateConversationInfo(conversation.id, patchOf(patch.meta, patch.changed));
  return patch;
}
