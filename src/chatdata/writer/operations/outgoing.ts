import type { MediaDescriptor } from "../../../content/envelope/payloads";
import type { ChatDb } from "../../db/chatDb";
import type { ChatMessage } from "../../model/message";
import { afterOutgoing, afterStatus, protocolOf } from "../conversationRules";
import { type OutgoingMessage, outgoingMessageOf, type StatusChange } from "../inputs";
import type { WriteContext } from "./context";
import { refreshPreview, writeProtocol } from "./lastMessage";

/** The message is stored even when its conversation is not; none is created for it. */
export async function appendOutgoing({ db, preview }: WriteContext, input: OutgoingMessage) {
  const record = outgoingMessageOf(input);
  const [insertedId, conversation] = await Promise.all([
    db.insertMessageWithId(record),
    db.getConversation(record.conversationId),
  ]);
  const message = await withDbId(db, record, insertedId);
  if (!conversation) return { message };
  const after = afterOutgoing(protocolOf(conversation), message, preview(message, true));
  return { message, patch: await writeProtocol(db, conversation, after) };
}

export async function setStatus({ db }: WriteContext, change: StatusChange) {
  const [, sent, conversation] = await Promise.all([
    markStatus(db, change),
    change.status === "sent" ? db.getOwnMessageByMsgId(change.msgId) : null,
    db.findConversationByLastMessage(change.msgId),
  ]);
  const after = conversation && afterStatus(protocolOf(conversation), change.msgId, change.status);
  return { sent, patch: after ? await writeProtocol(db, conversation, after) : undefined };
}

/** Runs after the upload, and replaces the provisional preview of the conversation with the final one. */
export async function attachMediaMeta({ db, preview }: WriteContext, msgId: string, media: MediaDescriptor) {
  await db.updateMediaMetaByMsgId(msgId, media);
  const message = await db.getOwnMessageByMsgId(msgId);
  return message ? refreshPreview(db, message, preview(message, true)) : undefined;
}

function markStatus(db: ChatDb, change: StatusChange): Promise<void> {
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
async function withDbId(db: ChatDb, record: ChatMessage, insertedId: number | null): Promise<ChatMessage> {
  const dbId =
    insertedId ?? (await db.getMessageByAddress(record.conversationId, record.senderId, record.msgId))?.dbId;
  return dbId === undefined ? record : { ...record, dbId };
}
