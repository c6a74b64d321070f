import type { ConversationType, ParticipantRole } from "../../wire/chat";
import type { MessageStatus } from "./message";
import type { FieldPatch } from "./patch";
import type { Streak } from "./streak";

export interface Member {
  userId: string;
  displayName: string;
  role: ParticipantRole;
}

/** These columns are changed by conversation events: the server's list, updates and the user's settings. */
export interface StoreColumns {
  /** Written once, when the conversation is created. */
  type: ConversationType;
  peerUserId?: string;
  title?: string;
  avatarId?: string;
  members?: Member[];
  muteUntil?: number;
  pinnedAt?: number;
  streak?: Streak;
  streakHidden?: true;
  readOnly?: true;
  closed?: true;
  /** The user's messages up to this time have reached the peer's devices. */
  peerDeliveredUpTo?: number;
  peerReadUpTo?: number;
}

/** These columns are changed by sending and receiving messages. */
export interface ProtocolColumns {
  /** The time of the conversation's creation while it has no message. */
  lastMessageAt: number;
  lastMessagePreview: string;
  /** Set, like `lastMessageStatus`, only while the newest message is the user's own. */
  lastMessageMsgId?: string;
  lastMessageStatus?: MessageStatus;
  unreadCount: number;
}

export interface ConversationMeta extends StoreColumns, ProtocolColumns {
  id: string;
}

export type StorePatch = FieldPatch<StoreColumns>;
export type ProtocolPatch = FieldPatch<ProtocolColumns>;

/** A conversation after a change, and the fields that changed: all of them when it was just created. */
export interface ConversationPatch {
  meta: ConversationMeta;
  changed: readonly (keyof ConversationMeta)[];
}

export const STORE_KEYS = [
  "type",
  "peerUserId",
  "title",
  "avatarId",
  "members",
  "muteUntil",
  "pinnedAt",
  "streak",
  "streakHidden",
  "readOnly",
  "closed",
  "peerDeliveredUpTo",
  "peerReadUpTo",
] as const satisfies readonly (keyof StoreColumns)[];

export const PROTOCOL_KEYS = [
  "lastMessageAt",
  "lastMessagePreview",
  "lastMessageMsgId",
  "lastMessageStatus",
  "unreadCount",
] as const satisfies readonly (keyof ProtocolColumns)[];

/** The store columns that can change once the conversation exists. */
export const CHANGEABLE_STORE_KEYS = STORE_KEYS.filter((key) => key !== "type");
