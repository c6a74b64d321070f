import type { MediaDescriptor } from "../../../content/envelope/payloads";
import type { ChatDb } from "../../db/chatDb";
import type { ConversationMeta, ConversationPatch } from "../../model/conversation";
import { type ChatMessage, isOnItsWay, type StoredMessage } from "../../model/message";
import { type OutgoingMessage, outgoingMessageOf, type StatusChange } from "../inputs";
import type { WriteContext } from "./context";
import { followNewest, newestOf, showNewest, shownInList, writeProtocol } from "./lastMessage";

/** The message is stored even when its conversation is not; none is created for it. */
export async function appendOutgoing(db: ChatDb, input: OutgoingMessage, now: number): Promise<ChatMessage> {
  // A message from the future would hide its answer in the chat list.
  const record = outgoingMessageOf({ ...input, sentAt: Math.min(input.sentAt, now) });
  return { ...record, ...((await db.insertNewest(record)) ?? (await placeOfFirst(db, record))) };
}

export async function listOutgoing(context: WriteContext, message: ChatMessage) {
  const conversation = await context.db.getConversation(message.conversationId);
  if (!conversation) return undefined;
  const { unreadCount } = conversation;
  const after = { ...shownInList(context, message), lastMessageAt: message.sentAt, unreadCount };
  return writeProtocol(context.db, conversation, after);
}

export interface AppliedStatus {
  change: StatusChange;
  sent: ChatMessage | null;
  patch?: ConversationPatch;
}

export async function setStatus(context: WriteContext, change: StatusChange): Promise<AppliedStatus> {
  const { db } = context;
  const message = await markStatus(db, change);
  const sent = change.status === "sent" ? message : null;
  const conversation = message && (await db.getConversation(message.conversationId));
  if (!conversation) return { change, sent };
  const { lastMessageMsgId, lastMessageStatus: status } = conversation;
  // What the user has written since, and is still on its way, stands behind this message whatever their times say.
  if (isOnItsWay({ status }) && lastMessageMsgId !== message.msgId) return { change, sent };
  const patch = await showNewest(context, conversation, await newestOf(db, conversation, message));
  return { change, sent, patch };
}

/** What had not reached the peer by that time never will, unless its author sends it again. */
export async function failUndelivered(
  context: WriteContext,
  { id, peerDeliveredUpTo = 0, peerReadUpTo = 0 }: ConversationMeta,
  upTo: number,
): Promise<AppliedStatus[]> {
  const failed: AppliedStatus[] = [];
  for (const msgId of await context.db.sentBetween(id, Math.max(peerDeliveredUpTo, peerReadUpTo), upTo))
    failed.push(await setStatus(context, { msgId, status: "failed" }));
  return failed;
}

/** Runs after the upload, and replaces the provisional preview of the conversation with the final one. */
export async function attachMediaMeta(context: WriteContext, msgId: string, media: MediaDescriptor) {
  const { db } = context;
  await db.updateMediaMetaByMsgId(msgId, media);
  const message = await db.getOwnMessageByMsgId(msgId);
  return message ? followNewest(context, message.conversationId) : undefined;
}

function markStatus(db: ChatDb, change: StatusChange): Promise<StoredMessage | null> {
  switch (change.status) {
    case "sent":
      return db.markMessageSent(change.msgId, change.serverId, change.sentAt);
    case "failed":
      return db.markMessageFailed(change.msgId);
    case "queued":
      return db.markMessageQueued(change.msgId);
    case "sending":
      return db.markMessageSending(change.msgId);
  }
}

/** A message that is appended a second time keeps its first row. */
async function placeOfFirst(db: ChatDb, { conversationId, senderId, msgId }: ChatMessage) {
  const first = await db.getMessageByAddress(conversationId, senderId, msgId);
  return first && { dbId: first.dbId, sentAt: first.sentAt };
}
