/*
 * Keeps the rows of outgoing_media, which are addressed by msg_id and listed by enqueue time, then
 * position. The last query looks from the other side, for media messages in status 'sending' that
 * have no row here. Deleting a row while its message still has that status therefore makes the
 * message turn up there.
 */
import type { OutgoingMediaRow } from "../../model/outgoingMedia";
import { rowToMsgId } from "../rows/messageRow";
import { outgoingColumns, rowToOutgoing } from "../rows/outgoingMediaRow";
import { assignments, placeholders, type Sql } from "../sql";
import { KEPT } from "./clauses";

export function outgoingMediaQueries(sql: Sql) {
  return {
    listOutgoingMedia: () =>
      sql.all(rowToOutgoing, "SELECT * FROM outgoing_media ORDER BY enqueued_at, position"),

    async insertOutgoingMedia(rows: readonly OutgoingMediaRow[]) {
      if (rows.length === 0) return;
      await sql.atomically(async (tx) => {
        for (const columns of rows.map(outgoingColumns)) {
          // The names come from each row's own columns, hence a statement per row. REPLACE removes
          // a conflicting row whole, so a column not named here falls back to its default.
          const names = Object.keys(columns);
          await tx.run(
            `INSERT OR REPLACE INTO outgoing_media (${names.join(", ")}) VALUES (${placeholders(names)})`,
            Object.values(columns),
          );
        }
      });
    },

    async updateOutgoingMedia(msgId: string, fields: Partial<OutgoingMediaRow>) {
      // Overriding msgId after the spread keeps a caller's fields from changing the row's key.
      const { text, params } = assignments(outgoingColumns({ ...fields, msgId: undefined }));
      if (text) await sql.run(`UPDATE outgoing_media SET ${text} WHERE msg_id = ?`, [...params, msgId]);
    },

    deleteOutgoingMedia: (msgIds: readonly string[]) =>
      sql.run(`DELETE FROM outgoing_media WHERE msg_id IN (${placeholders(msgIds)})`, msgIds),

    /** Media messages that nothing will ever send: the app died before it had queued them. */
    sendingMediaWithoutRow: () =>
      sql.all(
        rowToMsgId,
        `SELECT msg_id FROM messages
         WHERE kind = 'media' AND status = 'sending' AND deleted = 0 AND ${KEPT}
           AND msg_id NOT IN (SELECT msg_id FROM outgoing_media)`,
      ),
  };
}
