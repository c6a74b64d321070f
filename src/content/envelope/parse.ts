/*
 * Turns JSON text into a typed envelope, or into null. The version and conversation id are checked
 * first, then the kind picks a reader from one table, and the members it returns are joined with
 * `v`, `kind` and `conversationId`. A reader that misses something it needs returns null, which
 * refuses the whole envelope. A bad reply, forward or group mark becomes undefined instead, and
 * the message survives. Top-level members that no reader names are dropped.
 */
import { noteUnknownVariant } from "../../foundation/errors/unknownVariant";
import { isRecord, type JsonRecord, parseJson } from "../../foundation/json";
import { plainName } from "../../wire/names";
import { validRichText } from "../rich/entities";
import type { RichTextValue } from "../rich/value";
import {
  ENVELOPE_VERSION,
  type Envelope,
  type EnvelopeKind,
  type EnvelopeMembers,
  REACTION_ENVELOPE_MAX,
} from "./envelope";
import {
  isFilledString,
  isFiniteNumber,
  isIndex,
  isList,
  isNumber,
  isReference,
  isString,
  matches,
  optional,
  optionalName,
  withoutAbsent,
} from "./members";
import {
  parseForwardRef,
  parseLocation,
  parseMediaDescriptor,
  parseReplyRef,
  parseStickerRef,
} from "./parsePayloads";
import type { ResentItem } from "./payloads";

const RICH_TEXT_FORMAT = 1;
/**
 * Counted in UTF-16 units. The pattern below lets modifiers repeat without end after a picture, so
 * this is what bounds the length. Four joined pictures of two units each, with three joiners, take
 * 11.
 */
const MAX_EMOJI_LENGTH = 32;
/**
 * A flag, a keycap, or up to four joined pictures. It goes by the shape, not by a list: the code points kept for future
 * emoji count as pictures, so what a newer phone sends is not lost.
 */
