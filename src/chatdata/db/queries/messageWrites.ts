import type { ReplyRef } from "../../../content/envelope/payloads";
import { type FrankingRecord, frankingAfterEdit } from "../../../content/franking/record";
import type { RichTextValue } from "../../../content/rich/value";
import type { MessageTarget } from "../../../wire/chat";
import type { ChatMessage, HiddenNotice, OwnMessageStatus } from "../../model/message";
import { jsonColumn, number } from "../rows/columns";
import {
  encodeEntities,
  INSERT_MESSAGE_COLUMNS,
  insertMessageParams,
  parseFranking,
  rowToMessage,
} from "../rows/messageRow";
import { placeholders, ROWS_PER_INSERT, type Sql, valueRows } from "../sql";
import { AT_ADDRESS, NEWEST_FIRST, NEWEST_IN_CONVERSATION, OWN_WITH_MSG_ID } from "./clauses";

const NEWEST_TIME = `coalesce((SELECT sent_at FROM messages WHERE ${NEWEST_IN_CONVERSATION} ${NEWEST_FIRST} LIMIT 1), 0)`;

const INSERT_ONE = `INSERT OR IGNORE INTO messages (${INSERT_MESSAGE_COLUMNS})
  VALUES (${placeholders(INSERT_MESSAGE_COLUMNS.split(","))}) RETURNING id`;

/** The first parameter is the conversation's id, as `IN_CONVERSATION` needs it; the others are the columns. */
const INSERT_NEWEST = `INSERT OR IGNORE INTO messages (${INSERT_MESSAGE_COLUMNS})
  VALUES (${INSERT_MESSAGE_COLUMNS.split(",")
    .map((column, index) =>
      column.trim() === "sent_at" ? `max(?${index + 2}, ${NEWEST_TIME})` : `?${index + 2}`,
    )
    .join(", ")}) RETURNING id, sent_at`;

const DELETE_REACTIONS =
  "DELETE FROM reactions WHERE conversation_id = ? AND target_sender_id = ? AND target_msg_id = ?";

