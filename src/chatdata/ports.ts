export interface LiveBubble {
  conversationId: string;
  senderId: string;
  sessionId: string;
}

export interface ChatDataPorts {
  /** Ends the user's own live share when its message is deleted; anybody else's is left alone. */
  stopLiveOnBubbleDeleted(bubble: LiveBubble): Promise<void>;
}

export const chatDataPorts: ChatDataPorts = {
  stopLiveOnBubbleDeleted: async () => undefined,
};

export function bindChatDataPorts(ports: Partial<ChatDataPorts>): void {
  Object.assign(chatDataPorts, ports);
}
