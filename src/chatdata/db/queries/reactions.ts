/*
 * Stores reactions in two places: the reactions table holds one row per reactor and message, and
 * kv holds notes of reactions that are still unsent. The two are written separately, so a caller
 * that stores a reaction must also note or drop its unsent entry. A withdrawn reaction stays in
 * the table as a row with an empty emoji list, because its time still has to hold off older
 * arrivals: after a withdrawal at 200, an unforced reaction from 150 changes nothing.
 */
import { isList, isString, optional } from "../../../content/envelope/members";
import { MAX_UNSEEN_REACTIONS } from "../../model/bookkeeping";
import type { ReactionRow, UnsentReaction } from "../../model/reaction";
import { type Column, json, jsonColumn, number, storedRecord, text } from "../rows/columns";
import type { Sql, SqlRow } from "../sql";
import { keptIn } from "./deletedRows";
import { keyValueQueries } from "./keyValue";

const UNSENT = "chat.unsentReaction.";

/**
 * The reactor is not part of the key, so a message has a single unsent entry, whoever reacted.
 * Conversation c1, sender u2 and message m3 give chat.unsentReaction.c1:u2:m3.
 */
const unsentKey = ({ conversationId, targetSenderId, targetMsgId }: ReactionRow) =>
  `${UNSENT}${conversationId}:${targetSenderId}:${targetMsgId}`;

export function reactionQueries(sql: Sql) {
  const { setKv, deleteKv } = keyValueQueries(sql);

  return {
    /** An older reaction does not replace a newer one, unless it is forced. */
    upsertReaction: (row: ReactionRow, force = false) =>
      sql.run(
        `INSERT INTO reactions (conversation_id, target_sender_id, target_msg_id, reactor_id, emoji, reacted_at)
         VALUES (?, ?, ?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET emoji = excluded.emoji, reacted_at = excluded.reacted_at
         ${force ? "" : "WHERE excluded.reacted_at >= reactions.reacted_at"}`,
        [
          row.conversationId,
          row.targetSenderId,
          row.targetMsgId,
          row.reactorId,
          jsonColumn(row.emoji),
          row.reactedAt,
        ],
      ),

    /** Drops the oldest of somebody's reactions to messages that are not there, when they are too many. */
    dropSurplusReactions: (conversationId: string, reactorId: string) =>
      sql.run(
        `DELETE FROM reactions WHERE rowid IN (
           SELECT rowid FROM reactions AS stray WHERE conversation_id = ? AND reactor_id = ? AND NOT EXISTS (
             SELECT 1 FROM messages WHERE conversation_id = stray.conversation_id
               AND sender_id = target_sender_id AND msg_id = target_msg_id
           ) ORDER BY rowid DESC LIMIT -1 OFFSET ?
         )`,
        [conversationId, reactorId, MAX_UNSEEN_REACTIONS],
      ),

    /** They came with a history in which those messages were still there. */
    dropReactionsToDeleted: (conversationId: string) =>
      sql.run(
        `DELETE FROM reactions WHERE conversation_id = ?1 AND EXISTS (
           SELECT 1 FROM messages
           WHERE ${keptIn("messages")} AND sender_id = target_sender_id AND msg_id = target_msg_id AND deleted = 1
         )`,
        [conversationId],
      ),

    /** Oldest first, without those that were withdrawn. */
    getReactions: (conversationId: string) =>
      sql.all(
        rowToReaction,
        `SELECT * FROM reactions WHERE ${keptIn("reactions")} AND emoji != '[]' ORDER BY reacted_at`,
        [conversationId],
      ),

    // Unlike getReactions, this also finds a withdrawn reaction, which comes back with an empty
    // emoji list and the time of its withdrawal.
    getReaction: (conversationId: string, targetSenderId: string, targetMsgId: string, reactorId: string) =>
      sql.first(
        rowToReaction,
        `SELECT * FROM reactions
         WHERE ${keptIn("reactions")} AND target_sender_id = ? AND target_msg_id = ? AND reactor_id = ?`,
        [conversationId, targetSenderId, targetMsgId, reactorId],
      ),

    noteUnsentReaction: (unsent: UnsentReaction) => setKv(unsentKey(unsent.row), JSON.stringify(unsent)),

    // Only the three address fields of the row matter here; its emoji and time are not compared
    // with what was noted.
    dropUnsentReaction: (row: ReactionRow) => deleteKv(unsentKey(row)),

    unsentReactions: () =>
      sql.all((row) => storedRecord<UnsentReaction>(row.value), "SELECT value FROM kv WHERE key LIKE ?", [
        `${UNSENT}%`,
      ]),
  };
}

function rowToReaction(row: SqlRow): ReactionRow {
  return {
    conversationId: text(row.conversation_id),
    targetSenderId: text(row.target_sender_id),
    targetMsgId: text(row.target_msg_id),
    reactorId: text(row.reactor_id),
    emoji: parseEmojiList(row.emoji),
    reactedAt: number(row.reacted_at),
  };
}

/**
 * Anything but a list counts as no emoji, and members that are not strings are left out, so a
 * stored ["x", 5] reads as ["x"]. Callers cannot tell a withdrawn reaction from an unusable
 * column.
 */
function parseEmojiList(column: Column): string[] {
  return optional(json(column), isList)?.filter(isString) ?? [];
}
