import type { MessageCursor } from "../../model/message";
import type { SqlFragment } from "../sql";

// Within one conversation the index msg_conv_time serves both orders and the cursor.

export const OLDEST_FIRST = "ORDER BY sent_at, id";
export const NEWEST_FIRST = "ORDER BY sent_at DESC, id DESC";

export const AT_ADDRESS = "conversation_id = ? AND sender_id = ? AND msg_id = ?";

/** Continues a WHERE clause: only messages strictly before the cursor, when there is one. */
export function cursorWhere(before: MessageCursor | null | undefined): SqlFragment {
  return before
    ? { text: "AND (sent_at, id) < (?, ?)", params: [before.sentAt, before.dbId] }
    : { text: "", params: [] };
}

/** Senders choose message ids, so a lookup by id alone must be limited to the user's own messages. */
export const OWN_WITH_MSG_ID = "msg_id = ? AND status != 'received'";
