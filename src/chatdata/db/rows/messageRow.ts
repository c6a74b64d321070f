/*
 * Translates between rows of the messages table and the message objects of the model. On reading,
 * the message kind is settled first, because it decides how the shared attachment column is
 * understood; the remaining columns are read the same way for every kind. Structured values are
 * parsed again and dropped when their shape is wrong, so the message itself still loads. On
 * writing, a fixed column list and a parameter list of the same order describe one insert.
 */
import { isList, isNumber, isString, optional, withoutAbsent } from "../../../content/envelope/members";
import { parseLocation } from "../../../content/envelope/parsePayloads";
import type {
  ContactCard,
  ForwardRef,
  MediaDescriptor,
  MediaKind,
  ReplyRef,
  StickerRef,
} from "../../../content/envelope/payloads";
import type { EditFranking, FrankingRecord } from "../../../content/franking/record";
import type { TextEntity } from "../../../content/rich/value";
import { isRecord } from "../../../foundation/json";
import {
  ATTACHMENT_OF,
  type ChatMessage,
  MESSAGE_KINDS,
  type MediaState,
  type MessageAttachments,
  type MessageKind,
  type MessageStatus,
  parseHiddenNotice,
  type StoredMessage,
} from "../../model/message";
import type { SqlParams, SqlRow } from "../sql";
import {
  type Column,
  flag,
  json,
  jsonColumn,
  number,
  optionalNumber,
  optionalText,
  storedRecord,
  text,
} from "./columns";

export function rowToMessage(row: SqlRow): StoredMessage {
  const kind = rowToKind(row);
  // The fields of the kind are spread last on purpose: a `mediaState` of "missing" found there
  // must replace the undefined one read from the column above. Moving the spread to the top would
  // lose it.
  return withoutAbsent({
    dbId: number(row.id),
    msgId: text(row.msg_id),
    serverId: optionalText(row.server_id),
    conversationId: text(row.conversation_id),
    senderId: text(row.sender_id),
    kind,
    body: text(row.body),
    entities: parseEntities(row.entities),
    sentAt: number(row.sent_at),
    editedAt: optionalNumber(row.edited_at),
    deleted: row.deleted === 1,
    deletedNotice: parseHiddenNotice(row.deleted_notice),
    status: text(row.status) as MessageStatus,
    mediaPath: optionalText(row.media_path),
    mediaThumbPath: optionalText(row.media_thumb_path),
    mediaState: optionalText(row.media_state) as MediaState | undefined,
    replyTo: storedRecord<ReplyRef>(row.reply_meta),
    forwardedFrom: storedRecord<ForwardRef>(row.forward_meta),
    groupId: optionalText(row.group_id),
    suspicious: flag(row.suspicious),
    reportedAt: optionalNumber(row.reported_at),
    franking: parseFranking(row.franking),
    ...fieldsOfKind(kind, row),
  });
}

export function rowToMsgId(row: SqlRow): string {
  return text(row.msg_id);
}

function rowToKind(row: SqlRow): MessageKind {
  // A kind that this build does not know, such as "poll", is shown as text with its stored body,
  // and its `media_meta` is then not read.
  return MESSAGE_KINDS.find((kind) => kind === row.kind) ?? "text";
}

/**
 * There is no default case, so under strict type checking a new `MessageKind` does not compile
 * until it is given a case here.
 */
function fieldsOfKind(
  kind: MessageKind,
  row: SqlRow,
): MessageAttachments & Pick<ChatMessage, "mediaState" | "pendingMediaKind"> {
  switch (kind) {
    case "media": {
      const media = storedRecord<MediaDescriptor>(row.media_meta);
      // Without a readable descriptor only the expected kind of media is kept, so a row whose
      // `media_meta` is `{` and whose pending kind is "photo" still comes back as a pending photo.
      if (!media) return { pendingMediaKind: optionalText(row.pending_media_kind) as MediaKind | undefined };
      // Both columns must be NULL for the media to count as missing. With a state of "local" or a
      // path of "/a", the descriptor is returned alone and the state read by `rowToMessage`
      // stands.
      return row.media_state === null && row.media_path === null
        ? { media, mediaState: "missing" }
        : { media };
    }
    case "contact":
      return { contact: storedRecord<ContactCard>(row.media_meta) };
    case "sticker":
      return { sticker: parseStickerRef(row.media_meta) };
    case "location":
      return { location: parseLocation(json(row.media_meta)) };
    case "live_location": {
      const sessionId = memberOf(row.media_meta, "sessionId");
      // An unreadable session id leaves out `live` altogether, so wherever `live` is present its
      // `sessionId` is a string. The group call below keeps the same rule for `callId`.
      return sessionId === undefined ? {} : { live: { sessionId } };
    }
    case "group_call": {
      const callId = memberOf(row.media_meta, "callId");
      return callId === undefined ? {} : { groupCall: { callId } };
    }
    case "text":
    case "system":
      return {};
  }
}

