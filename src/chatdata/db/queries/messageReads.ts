/*
 * Reads stored messages by one of their ids, in pages around a position or by their sending state,
 * and works out how far each conversation was read. Whole messages come through two local helpers,
 * which take a condition and map the rows; the other reads fetch just an id, a count or a time.
 * Pages are ordered by time and then by row id, and are returned oldest first even where SQL has
 * to take the newest first.
 */
import type { ReadMark } from "../../model/bookkeeping";
import type { ChatMessage } from "../../model/message";
import { number, text } from "../rows/columns";
import { rowToMessage, rowToMsgId } from "../rows/messageRow";
import { placeholders, type Sql, type SqlParams, type SqlRow } from "../sql";
import {
  AT_ADDRESS,
  cursorWhere,
  IN_CONVERSATION,
  KEPT,
  NEWEST_FIRST,
  NEWEST_IN_CONVERSATION,
  OLDEST_FIRST,
  OWN_WITH_MSG_ID,
} from "./clauses";
import { LAST_SENT_AT } from "./repeats";

/** Only received messages can be unread. */
const RECEIVED = `${IN_CONVERSATION} AND status = 'received' AND kind != 'system' AND deleted = 0`;

export function messageReads(sql: Sql) {
  // The condition becomes part of the SQL text and may end in an order and a limit, so values
  // belong in `params`.
  const all = (condition: string, params: SqlParams = []) =>
    sql.all(rowToMessage, `SELECT * FROM messages WHERE ${condition}`, params);
  // LIMIT 1 is appended here, so the condition may carry an order but no limit of its own.
  const first = (condition: string, params: SqlParams) =>
    sql.first(rowToMessage, `SELECT * FROM messages WHERE ${condition} LIMIT 1`, params);

  return {
    async hasMessage(serverId: string) {
      return (
        (await sql.number(`SELECT 1 FROM messages WHERE server_id = ? AND ${KEPT}`, [serverId])) !== null
      );
    },

    /** Returns the first message found with this id, whatever its sender and conversation. */
    getMessageByMsgId: (msgId: string) => first(`msg_id = ? AND ${KEPT}`, [msgId]),

    getOwnMessageByMsgId: (msgId: string) => first(OWN_WITH_MSG_ID, [msgId]),

    getMessageByServerId: (serverId: string) => first(`server_id = ? AND ${KEPT}`, [serverId]),

    // A line counts as present when conversation, time and text agree; its message id is not
    // compared.
    async hasSystemLine({ conversationId, sentAt, body }: ChatMessage) {
      const statement = `SELECT 1 FROM messages
        WHERE ${IN_CONVERSATION} AND sent_at = ? AND kind = 'system' AND body = ? LIMIT 1`;
      return (await sql.number(statement, [conversationId, sentAt, body])) !== null;
    },

    getMessageByAddress: (conversationId: string, senderId: string, msgId: string) =>
      first(AT_ADDRESS, [conversationId, senderId, msgId]),

    getMessagesByDbIds: (dbIds: readonly number[]) =>
      all(`id IN (${placeholders(dbIds)}) AND ${KEPT}`, dbIds),

    getMessagesBySentAt: (conversationId: string, senderId: string, times: readonly number[]) =>
      all(`${IN_CONVERSATION} AND sender_id = ? AND sent_at IN (${placeholders(times)})`, [
        conversationId,
        senderId,
        ...times,
      ]),

    getGroupMessages: (conversationId: string, senderId: string, groupId: string) =>
      all(`${IN_CONVERSATION} AND sender_id = ? AND group_id = ? ${OLDEST_FIRST}`, [
        conversationId,
        senderId,
        groupId,
      ]),

    // Conversation and sender are not compared, so the same id stored elsewhere counts as
    // existing.
    async existingMessageIds(msgIds: readonly string[]) {
      const statement = `SELECT msg_id FROM messages WHERE msg_id IN (${placeholders(msgIds)}) AND ${KEPT}`;
      return new Set(await sql.all(rowToMsgId, statement, msgIds));
    },

    latestPreviewMessage: (conversationId: string) =>
      first(`${NEWEST_IN_CONVERSATION} AND kind != 'system' ${NEWEST_FIRST}`, [conversationId]),

    async countIncomingAfter(conversationId: string, time: number) {
      // A message at exactly `time` is not counted.
      const statement = `SELECT count(*) FROM messages WHERE ${RECEIVED} AND sent_at > ?`;
      return (await sql.number(statement, [conversationId, time])) ?? 0;
    },

    /** The unread messages are the newest received ones. */
    async readMarks(): Promise<ReadMark[]> {
      const readConversation = (row: SqlRow) => ({
        conversationId: text(row.id),
        unreadCount: number(row.unread_count),
      });
      const conversations = await sql.all(readConversation, "SELECT id, unread_count FROM conversations");
      // Skipping as many rows as are unread lands on the newest read message: with 5 received and
      // 2 unread, OFFSET 2 gives the third newest. When all are unread there is no such row, and
      // the time becomes 0.
      const lastRead = `SELECT sent_at FROM messages WHERE ${RECEIVED} ${NEWEST_FIRST} LIMIT 1 OFFSET ?`;
      return Promise.all(
        conversations.map(async (conversation) => {
          const { conversationId, unreadCount } = conversation;
          const readUpTo = (await sql.number(lastRead, [conversationId, unreadCount])) ?? 0;
          return { ...conversation, readUpTo };
        }),
      );
    },

    /** The first unread message when `n` are unread; the oldest received one when there are fewer. */
    async getNthIncomingFromEnd(conversationId: string, n: number) {
      // SQLite takes a negative OFFSET for 0, so without this check 0 unread would give the newest
      // message.
      if (n < 1) return null;
      // For 2 unread, OFFSET 1 gives the second newest.
      const [nth] = await all(`${RECEIVED} ${NEWEST_FIRST} LIMIT 1 OFFSET ?`, [conversationId, n - 1]);
      return nth ?? first(`${RECEIVED} ${OLDEST_FIRST}`, [conversationId]);
    },

    /** Oldest first, like the pages before and after a message. */
    async getRecentMessages(conversationId: string, limit: number) {
      // The limit has to cut off the oldest rows, hence newest first in SQL; reversing the page
      // afterwards restores the order of time.
      const condition = `${NEWEST_IN_CONVERSATION} ${NEWEST_FIRST} LIMIT ?`;
      return (await all(condition, [conversationId, limit])).reverse();
    },

    async getMessagesBefore(conversationId: string, sentAt: number, dbId: number, limit: number) {
      const before = cursorWhere({ sentAt, dbId });
      const condition = `${IN_CONVERSATION} ${before.text} ${NEWEST_FIRST} LIMIT ?`;
      return (await all(condition, [conversationId, ...before.params, limit])).reverse();
    },

    // Time and row id are compared as a pair: after (20, 2), a row at 20 with id 3 is included and
    // row 2 is not, so messages of the same time are not lost between pages.
    getMessagesAfter: (conversationId: string, sentAt: number, dbId: number, limit: number) =>
      all(`${IN_CONVERSATION} AND (sent_at, id) > (?, ?) ${OLDEST_FIRST} LIMIT ?`, [
        conversationId,
        sentAt,
        dbId,
        limit,
      ]),

    /** The user's own messages that were sent after one time, and not again after the other. */
    sentBetween: (conversationId: string, after: number, upTo: number) =>
      sql.all(
        rowToMsgId,
        `SELECT msg_id FROM messages
         WHERE ${IN_CONVERSATION} AND status = 'sent' AND deleted = 0 AND sent_at > ? AND ${LAST_SENT_AT} <= ?`,
        [conversationId, after, upTo],
      ),

    getQueuedMessages: () => all(`status = 'queued' AND ${KEPT} ${OLDEST_FIRST}`),

    // The plus bars an index on the conversation for this term, which leaves the search to the
    // status.
    getSendingMessages: (conversationId: string) =>
      all(`status = 'sending' AND +conversation_id = ? AND ${KEPT}`, [conversationId]),

    /** Media messages are left out: their queue outlives the process. */
    staleSendingTextMessageIds: (myUserId: string) =>
      sql.all(
        rowToMsgId,
        `SELECT msg_id FROM messages
         WHERE sender_id = ? AND status = 'sending' AND kind != 'media' AND deleted = 0 AND ${KEPT}`,
        [myUserId],
      ),
  };
}
