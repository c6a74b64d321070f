import { useChatStore } from "../../chatdata/chatData";
import { draftPeerOf } from "../../chatdata/conversations/draftConversation";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import type { ChatMessage } from "../../chatdata/model/message";
import { stickerEmoji } from "../../chatdata/previews/boundPreview";
import type { ChatMemoryState } from "../../chatdata/store/chatState";
import { chatReplySnippet } from "../../chatdata/thread/replyPreview";
import { findMessageByAddress } from "../../chatdata/thread/threadLookup";
import { resolveDirectConversation } from "../../chats/actions/directChats";
import { sendFirstMessages } from "../../chats/actions/firstMessages";
import type { ReplyRef } from "../../content/envelope/payloads";
import { isNothingAppended } from "../../engine/chatEngine";
import { isChatDeleted } from "../../engine/protocol/refusals";
import { alertError, alertFailure } from "../../foundation/errors/alertFailure";
import { errorCodeOf, errorDetailsOf } from "../../foundation/errors/errorBody";
import { t } from "../../foundation/i18n/translate";
import type { Draft, DraftStore, Unsent } from "./draftStore";

/** What a send is made from, and where it goes. */
export interface Outbox {
  draft: DraftStore;
  meta: ConversationMeta;
}

const EXCERPT_MAX = 80;

export function hasRecipients({ type, peerUserId }: ConversationMeta): boolean {
  return type === "group" || Boolean(peerUserId);
}

/** A message to a new contact is stored in the draft; this is for after that. */
export function sendIfFirst({ id }: ConversationMeta): void {
  if (draftPeerOf(id)) sendFirstMessages();
}

/**
 * For what can only begin in a chat that exists. The screen sees it arrive in the store and moves over. Undefined when
 * there is none, and the user has been told of a failure.
 */
export async function ensureThreadConversation(meta: ConversationMeta): Promise<string | undefined> {
  if (!hasRecipients(meta)) return undefined;
  const draftPeer = draftPeerOf(meta.id);
  if (!draftPeer) return meta.id;
  try {
    return await resolveDirectConversation(draftPeer);
  } catch (error) {
    alertFailure(error, t("chats.openChatFailed"));
    return undefined;
  }
}

export function replyRefFor(message: ChatMessage | undefined): ReplyRef | undefined {
  if (!message) return undefined;
  const current = currentVersionOf(message, useChatStore.getState());
  const excerpt = chatReplySnippet(current, stickerEmoji).slice(0, EXCERPT_MAX);
  return { msgId: message.msgId, senderId: message.senderId, excerpt };
}

/** A message may be edited or deleted while it is being answered, and what it said must not live on. */
export function currentVersionOf(
  message: ChatMessage,
  { messages }: Pick<ChatMemoryState, "messages">,
): ChatMessage {
  const { conversationId, senderId, msgId } = message;
  return findMessageByAddress(messages[conversationId], senderId, msgId) ?? message;
}

/**
 * What a failed send gives back, if the user has to send it again, and then they are told. A message that has its row
 * shows the failure there, and is retried from there.
 */
export function unsentAfter(error: unknown, message: Partial<Draft>): Unsent {
  // The thread tells of the deletion itself.
  if (isChatDeleted(error)) return message;
  if (!isNothingAppended(error)) return undefined;
  alertFailure(error, t("chats.commandFailed"));
  return message;
}

/** For the errors of the engine and of the content rules, which carry their code in their message. */
export function alertCodedError(error: unknown): void {
  alertError(t(`errors.${errorCodeOf(error)}`, errorDetailsOf(error) ?? {}) ?? t("chats.commandFailed"));
}
