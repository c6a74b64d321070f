import { isRecord, type JsonRecord, parseJson } from "../../foundation/json";
import { toBase64 } from "../../platform/base64";
import { sha256Bytes } from "../../platform/sha256";
import { FRANKING_LABEL } from "../../wire/constants";
import type { MessageEnvelope } from "../envelope/envelope";
import { isFilledString, isFiniteNumber, isList, isString, optional } from "../envelope/members";

const CANON_LAYOUT = 1;
const LENGTH_PREFIX_BYTES = 4;

const encoder = new TextEncoder();

type Primitive = string | number | boolean | null;

/** What a commitment binds. */
export interface CanonicalContent {
  conversationId: string;
  msgId: string;
  body: string;
  attachment: string;
}

/**
 * Takes the plaintext's own JSON, not the parsed envelope: what the parser trims, cuts or clamps is
 * committed as it was sent, so builds with different limits still agree.
 */
export function canonicalContent(envelope: JsonRecord): CanonicalContent {
  return {
    conversationId: optional(envelope.conversationId, isString) ?? "",
    msgId: optional(envelope.clientMsgId, isFilledString) ?? optional(envelope.targetMsgId, isString) ?? "",
    body: optional(envelope.body, isString) ?? "",
    attachment: attachmentCanon(envelope),
  };
}

/** Every field stands behind its big-endian length, so no bytes can move from one field to the next. */
export function frankingInput(
  conversationId: string,
  msgId: string,
  bodyDigest: string,
  attachment: string,
): Uint8Array {
  const fields = [FRANKING_LABEL, conversationId, msgId, bodyDigest, attachment].map(utf8);
  const input = new Uint8Array(fields.reduce((size, field) => size + LENGTH_PREFIX_BYTES + field.length, 0));
  const view = new DataView(input.buffer);
  let at = 0;
  for (const field of fields) {
    view.setUint32(at, field.length);
    input.set(field, at + LENGTH_PREFIX_BYTES);
    at += LENGTH_PREFIX_BYTES + field.length;
  }
  return input;
}

export function frankingBodyDigest(body: string): string {
  return toBase64(sha256Bytes(utf8(body)));
}

/** Replaces every surrogate that is not half of a pair, as it has no UTF-8 form. */
export function wellFormed(text: string): string {
  return text.replace(/\p{Surrogate}/gu, "\ufffd");
}

function utf8(text: string): Uint8Array {
  return encoder.encode(wellFormed(text));
}

type CanonBuilder = (envelope: JsonRecord) => (Primitive | Primitive[])[];

const attachmentCanonBuilders = new Map<unknown, CanonBuilder>(
  Object.entries({
    media: ({ media }) => [
      ...primitives(media, ["mediaKind", "blobId", "key", "iv", "sha256", "mime", "size"]),
      ...primitives(optional(media, isRecord)?.thumb, ["blobId", "iv", "sha256", "size"]),
    ],
    sticker: ({ sticker }) => primitives(sticker, ["pack", "id"]),
    contact: ({ displayName, phones, userId, userName }) => [
      primitive(displayName),
      isList(phones) ? phones.map(primitive) : [],
      primitive(userId),
      primitive(userName),
    ],
    location: ({ location }) => primitives(location, ["lat", "lon", "accuracy", "address"]),
    // The session key is left out, because a report shows these fields to the server.
    live_location: ({ sessionId }) => [primitive(sessionId)],
    group_call: ({ callId }) => [primitive(callId)],
  } satisfies Record<Exclude<MessageEnvelope["kind"], "text">, CanonBuilder>),
);

/** Empty for the kinds that carry nothing but text. */
export function attachmentCanon(envelope: JsonRecord): string {
  const build = attachmentCanonBuilders.get(envelope.kind);
  return build ? JSON.stringify([envelope.kind, CANON_LAYOUT, ...build(envelope)]) : "";
}

export function attachmentKindOf(canon?: string): string | null {
  const list = parseJson(canon);
  return isList(list) && isString(list[0]) ? list[0] : null;
}

function primitive(value: unknown): Primitive {
  return isString(value) || isFiniteNumber(value) || typeof value === "boolean" ? value : null;
}

function primitives(record: unknown, names: readonly string[]): Primitive[] {
  return names.map((name) => primitive(optional(record, isRecord)?.[name]));
}
