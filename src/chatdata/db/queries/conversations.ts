import type { ConversationType } from "../../../wire/chat";
import {
  CHANGEABLE_STORE_KEYS,
  PROTOCOL_KEYS,
  type ProtocolPatch,
  type StorePatch,
} from "../../model/conversation";
import { optionalText, text } from "../rows/columns";
import { conversationColumns, rowToMeta } from "../rows/conversationRow";
import { assignments, placeholders, type Sql, type SqlValue } from "../sql";
import { heldChangeQueries } from "./heldChanges";
import { LAST_SENT_AT, repeatQueries } from "./repeats";

/** A message that is still on its way will get a later time, whatever its row says now. */
const LATER = `(${LAST_SENT_AT} > ? OR status = 'sending')`;

export function conversationQueries(sql: Sql) {
  async function update(id: string, columns: Record<string, SqlValue>) {
    const { text, params } = assignments(columns);
    if (text) await sql.run(`UPDATE conversations SET ${text} WHERE id = ?`, [...params, id]);
  }

  return {
    getConversations: () => sql.all(rowToMeta, "SELECT * FROM conversations"),

    getConversation: (id: string) => sql.first(rowToMeta, "SELECT * FROM conversations WHERE id = ?", [id]),

    findConversationByLastMessage: (msgId: string) =>
      sql.first(rowToMeta, "SELECT * FROM conversations WHERE last_message_msg_id = ? LIMIT 1", [msgId]),

    /** If the conversation exists, only its store columns are updated; its type and its time are kept. */
    ensureConversation(
      meta: StorePatch & { id: string; type: ConversationType },
      { lastMessageAt }: { lastMessageAt: number },
    ) {
      const changeable = conversationColumns(meta, CHANGEABLE_STORE_KEYS);
      const row = { id: meta.id, type: meta.type, last_message_at: lastMessageAt, ...changeable };
      const values = Object.values(row);
      const changes = assignments(changeable);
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

    bumpLastMessageAt: (id: string, at: number) =>
      sql.run("UPDATE conversations SET last_message_at = ? WHERE id = ? AND last_message_at < ?", [
        at,
        id,
        at,
      ]),

    /** Deletes the messages, but keeps the conversation in the list and its uploads in the queue. */
    clearConversationHistory: (id: string) =>
      sql.atomically(async (tx) => {
        await tx.run("DELETE FROM reactions WHERE conversation_id = ?", [id]);
        await tx.run("DELETE FROM messages WHERE conversation_id = ?", [id]);
        await heldChangeQueries(tx).dropHeldChangesOf(id);
        await repeatQueries(tx).dropRepeatsOf(id);
        await tx.run("UPDATE conversations SET last_message_preview = '', unread_count = 0 WHERE id = ?", [
          id,
        ]);
      }),

    async hasMessagesAfter(id: string, time: number) {
      const statement = `SELECT 1 FROM messages WHERE conversation_id = ? AND kind != 'system' AND ${LATER} LIMIT 1`;
      return (await sql.number(statement, [id, time])) !== null;
    },

    /** Deletes the earlier rows, and returns the files that they had. */
    keepMessagesAfter: (id: string, time: number) =>
      sql.atomically(async (tx) => {
        await tx.run("DELETE FROM reactions WHERE conversation_id = ? AND reacted_at <= ?", [id, time]);
        return tx.all(
          (row) => ({
            mediaPath: optionalText(row.media_path),
            mediaThumbPath: optionalText(row.media_thumb_path),
          }),
          `DELETE FROM messages WHERE conversation_id = ? AND NOT ${LATER} RETURNING media_path, media_thumb_path`,
          [id, time],
        );
      }),

    messageIdsUpTo: (id: string, time: number) =>
      sql.all(
        (row) => text(row.msg_id),
        "SELECT msg_id FROM messages WHERE conversation_id = ? AND sent_at <= ?",
        [id, time],
      ),

    /** The protocol's bookkeeping rows are not deleted, since they expire by themselves. */
    deleteConversationCascade: (id: string) =>
      sql.atomically(async (tx) => {
        await tx.run("DELETE FROM reactions WHERE conversation_id = ?", [id]);
        await tx.run("DELETE FROM outgoing_media WHERE conversation_id = ?", [id]);
        await tx.run("DELETE FROM messages WHERE conversation_id = ?", [id]);
        await heldChangeQueries(tx).dropHeldChangesOf(id);
        await repeatQueries(tx).dropRepeatsOf(id);
        await tx.run("DELETE FROM conversations WHERE id = ?", [id]);
      }),
  };
}
