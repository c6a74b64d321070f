import type { ComponentType } from "react";
import type { AuthorName } from "../chats/contacts/useAuthorName";
import type { StickerRef } from "../content/envelope/payloads";
import type { MediaLayerPorts } from "./attachments/mediaPort";

export interface GroupCallLive {
  callId: string;
  participants: readonly string[];
}

export type GroupCallRing =
  { type: "ringAll" } | { type: "ringUsers"; userIds: string[] } | { type: "ringNone" };

export interface ThreadGroupCalls {
  /** Asks the server for the call that runs in the conversation. */
  refresh(conversationId: string): void;
  startGroupCall(conversationId: string, title: string, ring: GroupCallRing): void;
  joinGroupCall(callId: string, title: string): void;
  GroupCallBar: ComponentType<{ call: GroupCallLive; joined: boolean; nameOf: AuthorName; onJoin(): void }>;
  GroupCallStartSheet: ComponentType<{
    visible: boolean;
    memberIds: readonly string[];
    ringMax: number | undefined;
    nameOf: AuthorName;
    onStart(ring: GroupCallRing): void;
    onClose(): void;
  }>;
}

/** What a thread needs of other features. While an optional member is absent, nothing offers it. */
export interface ThreadPorts extends MediaLayerPorts {
  /** While a chat counts as seen, it has no notifications. */
  noteChatSeen(conversationId: string): void;
  noteChatUnseen(): void;

  StickerPanel?: ComponentType<{ onPick(sticker: StickerRef): void }>;

  useActiveCallId(): string | undefined;
  useLiveGroupCall(conversationId: string): GroupCallLive | undefined;
  groupCalls?: ThreadGroupCalls;

  /** Follows the conversation's live session by itself, and draws nothing without one. */
  LiveLocationBar?: ComponentType<{
    conversationId: string;
    nameOf: AuthorName;
    onOpen(): void;
    onJoin(): void;
  }>;
}

const nothing = () => undefined;

export const threadPorts: ThreadPorts = {
  noteChatSeen: nothing,
  noteChatUnseen: nothing,
  useActiveCallId: nothing,
  useLiveGroupCall: nothing,
};

/** Before the first render only: some members are hooks. */
export function bindThreadPorts(ports: Partial<ThreadPorts>): void {
  Object.assign(threadPorts, ports);
}
