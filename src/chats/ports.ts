import type { ComponentType, ReactNode } from "react";

/** What chats and contacts need of other features. While an optional member is absent, no screen offers it. */
export interface ChatsPorts {
  /** Set while this linked device waits for its history, or imports it. */
  useIncomingHistory(): { line: string; progressBar?: ReactNode } | undefined;
}

const nothing = () => undefined;

export const chatsPorts: ChatsPorts = {
  useIncomingHistory: nothing,
};

export function bindChatsPorts(ports: Partial<ChatsPorts>): void {
  Object.assign(chatsPorts, ports);
}