function memberOf(column: Column, name: string): string | undefined {
  const value = json(column);
  return isRecord(value) ? optional(value[name], isString) : undefined;
}

/**
 * Both members must be strings, or there is no sticker at all. The result is built anew, so
 * further members of the stored JSON do not reach the model.
 */
function parseStickerRef(column: Column): StickerRef | undefined {
  const value = json(column);
  return isRecord(value) && isString(value.pack) && isString(value.id)
    ? { pack: value.pack, id: value.id }
    : undefined;
}

/**
 * Bad entries are dropped one by one and the good ones kept. If none is left the result is
 * undefined, not an empty list, which matches `encodeEntities`, where an empty list is stored as
 * NULL.
 */
export function parseEntities(column: Column): TextEntity[] | undefined {
  const entities = optional(json(column), isList)?.filter(isEntity);
  return entities?.length ? entities : undefined;
}

/**
 * `Number.isInteger` refuses fractions as well as numbers stored as strings, so an offset of 0.5
 * or "0" rejects the entity. Members other than these three are not checked.
 */
function isEntity(value: unknown): value is TextEntity {
  return (
    isRecord(value) &&
    isString(value.type) &&
    Number.isInteger(value.offset) &&
    Number.isInteger(value.length)
  );
}

export function parseFranking(column: Column): FrankingRecord | undefined {
  const value = json(column);
  if (!isRecord(value)) return undefined;
  const { key, commitment, tag } = value;
  // These three strings are required, and without one of them the whole record is dropped:
  // `{"key":"k"}` gives undefined. A wrong type in one of the optional members below costs only
  // that member.
  if (!isString(key) || !isString(commitment) || !isString(tag)) return undefined;
  return withoutAbsent({
    v: optional(value.v, isNumber),
    key,
    commitment,
    tag,
    bodyDigest: optional(value.bodyDigest, isString),
    attachment: optional(value.attachment, isString),
    edit: parseEditFranking(value.edit),
  });
}

/**
 * Here `bodyDigest` is required too, unlike in the outer record. An incomplete edit is dropped
 * while the record around it stays.
 */
function parseEditFranking(value: unknown): EditFranking | undefined {
  if (!isRecord(value)) return undefined;
  const { key, commitment, tag, bodyDigest } = value;
  return isString(key) && isString(commitment) && isString(tag) && isString(bodyDigest)
    ? { key, commitment, tag, bodyDigest }
    : undefined;
}

export function encodeEntities(entities: readonly TextEntity[] | undefined): string | null {
  return entities?.length ? jsonColumn(entities) : null;
}

/** One column, `media_meta`, holds the attachment of every kind. */
export function encodeMediaMeta(message: MessageAttachments & { kind: MessageKind }): string | null {
  // A kind without an entry stores NULL, even if the message object carries an attachment of
  // another kind.
  const attachment = ATTACHMENT_OF[message.kind];
  return attachment ? jsonColumn(message[attachment]) : null;
}

/**
 * An insert with this list leaves `id`, `edited_at`, `deleted`, `deleted_notice`, `suspicious` and
 * `reported_at` to the database: SQLite assigns the id, the two flags start at 0 and the others at
 * NULL.
 */
export const INSERT_MESSAGE_COLUMNS = `msg_id, server_id, conversation_id, sender_id, kind, body, sent_at, status,
  media_meta, media_state, media_path, media_thumb_path, reply_meta, pending_media_kind, forward_meta,
  group_id, entities, franking, unparsed_payload`;

/** In the order of `INSERT_MESSAGE_COLUMNS`. */
export function insertMessageParams(message: ChatMessage): SqlParams {
  // Values are matched to the 19 columns by position alone. Many neighbours are strings, so a
  // swapped pair would compile and be stored in the wrong columns; change both lists together.
  return [
    message.msgId,
    message.serverId,
    message.conversationId,
    message.senderId,
    message.kind,
    message.body,
    message.sentAt,
    message.status,
    encodeMediaMeta(message),
    message.mediaState,
    message.mediaPath,
    message.mediaThumbPath,
    jsonColumn(message.replyTo),
    message.pendingMediaKind,
    jsonColumn(message.forwardedFrom),
    message.groupId,
    encodeEntities(message.entities),
    jsonColumn(message.franking),
    message.unparsedPayload,
  ];
}
