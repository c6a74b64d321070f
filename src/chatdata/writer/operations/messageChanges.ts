import { withoutAbsent } from "../../../content/envelope/members";
import { MAX_MESSAGE_LENGTH } from "../../../content/split/limits";
import type { ChatDb } from "../../db/chatDb";
import type { ConversationPatch } from "../../model/conversation";
import type { ChatMessage } from "../../model/message";
import type { ReactionRow } from "../../model/reaction";
import type {
  HeldChange,
  KnownMediaFiles,
  MessageDeletion,
  MessageEdit,
  MessageRemoval,
  RetroDecryptedMessage,
} from "../inputs";
import type { WriteContext } from "./context";
import { followNewest } from "./lastMessage";

export interface AppliedDeletion {
  deletion: MessageDeletion;
  patch?: ConversationPatch;
  /** This is set when the deleted message was a live location, whose session ends with it. */
  liveSessionId?: string;
}

export async function applyEdit(context: WriteContext, edit: MessageEdit) {
  const { db } = context;
  const { conversationId, senderId, targetMsgId, editedAt, franking } = edit;
  await db.updateMessageBody(conversationId, senderId, targetMsgId, edit, editedAt, franking);
  if (await db.getMessageByAddress(conversationId, senderId, targetMsgId))
    return followNewest(context, conversationId);
  await hold(context, edit, { edit });
  return undefined;
}

/** A reaction can come before its message, as an edit can. */
export async function applyReaction({ db }: WriteContext, row: ReactionRow, force: boolean): Promise<void> {
  const { conversationId, targetSenderId, targetMsgId, reactorId } = row;
  await db.upsertReaction(row, force);
  if (!(await db.getMessageByAddress(conversationId, targetSenderId, targetMsgId)))
    await db.dropSurplusReactions(conversationId, reactorId);
}

export async function applyDelete(
  context: WriteContext,
  deletion: MessageDeletion,
): Promise<AppliedDeletion> {
  const { db } = context;
  const { conversationId, senderId, targetMsgId, notice } = deletion;
  const message = await db.getMessageByAddress(conversationId, senderId, targetMsgId);
  const wasUnread = await isUnread(db, message);
  await db.markMessageDeleted(conversationId, senderId, targetMsgId, notice);
  if (!message) {
    await hold(context, deletion, { deletion });
    return { deletion };
  }
  return {
    deletion: { ...deletion, known: deletion.known ?? filesOf(message) },
    patch: await followNewest(context, conversationId, wasUnread ? 1 : 0),
    liveSessionId: message.deleted ? undefined : message.live?.sessionId,
  };
}

/**
 * Fills a placeholder and applies the edit or deletion held for it in the same step, so that the outdated
 * text is never stored or shown. Completes with nothing when the message is stored already.
 */
export async function applyRetroDecrypt(context: WriteContext, input: RetroDecryptedMessage) {
  const { db } = context;
  const mediaState = input.kind === "media" && input.media ? "missing" : undefined;
  const content = withoutAbsent<RetroDecryptedMessage>({ ...input, mediaState });
  const filled = await db.applyRetroDecrypted(content.serverId, content);
  const message = filled === 0 ? null : await db.getMessageByServerId(content.serverId);
  if (!message) return undefined;
  if (message.deleted) return { content };
  const patch = await followNewest(context, message.conversationId);
  const { edit, deletion } = (await takeHeld(db, message)) ?? {};
  return {
    content,
    patch,
    edited: edit && { edit, patch: await applyEdit(context, edit) },
    deleted: deletion && (await applyDelete(context, deletion)),
  };
}

export async function removeMessage(context: WriteContext, removal: MessageRemoval) {
  const { db } = context;
  const { conversationId, senderId, msgId } = removal;
  const message = await db.getMessageByAddress(conversationId, senderId, msgId);
  const wasUnread = await isUnread(db, message);
  await db.deleteMessageLocal(conversationId, senderId, msgId);
  if (!message) return { removal };
  // Either of the two without the other would be a message that nothing can send.
  if (message.status !== "received") await db.deleteOutgoingMedia([msgId]);
  return {
    removal: { ...removal, known: removal.known ?? filesOf(message) },
    patch: await followNewest(context, conversationId, wasUnread ? 1 : 0),
  };
}

/** The unread messages of a conversation are its newest received ones. */
async function isUnread(db: ChatDb, message: ChatMessage | null): Promise<boolean> {
  if (!message || message.deleted || message.kind === "system" || message.status !== "received") return false;
  const [conversation, newer] = await Promise.all([
    db.getConversation(message.conversationId),
    db.countIncomingAfter(message.conversationId, message.sentAt),
  ]);
  return conversation !== null && newer < conversation.unreadCount;
}

/** Of the longest text with all its styles, as JSON. */
const MAX_HELD_LENGTH = 4 * MAX_MESSAGE_LENGTH;

/** Keeps a change that found no message. */
async function hold(
  { db, now }: WriteContext,
  { conversationId, senderId, targetMsgId }: MessageEdit | MessageDeletion,
  change: HeldChange,
): Promise<void> {
  if (JSON.stringify(change).length > MAX_HELD_LENGTH) return;
  const held = await db.getHeldChange(conversationId, senderId, targetMsgId);
  if (!held || rankOf(change) > rankOf(held))
    await db.holdChange(conversationId, senderId, targetMsgId, change, now());
}

/** A later edit replaces an earlier one, and a deletion is final. */
function rankOf({ edit }: HeldChange): number {
  return edit ? (edit.editedAt ?? 0) : Infinity;
}

async function takeHeld(db: ChatDb, { conversationId, senderId, msgId }: ChatMessage) {
  const held = await db.getHeldChange(conversationId, senderId, msgId);
  if (held) await db.dropHeldChange(conversationId, senderId, msgId);
  return held;
}

function filesOf({ mediaPath, mediaThumbPath }: ChatMessage): KnownMediaFiles {
  return withoutAbsent({ mediaPath, mediaThumbPath });
}
