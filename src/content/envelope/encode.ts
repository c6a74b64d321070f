/*
 * Writes the JSON text of each kind of envelope that one device sends to another. The exported
 * functions pick and order the members of their kind and hand them to `encode`, which puts the
 * common head in front and serialises the whole. Optional values that are empty are turned into
 * undefined on the way, because that is what makes a member disappear from the text.
 */
import type { RichTextValue } from "../rich/value";
import { ENVELOPE_VERSION, type EnvelopeKind, type EnvelopeMembers } from "./envelope";
import { parseLocation } from "./parsePayloads";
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

/** Members are written in the order in which they are given; those without a value are left out. */
function encode<Kind extends EnvelopeKind>(
  kind: Kind,
  conversationId: string,
  members: Partial<EnvelopeMembers<Kind>>,
): string {
  // `JSON.stringify` skips undefined members but would write null, an empty string or false.
  // Callers therefore have to convert an empty optional value themselves.
  return JSON.stringify({ v: ENVELOPE_VERSION, kind, conversationId, ...members });
}

/**
 * An empty entity list and a missing one give the same text. Building a new object also keeps any
 * other member of the value from travelling.
 */
function textMembers({ body, entities }: RichTextValue): RichTextValue {
  return entities?.length ? { body, entities } : { body };
}

export function encodeTextEnvelope(
  conversationId: string,
  text: RichTextValue,
  clientMsgId: string,
  replyTo?: ReplyRef,
  forwardedFrom?: ForwardRef,
  groupId?: string,
): string {
  return encode("text", conversationId, {
    ...textMembers(text),
    clientMsgId,
    replyTo,
    forwardedFrom,
    groupId: groupId || undefined,
  });
}

export function encodeMediaEnvelope(
  conversationId: string,
  clientMsgId: string,
  media: MediaDescriptor,
  caption?: RichTextValue,
  replyTo?: ReplyRef,
  forwardedFrom?: ForwardRef,
  groupId?: string,
): string {
  // A caption without a body is dropped together with its entities, which would have no text to
  // refer to.
  return encode("media", conversationId, {
    clientMsgId,
    media,
    ...(caption?.body ? textMembers(caption) : {}),
    replyTo,
    forwardedFrom,
    groupId: groupId || undefined,
  });
}

export function encodeContactEnvelope(
  conversationId: string,
  clientMsgId: string,
  card: ContactCard,
  forwardedFrom?: ForwardRef,
  groupId?: string,
): string {
  // The card is copied member by member, so that extra properties on the object passed in are not
  // sent.
  return encode("contact", conversationId, {
    clientMsgId,
    displayName: card.displayName,
    phones: card.phones,
    userId: card.userId || undefined,
    userName: card.userName || undefined,
    forwardedFrom,
    groupId: groupId || undefined,
  });
}

export function encodeStickerEnvelope(
  conversationId: string,
  clientMsgId: string,
  { pack, id }: StickerRef,
  replyTo?: ReplyRef,
  forwardedFrom?: ForwardRef,
): string {
  return encode("sticker", conversationId, { clientMsgId, sticker: { pack, id }, replyTo, forwardedFrom });
}

/** A location that is not on the globe is left out, and every receiver then rejects the envelope. */
export function encodeLocationEnvelope(
  conversationId: string,
  clientMsgId: string,
  location: MessageLocation,
  replyTo?: ReplyRef,
  forwardedFrom?: ForwardRef,
): string {
  return encode("location", conversationId, {
    clientMsgId,
    location: parseLocation(location),
    replyTo,
    forwardedFrom,
  });
}

/**
 * All four parameters are strings, so the compiler does not notice when the session id and the key
 * are swapped.
 */
export function encodeLiveLocationEnvelope(
  conversationId: string,
  clientMsgId: string,
  sessionId: string,
  key: string,
): string {
  return encode("live_location", conversationId, { clientMsgId, sessionId, key });
}

export function encodeGroupCallEnvelope(conversationId: string, clientMsgId: string, callId: string): string {
  return encode("group_call", conversationId, { clientMsgId, callId });
}

export function encodeEditEnvelope(conversationId: string, targetMsgId: string, text: RichTextValue): string {
  return encode("edit", conversationId, { targetMsgId, ...textMembers(text) });
}

export function encodeDeleteEnvelope(conversationId: string, targetMsgId: string): string {
  return encode("delete", conversationId, { targetMsgId });
}

/**
 * Accepts any object with the two ids, such as a reply reference, and sends only those. An empty
 * list is still written, since it withdraws the reaction, while an envelope without `emoji` is
 * rejected by the parser.
 */
export function encodeReactionEnvelope(
  conversationId: string,
  { senderId, msgId }: ReactionTarget,
  emoji: readonly string[],
): string {
  return encode("reaction", conversationId, { target: { senderId, msgId }, emoji: [...emoji] });
}

export function encodeRoomKeyEnvelope(
  conversationId: string,
  sessionId: string,
  sessionKey: string,
  exported = false,
): string {
  // The member is either true or absent, so false becomes undefined.
  return encode("megolm_key", conversationId, { sessionId, sessionKey, exported: exported || undefined });
}

/**
 * The three extra members belong together: `senderKey` names the device that owns the session, not
 * the one passing the key on, and goes with `forwarded`.
 */
export function encodeForwardedRoomKeyEnvelope(
  conversationId: string,
  sessionId: string,
  sessionKey: string,
  senderKey: string,
): string {
  return encode("megolm_key", conversationId, {
    sessionId,
    sessionKey,
    exported: true,
    forwarded: true,
    senderKey,
  });
}

export function encodeRoomKeyRequestEnvelope(
  conversationId: string,
  requestId: string,
  senderKey: string,
  sessionId: string,
  fromIndex: number,
): string {
  // `fromIndex` is passed on as it is, because 0 is a valid index that a test for emptiness would
  // remove.
  return encode("megolm_key_request", conversationId, { requestId, senderKey, sessionId, fromIndex });
}

export function encodeResendRequestEnvelope(
  conversationId: string,
  requestId: string,
  sentAt: readonly number[],
): string {
  // The spread makes a mutable copy, which the envelope type asks for, out of the read-only
  // parameter.
  return encode("resend_request", conversationId, { requestId, sentAt: [...sentAt] });
}

export function encodeResentEnvelope(conversationId: string, items: readonly ResentItem[]): string {
  return encode("resent", conversationId, { items: [...items] });
}

/**
 * Has no `clientMsgId`, unlike `encodeLiveLocationEnvelope`, because a key envelope is not stored
 * as a message.
 */
export function encodeLiveKeyEnvelope(conversationId: string, sessionId: string, key: string): string {
  return encode("live_location_key", conversationId, { sessionId, key });
}

export function encodeLiveKeyRequestEnvelope(conversationId: string, sessionId: string): string {
  return encode("live_location_key_request", conversationId, { sessionId });
}
