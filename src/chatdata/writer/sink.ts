import type { SuspiciousWindow } from "../model/bookkeeping";
import type { ConversationPatch } from "../model/conversation";
import type { ChatMessage } from "../model/message";
import type {
  KnownMediaFiles,
  MessageDeletion,
  MessageEdit,
  MessageRemoval,
  RetroDecryptedMessage,
  StatusChange,
} from "./inputs";

export interface CommittedIncoming {
  message: ChatMessage;
  own: boolean;
}

/** By conversation id: how many envelopes have arrived and are not written yet. */
export type PendingCounts = Record<string, number>;

/** The messages up to a time are gone. */
export interface TrimmedHistory {
  upTo: number;
  /** These are the ids of the earlier messages that stay: they are still being sent, or came again later. */
  spared: number[];
  files: KnownMediaFiles[];
  patches: (ConversationPatch | undefined)[];
}

export interface PeerSecurityResult {
  /** The lines that were not stored before. */
  lines: ChatMessage[];
  /** The window whose messages were marked suspicious. */
  mark?: SuspiciousWindow;
}

/** What was written before the chat existed, as it is now stored. */
export interface FirstMessages {
  draftId: string;
  messages: ChatMessage[];
  /** The chat holds nothing else. */
  areAll: boolean;
}

/** Hears of every change once it is committed: one at a time, in the order of the commits. */
export interface ChatSink {
  /** Also comes, with empty lists, when every message was a duplicate. */
  incomingCommitted(
    items: readonly CommittedIncoming[],
    patches: readonly ConversationPatch[],
    pending?: PendingCounts,
  ): void;
  outgoingAppended(message: ChatMessage): void;
  /** A message that was just sent comes as it is now stored: its new time may have moved it into a window. */
  statusChanged(change: StatusChange, sent: ChatMessage | null, patch?: ConversationPatch): void;
  edited(edit: MessageEdit, patch?: ConversationPatch): void;
  deleted(deletion: MessageDeletion, patch?: ConversationPatch): void;
  retroDecrypted(message: RetroDecryptedMessage, patch?: ConversationPatch): void;
  messageRemoved(removal: MessageRemoval, patch?: ConversationPatch): void;
  systemAppended(line: ChatMessage): void;
  peerSecurityApplied(result: PeerSecurityResult): void;
  /** Never comes with an empty list. */
  conversationsChanged(patches: readonly ConversationPatch[]): void;
  firstMessagesMoved(conversationId: string, first: FirstMessages): void;
  conversationRemoved(conversationId: string): void;
  historyTrimmed(conversationId: string, trimmed: TrimmedHistory): void;
  historyCleared(conversationId: string, patch: ConversationPatch): void;
}
