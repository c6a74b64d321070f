import type { ChatDb } from "../../db/chatDb";
import {
  type ConversationMeta,
  type ConversationPatch,
  PROTOCOL_KEYS,
  type ProtocolColumns,
} from "../../model/conversation";
import type { ChatMessage } from "../../model/message";
import { applyFieldPatch, presentKeys } from "../../model/patch";
import { diffProtocol } from "../conversationRules";
import type { WriteContext } from "./context";

/** What the chat list shows of a conversation whose newest message is `last`. */
export function shownInList(
  { preview }: Pick<WriteContext, "preview">,
  last: ChatMessage | null,
): Omit<ProtocolColumns, "lastMessageAt" | "unreadCount"> {
  if (!last) return { lastMessagePreview: "" };
  const own = last.status !== "received";
  return {
    lastMessagePreview: preview(last, own && !last.deleted),
    ...(own && { lastMessageMsgId: last.msgId, lastMessageStatus: last.status }),
  };
}

/**
 * Makes the chat list agree with the newest stored message, after anything that may have changed or moved it. So
 * the conversation can also go back in time. System lines do not count. `unreadGone` messages were unread, and
 * are not there any more.
 */
export async function followNewest(
  context: WriteContext,
  conversationId: string,
  unreadGone = 0,
): Promise<ConversationPatch | undefined> {
  const { db } = context;
  const [conversation, last] = await Promise.all([
    db.getConversation(conversationId),
    db.latestPreviewMessage(conversationId),
  ]);
  return conversation ? showNewest(context, conversation, last, unreadGone) : undefined;
}

/** Spares the live messages a read: nothing that is stored is newer than the conversation's time. */
export async function newestOf(
  db: ChatDb,
  { id, lastMessageAt }: ConversationMeta,
  candidate: ChatMessage,
): Promise<ChatMessage | null> {
  return candidate.sentAt >= lastMessageAt ? candidate : db.latestPreviewMessage(id);
}

export function showNewest(
  context: WriteContext,
  conversation: ConversationMeta,
  last: ChatMessage | null,
  unreadGone = 0,
): Promise<ConversationPatch | undefined> {
  return writeProtocol(context.db, conversation, {
    ...shownInList(context, last),
    lastMessageAt: last?.sentAt ?? conversation.lastMessageAt,
    unreadCount: conversation.unreadCount - unreadGone,
  });
}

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
