import { withoutAbsent } from "../../../content/envelope/members";
import { type ChatMessage, isSameMessage } from "../../model/message";
import type {
  KnownMediaFiles,
  MessageDeletion,
  MessageEdit,
  MessageRemoval,
  RetroDecryptedMessage,
} from "../inputs";
import type { WriteContext } from "./context";
import { lastAfterRemoval, refreshPreview } from "./lastMessage";

export async function applyEdit({ db, preview }: WriteContext, edit: MessageEdit) {
  const { conversationId, senderId, targetMsgId, body, entities, editedAt, franking } = edit;
  await db.updateMessageBody(conversationId, senderId, targetMsgId, { body, entities }, editedAt, franking);
  const message = await db.getMessageByAddress(conversationId, senderId, targetMsgId);
  const tookEffect = message && !message.deleted && message.body === body;
  return tookEffect
    ? refreshPreview(db, message, preview(message, message.status !== "received"))
    : undefined;
}

export async function applyDelete({ db }: WriteContext, deletion: MessageDeletion) {
  const { conversationId, senderId, targetMsgId, notice, placeholder } = deletion;
  const message = await db.getMessageByAddress(conversationId, senderId, targetMsgId);
  await db.markMessageDeleted(conversationId, senderId, targetMsgId, notice);
  if (!message) return { deletion };
  return {
    deletion: { ...deletion, known: deletion.known ?? filesOf(message) },
    patch: await refreshPreview(db, message, placeholder),
    liveSessionId: message.deleted ? undefined : message.live?.sessionId,
  };
}

export async function applyRetroDecrypt({ db, preview }: WriteContext, input: RetroDecryptedMessage) {
  const mediaState = input.kind === "media" && input.media ? "missing" : undefined;
  const content = withoutAbsent<RetroDecryptedMessage>({ ...input, mediaState });
  await db.applyRetroDecrypted(content.serverId, content);
  const message = await db.getMessageByServerId(content.serverId);
  if (!message || message.deleted) return { content };
  return { content, patch: await refreshPreview(db, message, preview(message, false)) };
}

export async function removeMessage(context: WriteContext, removal: MessageRemoval) {
  const { db } = context;
  const { conversationId, senderId, msgId } = removal;
  const message = await db.getMessageByAddress(conversationId, senderId, msgId);
  const wasLast = message && isSameMessage(await db.latestPreviewMessage(conversationId), message);
  await db.deleteMessageLocal(conversationId, senderId, msgId);
  if (!message) return { removal };
  return {
    removal: { ...removal, known: removal.known ?? filesOf(message) },
    patch: wasLast ? await lastAfterRemoval(context, conversationId) : undefined,
  };
}

function filesOf({ mediaPath, mediaThumbPath }: ChatMessage): KnownMediaFiles {
  return withoutAbsent({ mediaPath, mediaThumbPath });
}
