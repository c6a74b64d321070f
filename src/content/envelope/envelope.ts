import type { RichTextValue } from "../rich/value";
import type {
  ContactCard,
  ForwardRef,
  MediaDescriptor,
  MessageLocation,
  ReactionTarget,
  ReplyRef,
  ResentItem,
  StickerRef,
} from "./payloads";

export const ENVELOPE_VERSION = 1;

/** The most emoji that one person's reaction holds. */
export const REACTION_ENVELOPE_MAX = 3;

interface Head<Kind extends string> {
  v: typeof ENVELOPE_VERSION;
  kind: Kind;
  /**
   * The sender claims this id; it must not be trusted until it is compared with the conversation of the
   * transport.
   */
  conversationId: string;
}

export interface TextEnvelope extends Head<"text">, RichTextValue {
  clientMsgId: string;
  replyTo?: ReplyRef;
  forwardedFrom?: ForwardRef;
  /** Shared by the parts of a split text, and by a media message and the rest of its caption. */
  groupId?: string;
}

export interface MediaEnvelope extends Head<"media">, Partial<RichTextValue> {
  clientMsgId: string;
  media: MediaDescriptor;
  replyTo?: ReplyRef;
  forwardedFrom?: ForwardRef;
  groupId?: string;
}

export interface ContactEnvelope extends Head<"contact">, ContactCard {
  clientMsgId: string;
  forwardedFrom?: ForwardRef;
  groupId?: string;
}

export interface StickerEnvelope extends Head<"sticker"> {
  clientMsgId: string;
  sticker: StickerRef;
  replyTo?: ReplyRef;
  forwardedFrom?: ForwardRef;
}

export interface LocationEnvelope extends Head<"location"> {
  clientMsgId: string;
  location: MessageLocation;
  replyTo?: ReplyRef;
  forwardedFrom?: ForwardRef;
}

export interface LiveLocationEnvelope extends Head<"live_location"> {
  clientMsgId: string;
  sessionId: string;
  /** The 32 bytes of the session key, in Base64. */
  key: string;
}

export interface GroupCallEnvelope extends Head<"group_call"> {
  clientMsgId: string;
  callId: string;
}

export interface EditEnvelope extends Head<"edit">, RichTextValue {
  targetMsgId: string;
}

export interface DeleteEnvelope extends Head<"delete"> {
  targetMsgId: string;
}

export interface ReactionEnvelope extends Head<"reaction"> {
  target: ReactionTarget;
  /** The sender's whole set for the target; an empty one withdraws the reaction. */
  emoji: string[];
}

export interface RoomKeyEnvelope extends Head<"megolm_key"> {
  sessionId: string;
  sessionKey: string;
  /** The key is an exported inbound session, which starts at some message index. */
  exported?: true;
  /** The key is passed on by a device that does not own the session. */
  forwarded?: true;
  /** The curve key of the owning device; present exactly when `forwarded` is. */
  senderKey?: string;
}

export interface RoomKeyRequestEnvelope extends Head<"megolm_key_request"> {
  requestId: string;
  senderKey: string;
  sessionId: string;
  fromIndex: number;
}

export interface ResendRequestEnvelope extends Head<"resend_request"> {
  requestId: string;
  /** The send times of the messages that could not be decrypted. */
  sentAt: number[];
}

export interface ResentEnvelope extends Head<"resent"> {
  items: ResentItem[];
}

export interface LiveKeyEnvelope extends Head<"live_location_key"> {
  sessionId: string;
  key: string;
}

export interface LiveKeyRequestEnvelope extends Head<"live_location_key_request"> {
  sessionId: string;
}

/** A message envelope is stored as a chat message, under the sender's `clientMsgId`. */
export type MessageEnvelope =
  | TextEnvelope
  | MediaEnvelope
  | ContactEnvelope
  | StickerEnvelope
  | LocationEnvelope
  | LiveLocationEnvelope
  | GroupCallEnvelope;

/** A command changes an earlier message. */
export type CommandEnvelope = EditEnvelope | DeleteEnvelope | ReactionEnvelope;

/** A key envelope is sent to one device and never stored as a message. */
export type KeyEnvelope =
  | RoomKeyEnvelope
  | RoomKeyRequestEnvelope
  | ResendRequestEnvelope
  | ResentEnvelope
  | LiveKeyEnvelope
  | LiveKeyRequestEnvelope;

/** The plaintext of everything that one device sends to another. */
export type Envelope = MessageEnvelope | CommandEnvelope | KeyEnvelope;

export type EnvelopeKind = Envelope["kind"];

/** What an envelope of one kind holds beyond its head. */
export type EnvelopeMembers<Kind extends EnvelopeKind> = Omit<
  Extract<Envelope, { kind: Kind }>,
  keyof Head<Kind>
>;