const EMOJI =
  /^(?:\p{RI}{2}|[0-9#*]\ufe0f?\u20e3|\p{ExtPict}[\ufe0f\p{EMod}\u{e0020}-\u{e007f}]*(?:\u200d\p{ExtPict}[\ufe0f\p{EMod}]*){0,3})$/u;
const MAX_KIND_LABEL_LENGTH = 64;

/** 32 bytes in Base64. */
const LIVE_KEY = /^[A-Za-z0-9+/]{43}=$/;
const UUID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** Null for everything that is not a readable envelope of a known kind. Never throws. */
export function parseEnvelope(text: string): Envelope | null {
  const raw = parseJson(text);
  // The version comes before the kind, so an envelope of another version is refused without its
  // kind being noted as unknown.
  if (!isRecord(raw) || raw.v !== ENVELOPE_VERSION || !isString(raw.conversationId)) return null;
  const { kind, conversationId } = raw;
  if (!isKnownKind(kind)) {
    // The label is the sender's text, hence the cut. A kind that is not a string is noted by its
    // type: 5 gives "number", a missing one "undefined".
    noteUnknownVariant("envelope.kind", isString(kind) ? kind.slice(0, MAX_KIND_LABEL_LENGTH) : typeof kind);
    return null;
  }
  const members = READERS[kind](raw);
  // The table's type ties each reader to its kind; the compiler cannot carry that through a lookup.
  return members && (withoutAbsent({ v: ENVELOPE_VERSION, kind, conversationId, ...members }) as Envelope);
}

/**
 * `Object.hasOwn` keeps inherited names out: with a plain lookup, the kind "constructor" would
 * find a function that is no reader.
 */
function isKnownKind(kind: unknown): kind is EnvelopeKind {
  return isString(kind) && Object.hasOwn(READERS, kind);
}

/**
 * This table is also the list of known kinds, as `isKnownKind` looks for its keys.
 */
const READERS: { [Kind in EnvelopeKind]: (raw: JsonRecord) => EnvelopeMembers<Kind> | null } = {
  text(raw) {
    const { clientMsgId } = raw;
    const text = richText(raw);
    if (!text || !isString(clientMsgId)) return null;
    return { ...text, clientMsgId, ...reply(raw), ...forward(raw), ...series(raw) };
  },

  media(raw) {
    const { clientMsgId } = raw;
    const media = parseMediaDescriptor(raw.media);
    if (!media || !isString(clientMsgId)) return null;
    // A caption is optional here: spreading an undefined `richText` adds nothing, whereas the text
    // and edit readers refuse without a body.
    return { clientMsgId, media, ...richText(raw), ...reply(raw), ...forward(raw), ...series(raw) };
  },

  contact(raw) {
    const { clientMsgId } = raw;
    const displayName = optionalName(raw.displayName);
    if (!isString(clientMsgId) || !displayName) return null;
    // One phone that is not a string refuses the whole card, but an empty list passes, as `every`
    // holds for it.
    if (!isList(raw.phones) || !raw.phones.every(isString)) return null;
    const phones = raw.phones.map(plainName);
    const userId = optional(raw.userId, isString);
    const userName = optionalName(raw.userName);
    return { clientMsgId, displayName, phones, userId, userName, ...forward(raw), ...series(raw) };
  },

  sticker(raw) {
    const { clientMsgId } = raw;
    const sticker = parseStickerRef(raw.sticker);
    if (!sticker || !isString(clientMsgId)) return null;
    return { clientMsgId, sticker, ...reply(raw), ...forward(raw) };
  },

  location(raw) {
    const { clientMsgId } = raw;
    const location = parseLocation(raw.location);
    if (!location || !isString(clientMsgId)) return null;
    return { clientMsgId, location, ...reply(raw), ...forward(raw) };
  },

  live_location({ clientMsgId, sessionId, key }) {
    if (!isString(clientMsgId) || !isString(sessionId) || !matches(key, LIVE_KEY)) return null;
    return { clientMsgId, sessionId, key };
  },

  group_call({ clientMsgId, callId }) {
    return isString(clientMsgId) && matches(callId, UUID) ? { clientMsgId, callId } : null;
  },

  edit(raw) {
    const { targetMsgId } = raw;
    const text = richText(raw);
    return text && isReference(targetMsgId) ? { targetMsgId, ...text } : null;
  },

  delete({ targetMsgId }) {
    return isReference(targetMsgId) ? { targetMsgId } : null;
  },

  reaction(raw) {
    const target = parseReplyRef(raw.target);
    if (!target || !isList(raw.emoji)) return null;
    if (!isReference(target.senderId) || !isReference(target.msgId)) return null;
    // Duplicates go before the cut, so they take no places: with a limit of 2, a, a, b gives a, b.
    // The order of first appearance stays. An empty list is a valid result, even when the filter
    // has removed everything.
    const emoji = [...new Set(raw.emoji.filter(isEmoji))].slice(0, REACTION_ENVELOPE_MAX);
    // Built anew, to leave out the excerpt and quote that `parseReplyRef` may have added.
    return { target: { senderId: target.senderId, msgId: target.msgId }, emoji };
  },

  megolm_key({ sessionId, sessionKey, exported, forwarded, senderKey }) {
    if (!isString(sessionId) || !isString(sessionKey)) return null;
    const key = { sessionId, sessionKey, exported: exported === true || undefined };
    // A `senderKey` counts just for a forwarded key, and is required there. Without `forwarded:
    // true` it is dropped.
    if (forwarded !== true) return key;
    return isFilledString(senderKey) ? { ...key, forwarded, senderKey } : null;
  },

  megolm_key_request({ requestId, senderKey, sessionId, fromIndex }) {
    if (!isString(requestId) || !isString(senderKey) || !isString(sessionId)) return null;
    return isIndex(fromIndex) ? { requestId, senderKey, sessionId, fromIndex } : null;
  },

  resend_request(raw) {
    const { requestId } = raw;
    // Entries that are not finite numbers are dropped one by one. The request is refused when none
    // remain.
    const sentAt = isList(raw.sentAt) ? raw.sentAt.filter(isFiniteNumber) : [];
    return isString(requestId) && sentAt.length > 0 ? { requestId, sentAt } : null;
  },

  resent(raw) {
    // A bad item becomes an empty list, which `flatMap` removes, so one good item among bad ones
    // is still delivered. The inner envelopes stay text and are not parsed here.
    const items = isList(raw.items) ? raw.items.flatMap((item) => parseResentItem(item) ?? []) : [];
    return items.length > 0 ? { items } : null;
  },

  live_location_key({ sessionId, key }) {
    return isString(sessionId) && matches(key, LIVE_KEY) ? { sessionId, key } : null;
  },

  live_location_key_request({ sessionId }) {
    return isString(sessionId) ? { sessionId } : null;
  },
};

/** The entities of a newer format may mean something else; its plain body is still worth showing. */
function richText({ body, entities, fmt = RICH_TEXT_FORMAT }: JsonRecord): RichTextValue | undefined {
  if (!isString(body)) return undefined;
  // A missing `fmt` has become 1 through the default and has its entities checked. Any other
  // value, such as 2 or null, keeps the body alone.
  return fmt === RICH_TEXT_FORMAT ? validRichText(body, entities) : { body };
}

function reply(raw: JsonRecord) {
  return { replyTo: parseReplyRef(raw.replyTo) };
}

function forward(raw: JsonRecord) {
  return { forwardedFrom: parseForwardRef(raw.forwardedFrom) };
}

function series(raw: JsonRecord) {
  return { groupId: optional(raw.groupId, isFilledString) };
}

function isEmoji(value: unknown): value is string {
  return isString(value) && value.length <= MAX_EMOJI_LENGTH && EMOJI.test(value);
}

function parseResentItem(value: unknown): ResentItem | undefined {
  if (!isRecord(value)) return undefined;
  const { sentAt, envelope } = value;
  return isNumber(sentAt) && isString(envelope) ? { sentAt, envelope } : undefined;
}
