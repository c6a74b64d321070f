/*
 * Reads and writes rows of the conversations table. A patch goes through conversationColumns,
 * which gets the list of keys that this kind of patch may change, and then through assignments,
 * which makes the SET text and its parameters. Store and protocol patches have separate key lists,
 * and each has its own method.
 */
import type { ConversationType } from "../../../wire/chat";
import {
  CHANGEABLE_STORE_KEYS,
  PROTOCOL_KEYS,
  type ProtocolPatch,
  type StorePatch,
} from "../../model/conversation";
import { conversationColumns, rowToMeta } from "../rows/conversationRow";
import { assignments, placeholders, type Sql, type SqlValue } from "../sql";

export function conversationQueries(sql: Sql) {
  async function update(id: string, columns: Record<string, SqlValue>) {
    const { text, params } = assignments(columns);
    // A patch without columns gives an empty text, and a SET with nothing after it would be a
    // syntax error.
    if (text) await sql.post(`UPDATE conversations SET ${text} WHERE id = ?`, [...params, id]);
  }

  return {
    getConversations: () => sql.all(rowToMeta, "SELECT * FROM conversations"),

    getConversation: (id: string) => sql.first(rowToMeta, "SELECT * FROM conversations WHERE id = ?", [id]),

    /** If the conversation exists, only its store columns are updated; its type and its time are kept. */
    ensureConversation(
      meta: StorePatch & { id: string; type: ConversationType },
      { lastMessageAt }: { lastMessageAt: number },
    ) {
      const changeable = conversationColumns(meta, CHANGEABLE_STORE_KEYS);
      const row = { id: meta.id, type: meta.type, last_message_at: lastMessageAt, ...changeable };
      const values = Object.values(row);
      const changes = assignments(changeable);
      // The placeholders take the values of the row first, then those of the conflict branch, so
      // the changeable columns are bound twice.
      return sql.run(
        `INSERT INTO conversations (${Object.keys(row).join(", ")}) VALUES (${placeholders(values)})
         ON CONFLICT (id) DO ${changes.text ? `UPDATE SET ${changes.text}` : "NOTHING"}`,
        [...values, ...changes.params],
      );
    },

    updateConversationInfo: (id: string, patch: StorePatch) =>
      update(id, conversationColumns(patch, CHANGEABLE_STORE_KEYS)),

    applyProtocolColumns: (id: string, patch: ProtocolPatch) =>
      update(id, conversationColumns(patch, PROTOCOL_KEYS)),

    setUnread: (id: string, count: number) => update(id, { unread_count: count }),

    // The time moves forward only: with 5 stored, 3 changes nothing.
    bumpLastMessageAt: (id: string, at: number) =>
      sql.run("UPDATE conversations SET last_message_at = ? WHERE id = ? AND last_message_at < ?", [
        at,
        id,
        at,
      ]),
  };
}
