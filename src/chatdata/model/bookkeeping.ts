import type { CommandEnvelope } from "../../content/envelope/envelope";
import type { ReactionTarget } from "../../content/envelope/payloads";
import type { ConversationType } from "../../wire/chat";

/** A received ciphertext that waits for its key. */
export interface UndecryptableRow {
  serverId: string;
  conversationId: string;
  senderId: string;
  /** The sender's identity key; empty when unknown. */
  senderKey: string;
  /**
   * This and `payload` are empty for a direct message, which cannot be decrypted later and has to be sent
   * again.
   */
  sessionId: string;
  payload: string;
  sentAt: number;
}

/** A decrypted envelope that the build which received it could not read. */
export interface UnparsedMessage {
  serverId: string;
  conversationId: string;
  senderId: string;
  sentAt: number;
  payload: string;
}

/** An edit, a deletion or a reaction of the user's in a direct chat. It can be asked for by its time. */
export interface SentCommand extends ReactionTarget {
  kind: CommandEnvelope["kind"];
  sentAt: number;
}

export interface MegolmIndexRecord {
  conversationId: string;
  senderKey: string;
  sessionId: string;
  index: number;
  sentAt: number;
}

/** A standing request for messages that could not be decrypted. */
export interface HealRequest {
  id: string;
  kind: ConversationType;
  conversationId: string;
  /** The user whose messages are missing. */
  ownerId: string;
  senderKey: string | null;
  sessionId: string | null;
  /** The lowest megolm message index that is still missing. */
  fromIndex: number | null;
  stage: number;
  round: number;
  nextAt: number;
  createdAt: number;
  state: "waiting" | "given_up";
}

/** A span includes both of its ends. */
export interface TimeSpan {
  from: number;
  to: number;
}

/** The time in which somebody else held a user's account. */
export interface SuspiciousWindow extends TimeSpan {
  senderId: string;
}

/**
 * What refers to messages that this phone lacks is kept, since they may come yet. Nobody sees it, so of each sender only
 * the latest so many are kept in a chat, or they could fill the phone.
 */
export const MAX_UNSEEN_OF_SENDER = 300;

/** After a long absence, reactions come ahead of the messages of somebody who has written hundreds. So more are kept. */
export const MAX_UNSEEN_REACTIONS = 1000;

/** How far a conversation has been read: up to that time, and all but so many received messages. */
export interface ReadMark {
  conversationId: string;
  readUpTo: number;
  unreadCount: number;
}
