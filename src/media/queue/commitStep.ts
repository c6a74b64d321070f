import { chatWriter, useChatStore } from "../../chatdata/chatData";
import { chatDbLazy } from "../../chatdata/db/handle";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { type ChatMessage, isSameMessage } from "../../chatdata/model/message";
import type { OutgoingMediaRow } from "../../chatdata/model/outgoingMedia";
import { encodeRow, sendPreparedEnvelope } from "../../engine/chatEngine";
import { bestEffort } from "../../foundation/async/bestEffort";
import { myUserId } from "../../session/account/myUserId";
import { exportNameOf, exportToGalleryIfEnabled } from "../galleryExport";
import { retryCaptionRest } from "./albumCaption";
import { QueueFatalError, QueueRewindError } from "./queueErrors";

/** Hands the uploaded message to the chat engine, which writes its status from then on. */
export async function commitOutgoing({ conversationId, msgId }: OutgoingMediaRow): Promise<void> {
  const conversation = await requireConversation(conversationId);
  const message = await findOwnMessage(conversationId, msgId);
  if (!message || message.deleted) throw new QueueFatalError("MEDIA_META_MISSING");
  // The app died, or the row's removal failed, right after the send.
  if (message.status === "sent") return;
  const { media, mediaPath } = message;
  const envelope = media && encodeRow(message);
  if (!envelope) throw new QueueRewindError();

  const peerUserId = conversation.type === "group" ? undefined : conversation.peerUserId;
  try {
    await sendPreparedEnvelope(conversationId, peerUserId, msgId, envelope);
  } catch (error) {
    await requireConversation(conversationId);
    throw error;
  }
  bestEffort(retryCaptionRest(message), "[queue] продолжение подписи не ушло:");
  if (mediaPath)
    await exportToGalleryIfEnabled(media.mediaKind, mediaPath, exportNameOf(msgId, media), media.mime);
}

/** "CHAT_NOT_FOUND" ends the sending for good, so a list that could not be read is no reason to say so. */
async function requireConversation(id: string): Promise<ConversationMeta> {
  await useChatStore.getState().hydrate();
  const conversation = useChatStore.getState().conversations[id];
  if (conversation) return conversation;
  if (await chatDbLazy.getConversation(id)) throw new Error(`The conversation ${id} is not in the list yet.`);
  throw new QueueFatalError("CHAT_NOT_FOUND");
}

/** The loaded message comes first: it has its descriptor before the database does. */
async function findOwnMessage(
  conversationId: string,
  msgId: string,
): Promise<ChatMessage | null | undefined> {
  const senderId = myUserId();
  const loaded = useChatStore.getState().messages[conversationId];
  return (
    loaded?.find((message) => isSameMessage(message, { senderId, msgId })) ??
    chatWriter.enqueue("readOutgoingMedia", (db) => db.getMessageByAddress(conversationId, senderId, msgId))
  );
}
