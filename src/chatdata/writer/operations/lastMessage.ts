import type { ChatDb } from "../../db/chatDb";
import {
  type ConversationMeta,
  type ConversationPatch,
  PROTOCOL_KEYS,
  type ProtocolColumns,
} from "../../model/conversation";
import { type ChatMessage, isSameMessage } from "../../model/message";
import { applyFieldPatch, presentKeys } from "../../model/patch";
import { diffProtocol, protocolOf } from "../conversationRules";
import type { WriteContext } from "./context";

/** Writes the protocol columns that differ; no patch when none does. */
export async function writeProtocol(
  db: ChatDb,
  conversation: ConversationMeta,
  after: ProtocolColumns,
): Promise<ConversationPatch | undefined> {
  const difference = diffProtocol(conversation, after);
  const changed = presentKeys(difference, PROTOCOL_KEYS);
  if (changed.length === 0) return undefined;
  await db.applyProtocolColumns(conversation.id, difference);
  return { meta: applyFieldPatch(conversation, difference), changed };
}

/** Gives the conversation the preview of a changed message, if no row is newer: not even a system line. */
export async function refreshPreview(
  db: ChatDb,
  message: ChatMessage,
  preview: string,
): Promise<ConversationPatch | undefined> {
  if (!isSameMessage(await db.latestMessage(message.conversationId), message)) return undefined;
  const conversation = await db.getConversation(message.conversationId);
  if (!conversation) return undefined;
  return writeProtocol(db, conversation, { ...protocolOf(conversation), lastMessagePreview: preview });
}

/** Falls back to the newest message that remains, so `lastMessageAt` can move back in time. */
export async function lastAfterRemoval(
  { db, preview }: WriteContext,
  conversationId: string,
): Promise<ConversationPatch | undefined> {
  const conversation = await db.getConversation(conversationId);
  if (!conversation) return undefined;
  const last = await db.latestPreviewMessage(conversationId);
  const own = last !== null && last.status !== "received";
  return writeProtocol(db, conversation, {
    lastMessageAt: last?.sentAt ?? conversation.lastMessageAt,
    lastMessagePreview: last ? preview(last, own) : "",
    ...(own && { lastMessageMsgId: last.msgId, lastMessageStatus: last.status }),
    unreadCount: conversation.unreadCount,
  });
}
