import { now } from "../../../platform/clock";
import type { MegolmIndexRecord } from "../../model/bookkeeping";
import type { Sql } from "../sql";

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

  return {
    markAllIngested,

    markIngested: (serverId: string, at?: number) => markAllIngested([serverId], at),

    async hasIngested(serverId: string) {
      return (await sql.number("SELECT 1 FROM ingested WHERE server_id = ?", [serverId])) !== null;
    },

    pruneIngested: (before: number) => sql.run("DELETE FROM ingested WHERE at < ?", [before]),

    async recordMegolmIndex({ conversationId, senderKey, sessionId, index, sentAt }: MegolmIndexRecord) {
      await sql.run(
        `INSERT OR IGNORE INTO megolm_indexes (conversation_id, sender_key, session_id, msg_index, sent_at)
         VALUES (?, ?, ?, ?, ?)`,
        [conversationId, senderKey, sessionId, index, sentAt],
      );
      await sql.run("DELETE FROM megolm_indexes WHERE sent_at < ?", [now() - MEGOLM_INDEX_RETENTION_MS]);
    },

    /** From where a session's key may be shared with a member who joined at `since`. */
    firstMegolmIndexSince: (conversationId: string, senderKey: string, sessionId: string, since: number) =>
      sql.number(
        `SELECT min(msg_index) FROM megolm_indexes
         WHERE conversation_id = ? AND sender_key = ? AND session_id = ? AND sent_at >= ?`,
        [conversationId, senderKey, sessionId, since],
      ),
  };
}
