import type { MessageCursor } from "../../model/message";
import type { SqlFragment } from "../sql";
import { KEPT_SINCE, kept, keptIn } from "./deletedRows";

// Within one conversation the index msg_conv_time serves both orders and the cursor.

export const OLDEST_FIRST = "ORDER BY sent_at, id";
export const NEWEST_FIRST = "ORDER BY sent_at DESC, id DESC";

/** This leaves out the messages of a deleted history, which stay in the table until they are erased. */
export const KEPT = kept("messages");

/** The conversation's id must be the statement's first parameter. */
export const IN_CONVERSATION = keptIn("messages");

/** The same, for queries that begin with the newest message. */
export const NEWEST_IN_CONVERSATION = `${IN_CONVERSATION} AND sent_at >= ${KEPT_SINCE}`;

export const AT_ADDRESS = `conversation_id = ? AND sender_id = ? AND msg_id = ? AND ${KEPT}`;

/** Continues a WHERE clause: only messages strictly before the cursor, when there is one. */
export function cursorWhere(before: MessageCursor | null | undefined): SqlFragment {
  return before
    ? { text: "AND (sent_at, id) < (?, ?)", params: [before.sentAt, before.dbId] }
    : { text: "", params: [] };
}

/** Senders choose message ids, so a lookup by id alone must be limited to the user's own messages. */
export const OWN_WITH_MSG_ID = `msg_id = ? AND status != 'received' AND ${KEPT}`;
