import type { ComponentType } from "react";
import type { AuthorName } from "../chats/contacts/useAuthorName";

/** What a thread needs of other features. While an optional member is absent, nothing offers it. */
export interface ThreadPorts {
  /** Follows the conversation's live session by itself, and draws nothing without one. */
  LiveLocationBar?: ComponentType<{
    conversationId: string;
    nameOf: AuthorName;
    onOpen(): void;
    onJoin(): void;
  }>;
}

export const threadPorts: ThreadPorts = {};

/** Before the first render only: some members are hooks. */
export function bindThreadPorts(ports: Partial<ThreadPorts>): void {
  Object.assign(threadPorts, ports);
}
