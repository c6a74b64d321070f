import { now } from "../../../platform/clock";
import { SIGN_IN_LIFE_MS } from "../../../wire/constants";
import { MAX_UNSEEN_OF_SENDER, type UndecryptableRow, type UnparsedMessage } from "../../model/bookkeeping";
import type { ChatMessage, MessageContent } from "../../model/message";
import { jsonColumn, number, text } from "../rows/columns";
import { encodeEntities, encodeMediaMeta } from "../rows/messageRow";
import type { Sql, SqlParams, SqlRow } from "../sql";
import { KEPT } from "./clauses";

const OF_SESSION = "conversation_id = ? AND sender_key = ? AND session_id = ?";
const DIRECT_OF_SENDER = "conversation_id = ? AND sender_id = ? AND session_id = ''";

/** A sender's direct messages, or the messages of one megolm session. */
export type UndecryptableMatch = { senderId: string } | { senderKey: string; sessionId: string };

/** Messages that stand in the history as placeholders, until a key or a later build can read them. */
export function undecryptableQueries(sql: Sql) {
  const all = (condition: string, params: SqlParams) =>
    sql.all(
      rowToUndecryptable,
      `SELECT * FROM undecryptable WHERE ${condition} ORDER BY sent_at, server_id`,
      params,
    );
  const first = async (condition: string, params: SqlParams) => (await all(condition, params))[0] ?? null;
  const count = async (condition: string, params?: SqlParams) =>
    (await sql.number(`SELECT count(*) FROM undecryptable WHERE ${condition}`, params)) ?? 0;

  return {
    async insertUndecryptable(row: UndecryptableRow) {
      await sql.run(
        `INSERT OR IGNORE INTO undecryptable
         (server_id, conversation_id, sender_id, sender_key, session_id, payload, sent_at) VALUES (?, ?, ?, ?, ?, ?, ?)`,
        [
          row.serverId,
          row.conversationId,
          row.senderId,
          row.senderKey,
          row.sessionId,
          row.payload,
          row.sentAt,
        ],
      );
      await sql.run("DELETE FROM undecryptable WHERE sent_at < ?", [now() - SIGN_IN_LIFE_MS]);
    },

    /** Drops the oldest of somebody's unreadable commands, which have no placeholder, when they are too many. */
    dropSurplusUndecryptable: (conversationId: string, senderId: string) =>
      sql.run(
        `DELETE FROM undecryptable WHERE rowid IN (
           SELECT rowid FROM undecryptable AS unseen WHERE conversation_id = ? AND sender_id = ?
             AND NOT EXISTS (SELECT 1 FROM messages WHERE server_id = unseen.server_id)
           ORDER BY rowid DESC LIMIT -1 OFFSET ?
         )`,
        [conversationId, senderId, MAX_UNSEEN_OF_SENDER],
      ),

    getUndecryptable: (conversationId: string, senderKey: string, sessionId: string) =>
      all(OF_SESSION, [conversationId, senderKey, sessionId]),

    getAllUndecryptable: () => all("TRUE", []),

    getUndecryptableDirect: (conversationId: string, senderId: string) =>
      all(DIRECT_OF_SENDER, [conversationId, senderId]),

    /**
     * The newest come first, but messages before commands, which leave no row: a sender who cannot repeat those
     * must still be asked for the messages.
     */
    newestUndecryptableTimes: (conversationId: string, senderId: string, limit: number) =>
      sql.all(
        (row) => number(row.sent_at),
        `SELECT sent_at FROM undecryptable WHERE ${DIRECT_OF_SENDER}
         ORDER BY EXISTS (SELECT 1 FROM messages WHERE server_id = undecryptable.server_id AND ${KEPT}) DESC,
           sent_at DESC
         LIMIT ?`,
        [conversationId, senderId, limit],
      ),

    findUndecryptableDirectAt: (conversationId: string, senderId: string, sentAt: number) =>
      first(`${DIRECT_OF_SENDER} AND sent_at = ?`, [conversationId, senderId, sentAt]),

    getUndecryptableById: (serverId: string) => first("server_id = ?", [serverId]),

    deleteUndecryptable: (serverId: string) =>
      sql.run("DELETE FROM undecryptable WHERE server_id = ?", [serverId]),

    countUndecryptableFor: (conversationId: string, match: UndecryptableMatch) =>
      "senderId" in match
        ? count(DIRECT_OF_SENDER, [conversationId, match.senderId])
        : count(OF_SESSION, [conversationId, match.senderKey, match.sessionId]),

    countAllUndecryptable: () => count("TRUE"),

    /**
     * Fills a placeholder, and completes with 0 when there is none, because the message has come another way and may
     * have been edited since. The placeholder stays as it was when its sender already has a message with the new id, and
     * gets no text when it has been deleted meanwhile.
     */
    applyRetroDecrypted: (
      serverId: string,
      message: MessageContent & Pick<ChatMessage, "msgId" | "mediaState" | "unparsedPayload">,
    ) =>
      sql.change(
        `UPDATE OR IGNORE messages
         SET msg_id = ?, kind = ?, body = iif(deleted, '', ?), entities = iif(deleted, NULL, ?), media_meta = ?,
             media_state = ?, reply_meta = ?, forward_meta = ?, group_id = ?, unparsed_payload = ?
         WHERE server_id = ? AND msg_id = server_id AND ${KEPT}`,
        [
          message.msgId,
          message.kind,
          message.body,
          encodeEntities(message.entities),
          encodeMediaMeta(message),
          message.mediaState,
          jsonColumn(message.replyTo),
          jsonColumn(message.forwardedFrom),
          message.groupId,
          message.unparsedPayload,
          serverId,
        ],
      ),

    getUnparsedMessages: (limit = 500) =>
      sql.all(
        rowToUnparsed,
        `SELECT server_id, conversation_id, sender_id, sent_at, unparsed_payload FROM messages
         WHERE unparsed_payload IS NOT NULL AND server_id IS NOT NULL AND ${KEPT} ORDER BY id LIMIT ?`,
        [limit],
      ),

    clearUnparsedPayload: (serverId: string) =>
      sql.run("UPDATE messages SET unparsed_payload = NULL WHERE server_id = ?", [serverId]),
  };
}

function rowToUndecryptable(row: SqlRow): UndecryptableRow {
  return {
    serverId: text(row.server_id),
    conversationId: text(row.conversation_id),
    senderId: text(row.sender_id),
    senderKey: text(row.sender_key),
    sessionId: text(row.session_id),
    payload: text(row.payload),
    sentAt: number(row.sent_at),
  };
}

function rowToUnparsed(row: SqlRow): UnparsedMessage {
  return {
    serverId: text(row.server_id),
    conversationId: text(row.conversation_id),
    senderId: text(row.sender_id),
    sentAt: number(row.sent_at),
    payload: text(row.unparsed_payload),
  };
}
