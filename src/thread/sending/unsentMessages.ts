/*
 * Retries or cancels a message that has not gone out. A retry holds the message id in a set shared
 * by the module from the press until the attempt settles, so a second press meanwhile does
 * nothing.
 */
import { draftPeerOf } from "../../chatdata/conversations/draftConversation";
import type { ChatMessage } from "../../chatdata/model/message";
import { retryFirstMessage } from "../../chats/actions/firstMessages";
import { cancelUnsent, retrySendMessage } from "../../engine/chatEngine";
import { bestEffort } from "../../foundation/async/bestEffort";
import { cancelMediaItem } from "../../media/queue/mediaQueue";
import { alertCodedError } from "./outbox";

/** The button stays until the row has been written, so a double press would send the message twice. */
const retrying = new Set<string>();

export function retrySend(message: ChatMessage): void {
  const { conversationId, msgId } = message;
  if (retrying.has(msgId)) return;
  // Added before the request starts and removed in the finally step, so a failed attempt can be
  // retried too.
  retrying.add(msgId);
  (draftPeerOf(conversationId) ? retryFirstMessage(message) : retrySendMessage(conversationId, msgId))
    .catch(alertCodedError)
    .finally(() => retrying.delete(msgId));
}

export function cancelSend(message: ChatMessage): void {
  bestEffort(cancelUnsent(message.conversationId, message, cancelMediaItem), "[chat] отмена не удалась:");
}
