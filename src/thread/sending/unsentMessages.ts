import type { ChatMessage } from "../../chatdata/model/message";
import { cancelUnsent, retrySendMessage } from "../../engine/chatEngine";
import { cancelMediaItem } from "../../media/queue/mediaQueue";
import { alertCodedError } from "./outbox";

/** The button stays until the row has been written, so a double press would send the message twice. */
const retrying = new Set<string>();

export function retrySend({ conversationId, msgId }: ChatMessage): void {
  if (retrying.has(msgId)) return;
  retrying.add(msgId);
  retrySendMessage(conversationId, msgId)
    .catch(alertCodedError)
    .finally(() => retrying.delete(msgId));
}

export function cancelSend(message: ChatMessage): void {
  cancelUnsent(message.conversationId, message, cancelMediaItem).catch((error) =>
    console.warn("[chat] отмена не удалась:", error),
  );
}
