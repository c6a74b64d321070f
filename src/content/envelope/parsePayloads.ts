/*
 * Checks the nested records of an envelope, which come as unknown values, and builds typed copies
 * with the known members alone. Each exported parser returns undefined when a member it requires
 * is bad. Bad optional members are left undefined, and overlong names, excerpts and addresses are
 * cut, so that small defects do not cost the whole record. `withoutAbsent` gets the records that
 * have optional members.
 */
import { isRecord } from "../../foundation/json";
import {
  isFilledString,
  isFiniteNumber,
  isList,
  isNumber,
  isString,
  matches,
  optional,
  optionalName,
  withoutAbsent,
} from "./members";
import {
  type ForwardRef,
  MEDIA_KINDS,
  type MediaDescriptor,
  type MediaThumb,
  type MessageLocation,
  type ReplyRef,
  type StickerRef,
} from "./payloads";
import { parseReplyQuote } from "./replyQuote";

const MAX_EXCERPT_LENGTH = 200;
const MAX_SENDER_NAME_LENGTH = 100;
const MAX_ADDRESS_LENGTH = 200;
/**
 * A longer waveform is dropped, not cut.
 */
const MAX_WAVEFORM_LEVELS = 100;

/**
 * The first character must be a letter or a digit, and a slash is not allowed, so neither ".." nor
 * "a/b" matches. The longest name has 64 characters.
 */
const STICKER_NAME = /^[a-z0-9][a-z0-9._-]{0,63}$/i;

/**
 * JavaScript engines parse almost anything as a date ("room 1"), each in its own way, so the shape is checked
 * first.
 */
const ISO_DATE_TIME = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}/;

export function parseReplyRef(value: unknown): ReplyRef | undefined {
  if (!isRecord(value)) return undefined;
  const { msgId, senderId } = value;
  if (!isFilledString(msgId) || !isFilledString(senderId)) return undefined;
  return withoutAbsent({
    msgId,
    senderId,
    excerpt: optional(value.excerpt, isFilledString)?.slice(0, MAX_EXCERPT_LENGTH),
    quote: parseReplyQuote(value.quote),
  });
}

export function parseForwardRef(value: unknown): ForwardRef | undefined {
  // No member is required below: an empty record still gives a result, because its presence alone
  // marks a forward.
  if (!isRecord(value)) return undefined;
  return withoutAbsent({
    senderId: optional(value.senderId, isFilledString),
    senderName: optionalName(value.senderName)?.slice(0, MAX_SENDER_NAME_LENGTH),
    sentAt: optional(value.sentAt, isFiniteNumber),
  });
}

export function parseStickerRef(value: unknown): StickerRef | undefined {
  if (!isRecord(value)) return undefined;
  const { pack, id } = value;
  return matches(pack, STICKER_NAME) && matches(id, STICKER_NAME) ? { pack, id } : undefined;
}

export function parseLocation(value: unknown): MessageLocation | undefined {
  if (!isRecord(value)) return undefined;
  const { lat, lon, accuracy } = value;
  if (!isFiniteNumber(lat) || !isFiniteNumber(lon)) return undefined;
  // The limits themselves are valid: latitude 90 and longitude -180 pass, 90.1 does not.
  if (Math.abs(lat) > 90 || Math.abs(lon) > 180) return undefined;
  // An accuracy of 0 is kept and a negative one dropped. The address is trimmed before the cut, so
  // leading spaces do not use up its 200 places, and a blank one becomes undefined through `||`.
  return withoutAbsent({
    lat,
    lon,
    accuracy: isFiniteNumber(accuracy) && accuracy >= 0 ? accuracy : undefined,
    address: optionalName(value.address)?.trim().slice(0, MAX_ADDRESS_LENGTH) || undefined,
  });
}

export function parseMediaDescriptor(value: unknown): MediaDescriptor | undefined {
  if (!isRecord(value)) return undefined;
  const { blobId, key, iv, sha256, mime, size } = value;
  // Comparing with the list both checks the value and gives it the narrow type. An unknown kind
  // refuses the descriptor.
  const mediaKind = MEDIA_KINDS.find((kind) => kind === value.mediaKind);
  if (!mediaKind || !isString(mime) || !isNumber(size) || size <= 0) return undefined;
  if (!isFilledString(blobId) || !isFilledString(key)) return undefined;
  if (!isFilledString(iv) || !isFilledString(sha256)) return undefined;
  return withoutAbsent({
    mediaKind,
    blobId,
    key,
    iv,
    sha256,
    mime,
    size,
    fileName: optionalName(value.fileName),
    width: optional(value.width, isExtent),
    height: optional(value.height, isExtent),
    durationMs: optional(value.durationMs, isExtent),
    waveform: parseWaveform(value.waveform),
    blurhash: optional(value.blurhash, isString),
    thumb: parseThumb(value.thumb),
    expiresAt: optional(value.expiresAt, isDateTime),
  });
}

/**
 * Zero counts as unknown: a width, height or duration of 0 is left out.
 */
function isExtent(value: unknown): value is number {
  return isFiniteNumber(value) && value > 0;
}

function parseWaveform(value: unknown): number[] | undefined {
  if (!isList(value) || value.length === 0 || value.length > MAX_WAVEFORM_LEVELS) return undefined;
  // One level that is not a finite number drops the whole waveform, while levels out of range are
  // clamped: -0.2, 0.5, 3 becomes 0, 0.5, 1.
  return value.every(isFiniteNumber) ? value.map((level) => Math.min(Math.max(level, 0), 1)) : undefined;
}

function parseThumb(value: unknown): MediaThumb | undefined {
  if (!isRecord(value)) return undefined;
  const { blobId, iv, sha256, size } = value;
  // A bad poster costs just the poster, as the descriptor goes on without it.
  if (!isString(blobId) || !isString(iv) || !isString(sha256) || !isNumber(size)) return undefined;
  return { blobId, iv, sha256, size };
}

function isDateTime(value: unknown): value is string {
  // Both checks are needed: "room 1" fails the shape, and "2024-13-01T00:00" has the shape but no
  // such month.
  return matches(value, ISO_DATE_TIME) && !Number.isNaN(Date.parse(value));
}
