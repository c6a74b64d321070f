import type { ChatMessage } from "../../chatdata/model/message";
import { cancelUnsent, retrySendMessage } from "../../engine/chatEngine";
import { cancelMediaItem } from "../../media/queue/mediaQueue";
import { alertCodedError } from "./outbox";

export function retrySend({ conversationId, msgId }: ChatMessage): void {
  retrySendMessage(conversationId, msgId).catch(alertCodedError);
}

export function cancelSend(message: ChatMessage): void {
  cancelUnsent(message.conversationId, message, cancelMediaItem).catch((error) =>
    console.warn("[chat] отмена не удалась:", error),
  );
}