export function messageWrites(sql: Sql) {
  const setStatus = (msgId: string, status: OwnMessageStatus) =>
    sql.first(rowToMessage, `UPDATE messages SET status = ? WHERE ${OWN_WITH_MSG_ID} RETURNING *`, [
      status,
      msgId,
    ]);

  return {
    /** Completes with the new row id, or with null when the address or the server id is already stored. */
    insertMessageWithId: (message: ChatMessage) => sql.number(INSERT_ONE, insertMessageParams(message)),

    /**
     * Puts a message that was written on this device behind all others of its conversation, however slow the
     * device's clock is. Completes with its place, or with null when the address is already stored.
     */
    insertNewest: (message: ChatMessage) =>
      sql.first((row) => ({ dbId: number(row.id), sentAt: number(row.sent_at) }), INSERT_NEWEST, [
        message.conversationId,
        ...insertMessageParams(message),
      ]),

    /**
     * `insertMessageWithId` for a batch, and much quicker: the search index writes a new segment after
     * every statement.
     */
    insertMessagesWithIds: (messages: readonly ChatMessage[]) =>
      sql.atomically(async (tx) => {
        const [only] = messages;
        if (only && messages.length === 1) return [await tx.number(INSERT_ONE, insertMessageParams(only))];
        // The row ids are chosen here, so that those which come back tell which messages were stored.
        const firstId = ((await tx.number("SELECT max(id) FROM messages")) ?? 0) + 1;
        const rows = messages.map((message, index) => [firstId + index, ...insertMessageParams(message)]);
        const dbIds = messages.map((): number | null => null);
        for (let start = 0; start < rows.length; start += ROWS_PER_INSERT) {
          const { text, params } = valueRows(rows.slice(start, start + ROWS_PER_INSERT));
          const statement = `INSERT OR IGNORE INTO messages (id, ${INSERT_MESSAGE_COLUMNS}) VALUES ${text} RETURNING id`;
          for (const id of await tx.all((row) => number(row.id), statement, params)) dbIds[id - firstId] = id;
        }
        return dbIds;
      }),

    /**
     * The parts of the same series that are still unsent move to the server's time too, so that they stay
     * after this part. Completes with the message as it is now stored, as do all that change a status.
     */
    markMessageSent: (msgId: string, serverId: string, sentAt?: number) =>
      sql.atomically(async (tx) => {
        const sent = await tx.first(
          rowToMessage,
          `UPDATE messages SET status = 'sent', server_id = ?, sent_at = coalesce(?, sent_at) WHERE ${OWN_WITH_MSG_ID} RETURNING *`,
          [serverId, sentAt, msgId],
        );
        if (sent?.groupId && sentAt !== undefined) {
          await tx.run(
            "UPDATE messages SET sent_at = max(sent_at, ?) WHERE id > ? AND group_id = ? AND status NOT IN ('sent', 'received')",
            [sentAt, sent.dbId, sent.groupId],
          );
        }
        return sent;
      }),

    markMessageFailed: (msgId: string) => setStatus(msgId, "failed"),
    markMessageSending: (msgId: string) => setStatus(msgId, "sending"),
    markMessageQueued: (msgId: string) => setStatus(msgId, "queued"),

    /**
     * Edits apply in the order of their times, however they arrive. One without a time rewrites a message
     * that never reached the server, which then does not count as edited, and may change what it replies to.
     */
    async updateMessageBody(
      conversationId: string,
      senderId: string,
      msgId: string,
      { body, entities, replyTo }: RichTextValue & { replyTo?: ReplyRef | null },
      editedAt?: number,
      editFranking?: FrankingRecord,
    ) {
      const address = [conversationId, senderId, msgId];
      if (editedAt === undefined) {
        return sql.run(
          `UPDATE messages SET body = ?, entities = ?, reply_meta = nullif(coalesce(?, reply_meta), ''), edited_at = NULL
           WHERE ${AT_ADDRESS} AND deleted = 0`,
          [body, encodeEntities(entities), replyTo === null ? "" : jsonColumn(replyTo), ...address],
        );
      }
      const stored = await sql.first(
        (row) => parseFranking(row.franking),
        `SELECT franking FROM messages WHERE ${AT_ADDRESS}`,
        address,
      );
      const franking = frankingAfterEdit(stored ?? undefined, editFranking);
      return sql.run(
        `UPDATE messages SET body = ?, entities = ?, edited_at = ?, franking = ?
         WHERE ${AT_ADDRESS} AND deleted = 0 AND (edited_at IS NULL OR edited_at <= ?)`,
        [body, encodeEntities(entities), editedAt, jsonColumn(franking), ...address, editedAt],
      );
    },

    /** Leaves a tombstone, which keeps its media columns, its franking and an earlier notice. */
    markMessageDeleted: (conversationId: string, senderId: string, msgId: string, notice?: HiddenNotice) =>
      sql.atomically(async (tx) => {
        await tx.run(
          `UPDATE messages
           SET deleted = 1, body = '', entities = NULL, edited_at = NULL, deleted_notice = coalesce(?, deleted_notice)
           WHERE ${AT_ADDRESS}`,
          [notice, conversationId, senderId, msgId],
        );
        await tx.run(DELETE_REACTIONS, [conversationId, senderId, msgId]);
      }),

    deleteMessageLocal: (conversationId: string, senderId: string, msgId: string) =>
      sql.atomically(async (tx) => {
        await tx.run(`DELETE FROM messages WHERE ${AT_ADDRESS}`, [conversationId, senderId, msgId]);
        await tx.run(DELETE_REACTIONS, [conversationId, senderId, msgId]);
      }),

    markMessagesReported: (conversationId: string, targets: readonly MessageTarget[], at: number) =>
      sql.atomically(async (tx) => {
        for (const { senderId, msgId } of targets) {
          await tx.run(
            `UPDATE messages SET reported_at = ? WHERE ${AT_ADDRESS} AND deleted = 0 AND reported_at IS NULL`,
            [at, conversationId, senderId, msgId],
          );
        }
      }),
  };
}
