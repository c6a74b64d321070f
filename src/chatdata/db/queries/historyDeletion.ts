import { number, optionalText, text } from "../rows/columns";
import type { Sql, SqlRow } from "../sql";
import { IN_CONVERSATION } from "./clauses";
import { markDeleted } from "./deletedRows";
import { heldChangeQueries } from "./heldChanges";
import { keyValueQueries } from "./keyValue";
import { REPEATED_LATER, repeatQueries } from "./repeats";

const DELETED_AT = "chat.deletedAt.";

/**
 * These are the ids of the rows that outlast a cut of the conversation ?1 at the time ?2. A message that is
 * still on its way will get a later time, whatever its row says now. Each part of the union uses its own index.
 */
const LATER = `SELECT id FROM messages WHERE conversation_id = ?1 AND sent_at > ?2
  UNION SELECT id FROM messages WHERE status = 'sending' AND +conversation_id = ?1
  UNION ${REPEATED_LATER}`;

const KEPT_LATER = `messages NOT INDEXED WHERE id IN (${LATER}) AND ${IN_CONVERSATION}`;

const rowToDeletion = (row: SqlRow) => ({
  id: text(row.key).slice(DELETED_AT.length),
  deletedAt: number(row.deletedAt),
});

/** None of these reads or writes every row of the conversation: they mark the rows, and call `onMarked`. */
export function historyDeletionQueries(sql: Sql, onMarked?: () => void) {
  async function deleteHistory(tx: Sql, id: string) {
    await Promise.all([
      markDeleted(tx, "messages", id),
      markDeleted(tx, "reactions", id),
      heldChangeQueries(tx).dropHeldChangesOf(id),
      repeatQueries(tx).dropRepeatsOf(id),
    ]);
    onMarked?.();
  }

  return {
    /** Deletes the messages, but keeps the conversation in the list and its uploads in the queue. */
    clearConversationHistory: (id: string) =>
      sql.atomically(async (tx) => {
        await deleteHistory(tx, id);
        await tx.run(
          `UPDATE conversations SET last_message_preview = '', last_message_msg_id = NULL,
             last_message_status = NULL, unread_count = 0
           WHERE id = ?`,
          [id],
        );
      }),

    /** The protocol's bookkeeping rows are not deleted, since they expire by themselves. */
    deleteConversationCascade: (id: string) =>
      sql.atomically(async (tx) => {
        await deleteHistory(tx, id);
        await tx.run("DELETE FROM outgoing_media WHERE conversation_id = ?", [id]);
        await tx.run("DELETE FROM conversations WHERE id = ?", [id]);
      }),

    /** The server's time of the latest deletion that this device has heard of. */
    deletedAt: (id: string) =>
      sql.number("SELECT CAST(value AS INTEGER) FROM kv WHERE key = ?", [DELETED_AT + id]),

    deletionsOf: (ids: readonly string[]) =>
      sql.all(
        rowToDeletion,
        `SELECT key, CAST(value AS INTEGER) AS deletedAt FROM kv
         WHERE key IN (SELECT '${DELETED_AT}' || value FROM json_each(?))`,
        [JSON.stringify(ids)],
      ),

    deletionsSince: (time: number) =>
      sql.all(
        rowToDeletion,
        `SELECT key, CAST(value AS INTEGER) AS deletedAt FROM kv WHERE key LIKE '${DELETED_AT}%' AND deletedAt > ?`,
        [time],
      ),

    noteDeletedAt: (id: string, time: number) => keyValueQueries(sql).setKv(DELETED_AT + id, String(time)),

    async hasMessagesAfter(id: string, time: number) {
      return (
        (await sql.number(`SELECT 1 FROM ${KEPT_LATER} AND kind != 'system' LIMIT 1`, [id, time])) !== null
      );
    },

    /** Deletes the earlier rows, and returns the files that they had. */
    keepMessagesAfter: (id: string, time: number) =>
      sql.atomically(async (tx) => {
        const earlier = `${IN_CONVERSATION} AND +id NOT IN (${LATER})`;
        const files = await tx.all(
          (row) => ({
            mediaPath: optionalText(row.media_path),
            mediaThumbPath: optionalText(row.media_thumb_path),
          }),
          `SELECT media_path, media_thumb_path FROM messages
           WHERE ${earlier} AND (media_path IS NOT NULL OR media_thumb_path IS NOT NULL)`,
          [id, time],
        );
        const markBelowKept = await tx.first(
          (row) => number(row.id) - 1,
          `SELECT id FROM ${KEPT_LATER} ORDER BY id LIMIT 1`,
          [id, time],
        );
        await markDeleted(tx, "messages", id, markBelowKept ?? undefined);
        // What is left are the few earlier messages that were stored after a later one.
        await tx.run(`DELETE FROM messages WHERE ${earlier}`, [id, time]);
        await tx.run("DELETE FROM reactions WHERE conversation_id = ? AND reacted_at <= ?", [id, time]);
        onMarked?.();
        return files;
      }),

    rowIdsUpTo: (id: string, time: number) =>
      sql.all((row) => number(row.id), `SELECT id FROM messages WHERE ${IN_CONVERSATION} AND sent_at <= ?`, [
        id,
        time,
      ]),
  };
}
