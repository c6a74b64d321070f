import { text } from "../rows/columns";
import type { Sql } from "../sql";

// To erase a long history at once would hold the database for many seconds. So a deletion only leaves a mark:
// "the rows of this conversation up to this row id are deleted". No query sees a row up to the mark, and the
// eraser removes such rows a slice at a time. Whatever is stored later has a higher row id, however old it is.

export const ROWS_PER_SLICE = 100;

/** A slice follows an index, so that its rows lie close together in the file. */
const SLICE_ORDER = { messages: "sent_at, id", reactions: "target_sender_id, target_msg_id" };

type SlicedTable = keyof typeof SLICE_ORDER;

const SLICED_TABLES: readonly SlicedTable[] = ["messages", "reactions"];

const prefixOf = (table: SlicedTable) => `chat.deletedUpTo.${table}:`;
const keyOf = (table: SlicedTable, conversationId: string) => prefixOf(table) + conversationId;

/** In a query of kv, this selects the table's marks. A semicolon is the character after the colon. */
const marksOf = (table: SlicedTable) =>
  `key > '${prefixOf(table)}' AND key < '${prefixOf(table).replace(":", ";")}'`;

const hasMarks = (table: SlicedTable) => `EXISTS (SELECT 1 FROM kv WHERE ${marksOf(table)})`;

const markOf = (table: SlicedTable, conversationSql: string) =>
  `coalesce((SELECT CAST(value AS INTEGER) FROM kv WHERE key = '${prefixOf(table)}' || ${conversationSql}), 0)`;

const lastRowId = (table: SlicedTable) => `(SELECT coalesce(max(rowid), 0) FROM ${table})`;

/** Every query of messages or reactions has this condition, or `keptIn`. */
export const kept = (table: SlicedTable) =>
  `(NOT ${hasMarks(table)} OR ${table}.rowid > ${markOf(table, `${table}.conversation_id`)})`;

/**
 * This selects the kept rows of the conversation whose id is the statement's first parameter. Unlike `kept`,
 * it passes over deleted rows within the index, without reading them.
 */
export const keptIn = (table: SlicedTable) => `conversation_id = ?1 AND +rowid > ${markOf(table, "?1")}`;

/** To read this many rows takes as long as to pass over the deleted ones within the index. */
const FEW_ROWS = 5000;

const MARK = markOf("messages", "?1");

/**
 * In a conversation ?1 whose history was deleted lately, this is the time of the earliest kept message. It ends the
 * way back from the newest one, which would otherwise pass over every deleted row.
 */
export const KEPT_SINCE = `iif(${MARK} > 0 AND ${MARK} > ${lastRowId("messages")} - ${FEW_ROWS},
  (SELECT min(sent_at) FROM messages NOT INDEXED WHERE rowid > ${MARK} AND conversation_id = ?1), 0)`;

/** Deletes all rows of the conversation, or those up to a row id. */
export function markDeleted(sql: Sql, table: SlicedTable, conversationId: string, upToRowId?: number) {
  return sql.run(`INSERT OR REPLACE INTO kv (key, value) VALUES (?, coalesce(?, ${lastRowId(table)}))`, [
    keyOf(table, conversationId),
    upToRowId,
  ]);
}

export async function nextMark(sql: Sql) {
  for (const table of SLICED_TABLES) {
    const key = await sql.first((row) => text(row.key), `SELECT key FROM kv WHERE ${marksOf(table)} LIMIT 1`);
    if (key) return { table, conversationId: key.slice(prefixOf(table).length) };
  }
  return undefined;
}

/** Completes with whether anything is left to erase. A mark is removed together with its last row. */
export function eraseSlice(connection: Sql): Promise<boolean> {
  return connection.atomically(async (sql) => {
    let room = ROWS_PER_SLICE;
    while (room > 0) {
      const mark = await nextMark(sql);
      if (!mark) return false;
      const { table, conversationId } = mark;
      room -= await sql.change(
        `DELETE FROM ${table} WHERE rowid IN (
           SELECT rowid FROM ${table} WHERE conversation_id = ?1 AND +rowid <= ${markOf(table, "?1")}
           ORDER BY ${SLICE_ORDER[table]} LIMIT ?2)`,
        [conversationId, room],
      );
      if (room > 0) await sql.run("DELETE FROM kv WHERE key = ?", [keyOf(table, conversationId)]);
    }
    return true;
  });
}

const SAME_ADDRESS =
  "conversation_id = new.conversation_id AND sender_id = new.sender_id AND msg_id = new.msg_id";
const SAME_REACTION = `conversation_id = new.conversation_id AND target_sender_id = new.target_sender_id
  AND target_msg_id = new.target_msg_id AND reactor_id = new.reactor_id`;

/**
 * This trigger erases a deleted row at once when another needs its unique key, such as its own copy from a
 * backup. It also lowers every mark to the table's last row id: SQLite reuses the ids of erased last rows, and a
 * new row with such an id would count as deleted.
 */
const makeRoom = (table: SlicedTable, sameKey: string) => `ON ${table} WHEN ${hasMarks(table)} BEGIN
  DELETE FROM ${table} WHERE (${sameKey}) AND NOT ${kept(table)};
  UPDATE kv SET value = ${lastRowId(table)} WHERE ${marksOf(table)} AND CAST(value AS INTEGER) > ${lastRowId(table)};
END`;

/** The triggers belong to the connection, and leave the file's format as it is. */
export function installDeletionTriggers(sql: Sql): Promise<void> {
  return sql.runAll([
    `CREATE TEMP TRIGGER room_for_message BEFORE INSERT
     ${makeRoom("messages", `server_id = new.server_id OR ${SAME_ADDRESS}`)}`,
    `CREATE TEMP TRIGGER room_for_opened_message BEFORE UPDATE OF msg_id ${makeRoom("messages", SAME_ADDRESS)}`,
    `CREATE TEMP TRIGGER room_for_reaction BEFORE INSERT ${makeRoom("reactions", SAME_REACTION)}`,
  ]);
}
