/*
 * Translates between rows of the conversations table and the conversation objects of the model.
 * Reading takes a whole row and replaces damaged or missing values with defaults or leaves them
 * out. Writing goes the other way for a partial patch: the chosen fields are looked up in one name
 * table and turned into SQL values. The two directions have to agree on how each value is encoded,
 * flags above all.
 */
import { isList, optional, withoutAbsent } from "../../../content/envelope/members";
import type { ConversationMeta, Member, ProtocolColumns, StoreColumns } from "../../model/conversation";
import type { MessageStatus } from "../../model/message";
import { type FieldPatch, presentKeys } from "../../model/patch";
import { parseStreak } from "../../model/streak";
import type { SqlRow, SqlValue } from "../sql";
import { type Column, flag, json, jsonColumn, number, optionalNumber, optionalText, text } from "./columns";

type ConversationFields = StoreColumns & ProtocolColumns;

/**
 * The `Record` type makes the compiler demand a column name for every field that can be patched.
 * `id` has no entry, so a patch cannot reach it. The names must equal those in the table's schema,
 * which the compiler does not check.
 */
const COLUMNS: Record<keyof ConversationFields, string> = {
  type: "type",
  peerUserId: "peer_user_id",
  title: "title",
  avatarId: "avatar_id",
  members: "members",
  muteUntil: "mute_until",
  pinnedAt: "pinned_at",
  streak: "streak",
  streakHidden: "streak_hidden",
  readOnly: "read_only",
  closed: "closed",
  peerDeliveredUpTo: "peer_delivered_up_to",
  peerReadUpTo: "peer_read_up_to",
  lastMessageAt: "last_message_at",
  lastMessagePreview: "last_message_preview",
  lastMessageMsgId: "last_message_msg_id",
  lastMessageStatus: "last_message_status",
  unreadCount: "unread_count",
};

export function rowToMeta(row: SqlRow): ConversationMeta {
  // Any type other than "group" is read as "direct", so a stored "channel" becomes a direct
  // conversation. The time of the last message and the unread count fall back to 0.
  return withoutAbsent<ConversationMeta>({
    id: text(row.id),
    type: row.type === "group" ? "group" : "direct",
    peerUserId: optionalText(row.peer_user_id),
    title: optionalText(row.title),
    avatarId: optionalText(row.avatar_id),
    members: parseMembers(row.members),
    muteUntil: optionalNumber(row.mute_until),
    pinnedAt: optionalNumber(row.pinned_at),
    streak: parseStreak(row.streak),
    streakHidden: flag(row.streak_hidden),
    readOnly: flag(row.read_only),
    closed: flag(row.closed),
    peerDeliveredUpTo: optionalNumber(row.peer_delivered_up_to),
    peerReadUpTo: optionalNumber(row.peer_read_up_to),
    lastMessageAt: number(row.last_message_at),
    lastMessagePreview: text(row.last_message_preview),
    lastMessageMsgId: optionalText(row.last_message_msg_id),
    lastMessageStatus: optionalText(row.last_message_status) as MessageStatus | undefined,
    unreadCount: number(row.unread_count),
  });
}

function parseMembers(column: Column): Member[] | undefined {
  // Only the outer list is checked and its elements are cast. A stored `{}` is valid JSON but no
  // list, so it gives undefined.
  return optional(json(column), isList) as Member[] | undefined;
}

/** Returns, by column name, the values of those `keys` that the patch sets or clears. */
export function conversationColumns(
  patch: FieldPatch<ConversationFields>,
  keys: readonly (keyof ConversationFields)[],
): Record<string, SqlValue> {
  return Object.fromEntries(presentKeys(patch, keys).map((key) => [COLUMNS[key], columnValue(patch[key])]));
}

/** A conversation's flag is 1 or NULL, never 0. */
function columnValue(value: string | number | boolean | object | null | undefined): SqlValue {
  // False becomes NULL, which `flag` reads back as undefined, just as it does a flag that was
  // never set.
  if (typeof value === "boolean") return value ? 1 : null;
  // Numbers and strings pass unchanged, so an unread count of 0 is stored as 0 and not as NULL. A
  // cleared field reaches `jsonColumn` and becomes NULL.
  return typeof value === "string" || typeof value === "number" ? value : jsonColumn(value);
}
