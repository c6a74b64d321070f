import type { MessageRef } from "./model/message";

export interface LiveBubble {
  conversationId: string;
  senderId: string;
  sessionId: string;
}

export interface ChatDataPorts {
  /** Ends the user's own live share when its message is deleted; anybody else's is left alone. */
  stopLiveOnBubbleDeleted(bubble: LiveBubble): Promise<void>;
  /** Ends the device's own live share in a conversation that is gone. */
  stopLiveInGoneChat(conversationId: string): Promise<void>;
  /** Removes the map pictures of one message, or of the whole conversation. */
  removeLocationSnapshots(conversationId: string, message?: MessageRef): Promise<void>;
  /** Ends the sound of a file that is removed, or of one in a folder that is. */
  endPlaybackFrom(path: string): void;
  /** Removes the notifications of the conversation that tell of what has been deleted. */
  withdrawStaleNotifications(conversationId: string): Promise<void>;
}

export const chatDataPorts: ChatDataPorts = {
  stopLiveOnBubbleDeleted: async () => undefined,
  stopLiveInGoneChat: async () => undefined,
  removeLocationSnapshots: async () => undefined,
  endPlaybackFrom: () => undefined,
  withdrawStaleNotifications: async () => undefined,
};

export function bindChatDataPorts(ports: Partial<ChatDataPorts>): void {
  Object.assign(chatDataPorts, ports);
}
