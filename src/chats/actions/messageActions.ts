/*
 * Deletes a message, either on this device or for everyone in its chat. The local way removes the
 * stored message and, if it is the user's own, also has its queued upload cancelled. The other way
 * hands the message to the chat engine, provided that there is somebody to send the deletion to.
 * Store, queue and engine are reached through ports, bound at the end.
 */
import { useChatStore } from "../../chatdata/chatData";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import type { ChatMessage } from "../../chatdata/model/message";
import type { ChatWrites } from "../../chatdata/store/chatWrites";
import { sendDeleteMessage } from "../../engine/chatEngine";
import { bestEffort } from "../../foundation/async/bestEffort";
import { cancelMediaItem } from "../../media/queue/mediaQueue";
import { myUserId } from "../../session/account/myUserId";

export interface MessageActionsPorts {
  memory(): Pick<ChatWrites, "removeMessageLocal">;
  conversation(conversationId: string): ConversationMeta | undefined;
  myUserId(): string;
  cancelQueued(msgId: string): Promise<void>;
  sendDelete(conversationId: string, peerUserId: string, message: ChatMessage): Promise<void>;
}

export function createMessageActions(ports: MessageActionsPorts) {
  return {
    /** On this device only. */
    async deleteForMe(conversationId: string, message: ChatMessage): Promise<void> {
      const { senderId, msgId, mediaPath, mediaThumbPath } = message;
      // The queue is addressed by `msgId` alone, so without this check another person's message
      // with the same id would stop the user's own upload.
      if (senderId === ports.myUserId()) {
        // Not awaited, so a slow or failed cancellation does not hold up the removal below.
        bestEffort(ports.cancelQueued(msgId), "[chat] строка очереди не снята:");
      }
      await ports.memory().removeMessageLocal(conversationId, senderId, msgId, { mediaPath, mediaThumbPath });
    },

    /** False when there is nobody to send the deletion to. */
    async deleteForAll(conversationId: string, message: ChatMessage): Promise<boolean> {
      const conversation = ports.conversation(conversationId);
      const peerUserId = conversation?.peerUserId ?? "";
      // A group needs no peer. A direct chat without one and an unknown chat both stop here.
      if (!peerUserId && conversation?.type !== "group") return false;
      await ports.sendDelete(conversationId, peerUserId, message);
      return true;
    },
  };
}

export const messageActions = createMessageActions({
  memory: useChatStore.getState,
  conversation: (conversationId) => useChatStore.getState().conversations[conversationId],
  myUserId,
  cancelQueued: cancelMediaItem,
  sendDelete: (conversationId, peerUserId, message) => sendDeleteMessage(conversationId, peerUserId, message),
});
