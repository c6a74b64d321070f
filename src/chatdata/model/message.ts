import type {
  ContactCard,
  ForwardRef,
  MediaDescriptor,
  MediaKind,
  MessageLocation,
  ReplyRef,
  StickerRef,
} from "../../content/envelope/payloads";
import type { FrankingRecord } from "../../content/franking/record";
import type { TextEntity } from "../../content/rich/value";

export const MESSAGE_KINDS = [
  "text",
  "system",
  "media",
  "contact",
  "sticker",
  "location",
  "live_location",
  "group_call",
] as const;

export type MessageKind = (typeof MESSAGE_KINDS)[number];

/** "queued" waits for a peer who cannot receive encrypted messages yet. */
export type OwnMessageStatus = "sending" | "queued" | "sent" | "failed";

/** Every message of another sender and every system line is "received". */
export type MessageStatus = OwnMessageStatus | "received";

/** Whether the message will go out by itself, and then get the server's time. */
export function isOnItsWay({ status }: { status?: MessageStatus }): boolean {
  return status === "sending" || status === "queued";
}

/** "local" is the sender's own file; "missing" has a descriptor, but no file on this device yet. */
export type MediaState =
  "local" | "missing" | "downloading" | "downloaded" | "failed" | "expired" | "deleted" | "unavailable";

/** Why the server hid a message. */
export type HiddenNotice = "law" | "copyright" | "rules";

/** A message carries at most one of these: the one of its kind. */
export interface MessageAttachments {
  media?: MediaDescriptor;
  contact?: ContactCard;
  sticker?: StickerRef;
  location?: MessageLocation;
  live?: { sessionId: string };
  groupCall?: { callId: string };
}

/** Where a message keeps what it carries. */
export const ATTACHMENT_OF = {
  text: undefined,
  system: undefined,
  media: "media",
  contact: "contact",
  sticker: "sticker",
  location: "location",
  live_location: "live",
  group_call: "groupCall",
} as const satisfies Record<MessageKind, keyof MessageAttachments | undefined>;

/** What the sender wrote, as opposed to where, when and how it was delivered. */
export interface MessageContent extends MessageAttachments {
  kind: MessageKind;
  /** The text, or the caption of a media message; empty once deleted. */
  body: string;
  entities?: TextEntity[];
  replyTo?: ReplyRef;
  forwardedFrom?: ForwardRef;
  /** Shared by messages that were sent together. */
  groupId?: string;
}

export interface LocalMedia {
  mediaPath?: string;
  mediaThumbPath?: string;
  mediaState?: MediaState;
}

export interface ChatMessage extends MessageContent, LocalMedia {
  /** The row id, which breaks ties in time. Absent until the message is stored. */
  dbId?: number;
  /** Chosen by the sender, so unique only together with `senderId` and `conversationId`. */
  msgId: string;
  serverId?: string;
  conversationId: string;
  /** Empty for system lines. */
  senderId: string;
  sentAt: number;
  editedAt?: number;
  deleted?: boolean;
  deletedNotice?: HiddenNotice;
  status: MessageStatus;
  /** Sent while somebody else held the sender's account. */
  suspicious?: true;
  reportedAt?: number;
  franking?: FrankingRecord;
  /** The kind of an outgoing media message that has no descriptor yet. */
  pendingMediaKind?: MediaKind;
  /** An envelope that this build could not read. Stored for a later build, never read back into a message. */
  unparsedPayload?: string;
}

export type StoredMessage = ChatMessage & { dbId: number };

/** A position in the order of messages: by time, then by row id. */
export interface MessageCursor {
  sentAt: number;
  dbId: number;
}

export interface MediaIndexEntry extends MessageCursor {
  senderId: string;
  msgId: string;
}

/** Names a message within its conversation. */
export type MessageRef = Pick<ChatMessage, "senderId" | "msgId">;

/** The text form of a reference, for keys and sets. */
export function addrKey({ senderId, msgId }: MessageRef): string {
  return `${senderId}:${msgId}`;
}

export function isSameMessage(a: MessageRef | null | undefined, b: MessageRef): boolean {
  return a?.msgId === b.msgId && a.senderId === b.senderId;
}

/** Names one message among those of all conversations. */
export type MessageAddress = string;

export function mediaAddress(
  message: Pick<ChatMessage, "conversationId" | "senderId" | "msgId">,
): MessageAddress {
  return `${message.conversationId}:${message.senderId}:${message.msgId}`;
}

/** A placeholder stands for a message that could not be decrypted; its sender's message id is not known. */
export function isUndecryptablePlaceholder(message: ChatMessage): boolean {
  return message.kind === "text" && !message.deleted && message.msgId === message.serverId;
}

export function isMediaGone(state: MediaState | undefined): boolean {
  return state === "deleted" || state === "unavailable" || state === "expired";
}

/** A reason that this build does not know still hides the message. */
export function parseHiddenNotice(value: unknown): HiddenNotice | undefined {
  if (!value) return undefined;
  return value === "law" || value === "copyright" ? value : "rules";
}
