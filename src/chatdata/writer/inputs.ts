import type { MediaKind, ReplyRef } from "../../content/envelope/payloads";
import type { FrankingRecord } from "../../content/franking/record";
import type { TextEntity } from "../../content/rich/value";
import type { ConversationType } from "../../wire/chat";
import type { TimeSpan } from "../model/bookkeeping";
import type { ConversationMeta, Member } from "../model/conversation";
import type {
  ChatMessage,
  HiddenNotice,
  LocalMedia,
  MediaState,
  MessageContent,
  MessageKind,
  OwnMessageStatus,
} from "../model/message";

interface NewMessage extends Omit<MessageContent, "kind">, LocalMedia {
  msgId: string;
  conversationId: string;
  senderId: string;
  /** "text" when absent. */
  kind?: MessageKind;
  sentAt: number;
}

/** A message that could not be decrypted or parsed has its server id as `msgId` and a placeholder as `body`. */
export interface IncomingMessage extends NewMessage {
  serverId: string;
  /** Given to the conversation when this message creates it. */
  conversationType: ConversationType;
  /** Sent by the signed-in user from another device. */
  own?: boolean;
  franking?: FrankingRecord;
  unparsedPayload?: string;
}

export interface OutgoingMessage extends NewMessage {
  pendingMediaKind?: MediaKind;
}

export function incomingMessageOf(input: IncomingMessage): ChatMessage {
  const { own, conversationType: _, kind = "text", ...fields } = input;
  return { ...fields, kind, status: own ? "sent" : "received" };
}

export function outgoingMessageOf({ kind = "text", ...fields }: OutgoingMessage): ChatMessage {
  return { ...fields, kind, status: "sending" };
}

export interface SystemLineRequest {
  /** A conversation takes a line of the same id only once. */
  lineId?: string;
  conversationId: string;
  body: string;
  /** Absent for what happens at this moment: the line then stands behind all messages. */
  sentAt?: number;
}

export type StatusChange =
  | { msgId: string; status: "sent"; serverId: string; sentAt?: number }
  | { msgId: string; status: Exclude<OwnMessageStatus, "sent"> };

export interface MessageEdit {
  conversationId: string;
  senderId: string;
  targetMsgId: string;
  body: string;
  entities?: TextEntity[];
  /** Absent for a message that never reached the server: that one does not count as edited. */
  editedAt?: number;
  /** Only a message that never reached the server can become a reply, or with null cease to be one. */
  replyTo?: ReplyRef | null;
  franking?: FrankingRecord;
}

/** The files of a message that is going away, so that the sink can delete them. */
export type KnownMediaFiles = Pick<LocalMedia, "mediaPath" | "mediaThumbPath">;

/** A deletion for everyone leaves a tombstone in the place of the message. */
export interface MessageDeletion {
  conversationId: string;
  senderId: string;
  targetMsgId: string;
  notice?: HiddenNotice;
  known?: KnownMediaFiles;
}

/** A held change is an edit or a deletion that waits for its message. */
export type HeldChange =
  { edit: MessageEdit; deletion?: never } | { deletion: MessageDeletion; edit?: never };

/** A removal on this device deletes the row and leaves no tombstone. */
export interface MessageRemoval {
  conversationId: string;
  senderId: string;
  msgId: string;
  known?: KnownMediaFiles;
}

/** This is the content of a placeholder's message, once it has been decrypted. */
export interface RetroDecryptedMessage extends MessageContent {
  conversationId: string;
  serverId: string;
  /** A placeholder that stays unreadable keeps its server id here. */
  msgId: string;
  unparsedPayload?: string;
  /** Decided by the writer, whatever the caller gives. */
  mediaState?: MediaState;
}

export interface PeerSecurityLine {
  userId: string;
  lineId: string;
  body: string;
  sentAt: number;
  window?: TimeSpan;
  /** The user has a new phone, and gets nothing on it that had not been delivered by then. */
  losesUndelivered?: boolean;
}

export interface GroupConversationInfo {
  id: string;
  /** A title is never cleared, nor are the members. */
  title?: string | null;
  /** Null clears it. */
  avatarId?: string | null;
  members?: Member[] | null;
  /** The time of a conversation that is new here; the present one when absent. */
  joinedAt?: number;
}

/** One conversation of the server's list. Times are ISO 8601. */
export interface ServerConversationItem {
  id: string;
  /** Anything but "group" is a direct conversation. */
  conversationType: string;
  peerUserId?: string | null;
  title?: string | null;
  avatarId?: string | null;
  lastMessageAt?: string | null;
  createdAt: string;
  outboxDeliveredUpTo?: string | null;
  outboxReadUpTo?: string | null;
  muteUntil?: string | null;
  pinnedAt?: string | null;
  /** A streak with `hidden` beside its fields; null clears the local one. */
  streak?: unknown;
  readOnly?: boolean;
  closed?: boolean;
}

export interface MergeOptions {
  /** Only an authoritative list may clear `readOnly` and `closed`. */
  authoritative?: boolean;
  /** The chats as they were when the list was asked for. What has changed since is newer than the list. */
  askedWith?: Readonly<Record<string, ConversationMeta>>;
}
