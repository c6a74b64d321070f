import type { ReactNode, Ref } from "react";
import type { ChatMessage, MessageRef } from "../../chatdata/model/message";
import type { ThreadItem } from "../../chatdata/thread/threadItems";
import type { MessageItem } from "../../chatdata/thread/threadLookup";

export interface ScrollToMessageOptions {
  /** Where the row comes to stand: 0 is the bottom of the list, 1 its top. The middle unless given. */
  viewPosition?: number;
  /** Puts the unread divider there instead, when it stands right above the message. */
  withUnreadDivider?: boolean;
  /** Goes on to the end, and follows it from there, when that leaves the message on screen. */
  orEnd?: boolean;
}

export interface MessageListHandle {
  /** Always resolves: when the list has settled, when a later call takes over, or when the list goes away. */
  scrollToMessage(senderId: string, msgId: string, options?: ScrollToMessageOptions): Promise<void>;
  /** The list follows new messages from where it stands. */
  isAtEnd(): boolean;
}

export interface MessageListProps {
  ref?: Ref<MessageListHandle>;
  /** The loaded window, oldest first. */
  messages: readonly ChatMessage[];
  /** A new function draws the mounted rows again, so what it returns should be memoised. */
  renderMessage(item: MessageItem): ReactNode;
  /** The reader nears the oldest loaded message. */
  onEndReached?(): void;
  /** The reader nears the newest message of a detached window. Repeats while they scroll there. */
  onStartReached?(): void;
  /** The window does not reach the conversation's newest message. */
  detached?: boolean;
  unreadCount?: number;
  /** The jump button was pressed while the window is detached. */
  onJumpToLatest?(): void;
  /** Every change scrolls to the newest row. */
  scrollToLatestKey?: unknown;
  /** The `addrKey` of the message to highlight. */
  highlightKey?: string;
  /** The time of the message in the middle of the screen, whenever the reader has scrolled there. */
  onAnchorChange?(sentAt: number | null): void;
  /** The rows on screen, newest first, dividers included. */
  onVisibleChange?(items: ThreadItem[]): void;
  /** The first unread message, above which the unread divider stands. */
  unreadAnchor?: MessageRef;
}
