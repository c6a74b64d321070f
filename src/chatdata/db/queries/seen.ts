import { now } from "../../../platform/clock";
import type { MegolmIndexRecord } from "../../model/bookkeeping";
import { text } from "../rows/columns";
import type { Sql } from "../sql";
import { KEPT } from "./clauses";

const MEGOLM_INDEX_RETENTION_MS = 90 * 24 * 60 * 60 * 1000;

/** What this device has already taken in: envelopes by server id, group messages by megolm index. */
export function seenQueries(sql: Sql) {
  async function markAllIngested(serverIds: readonly string[], at = now()) {
    if (serverIds.length === 0) return;
    await sql.run("INSERT OR IGNORE INTO ingested (server_id, at) SELECT value, ? FROM json_each(?)", [
      at,
      JSON.stringify(serverIds),
    ]);
  }

  async function recordMegolmIndexes(records: readonly MegolmIndexRecord[]) {
    await sql.run(
      `INSERT OR IGNORE INTO megolm_indexes (conversation_id, sender_key, session_id, msg_index, sent_at)
       SELECT value ->> 'conversationId', value ->> 'senderKey', value ->> 'sessionId', value ->> 'index',
              value ->> 'sentAt'
       FROM json_each(?)`,
      [JSON.stringify(records)],
    );
  }

  return {
    markAllIngested,
    recordMegolmIndexes,

    markIngested: (serverId: string, at?: number) => markAllIngested([serverId], at),

    async hasIngested(serverId: string) {
      return (await sql.number("SELECT 1 FROM ingested WHERE server_id = ?", [serverId])) !== null;
    },

    /** Returns those of the ids that are neither stored as a message nor marked as ingested. */
    unseenServerIds: (serverIds: readonly string[]) =>
      sql.all(
        (row) => text(row.value),
        `SELECT value FROM json_each(?) AS sought
         WHERE NOT EXISTS (SELECT 1 FROM messages WHERE server_id = sought.value AND ${KEPT})
           AND NOT EXISTS (SELECT 1 FROM ingested WHERE server_id = value)`,
        [JSON.stringify(serverIds)],
      ),

    pruneIngested: (before: number) => sql.run("DELETE FROM ingested WHERE at < ?", [before]),

    /** When the first message with that index was sent. */
    megolmIndexSentAt: ({ conversationId, senderKey, sessionId, index }: MegolmIndexRecord) =>
      sql.number(
        `SELECT sent_at FROM megolm_indexes
         WHERE conversation_id = ? AND sender_key = ? AND session_id = ? AND msg_index = ?`,
        [conversationId, senderKey, sessionId, index],
      ),

    recordMegolmIndex: (record: MegolmIndexRecord) => recordMegolmIndexes([record]),

    /**
     * Pruning is a step of its own and not part of every write; until it runs, the reads skip expired
     * records.
     */
    pruneMegolmIndexes: () =>
      sql.run("DELETE FROM megolm_indexes WHERE sent_at < ?", [now() - MEGOLM_INDEX_RETENTION_MS]),

    /** Returns the message index from which a session's key may be shared with a member who joined at `since`. */
    firstMegolmIndexSince: (conversationId: string, senderKey: string, sessionId: string, since: number) =>
      sql.number(
        `SELECT min(msg_index) FROM megolm_indexes
         WHERE conversation_id = ? AND sender_key = ? AND session_id = ? AND sent_at >= ?`,
        [conversationId, senderKey, sessionId, Math.max(since, now() - MEGOLM_INDEX_RETENTION_MS)],
      ),
  };
}
