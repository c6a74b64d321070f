import { isFilledString } from "../../../content/envelope/members";
import { number } from "../rows/columns";
import { CHAT_TABLES, type ChatTable } from "../schema";
import { columnNames, ROWS_PER_INSERT, type Sql, type SqlParams, type SqlRow, valueRows } from "../sql";
import { KEPT } from "./clauses";
import { kept } from "./deletedRows";

/** Every column as it is stored, and the row id from which the next page starts. */
export type ExportedRow = SqlRow & { __rowid: number };

const WIPED_TABLES: readonly ChatTable[] = [
  "messages",
  "conversations",
  "kv",
  "undecryptable",
  "reactions",
  "outgoing_media",
  "ingested",
];

/**
 * The write-ahead log is copied into the file when it has this many pages. Every batch of an import rewrites
 * the same pages of the indexes, so a longer log saves most of that copying.
 */
const USUAL_LOG_PAGES = 1000;
const IMPORT_LOG_PAGES = 10_000;

const HAS_ARRIVED = "status IN ('sent', 'received')";

/**
 * What happens to a row that is there already. "Sent" beats "failed", and otherwise the later edit wins. A deletion takes
 * more along than columns, and is left to the writer.
 */
const WHEN_THERE: Partial<Record<ChatTable, string>> = {
  messages: `ON CONFLICT DO UPDATE SET
      body = excluded.body, entities = excluded.entities, edited_at = excluded.edited_at, franking = excluded.franking,
      sent_at = iif(${HAS_ARRIVED}, sent_at, excluded.sent_at), server_id = coalesce(server_id, excluded.server_id),
      status = excluded.status
    WHERE deleted = 0 AND excluded.deleted = 0 AND excluded.${HAS_ARRIVED}
      AND (NOT ${HAS_ARRIVED} OR excluded.edited_at > coalesce(edited_at, 0))`,
  reactions: `ON CONFLICT DO UPDATE SET emoji = excluded.emoji, reacted_at = excluded.reacted_at
    WHERE excluded.reacted_at > reacted_at`,
};

/**
 * To pass over all rows of a deleted history in one statement would hold the database for a second. A message that
 * arrives during a backup makes several trips, and may wait for such a read at each of them.
 */
const ROW_IDS_PER_READ = 500;

export function wholeTableQueries(sql: Sql) {
  async function exportTablePage(table: ChatTable, afterRowid: number, limit: number) {
    const isKept = table === "messages" || table === "reactions" ? kept(table) : "TRUE";
    const rows: ExportedRow[] = [];
    for (let after: number | null = afterRowid; after !== null; ) {
      const upTo: number = after + ROW_IDS_PER_READ;
      const found = await sql.all(
        // The row is not copied: with forty columns a copy costs more than making the row did.
        (row): ExportedRow => Object.assign(row, { __rowid: number(row.__rowid) }),
        `SELECT *, rowid AS __rowid FROM ${knownTable(table)}
         WHERE rowid > ? AND rowid <= ? AND ${isKept} ORDER BY rowid LIMIT ?`,
        [after, upTo, limit - rows.length],
      );
      if (rows.push(...found) >= limit) break;
      after = await sql.number(`SELECT min(rowid) - 1 FROM ${table} WHERE rowid > ?`, [upTo]);
    }
    return rows;
  }

  /**
   * Inserts the rows that are missing, and lets the newer version of a message or a reaction win. The placeholder of an
   * unreadable message gives way to the message. Of a conversation that is there, the update log knows more.
   */
  async function importTableRows(table: ChatTable, rows: readonly SqlRow[]) {
    if (rows.length === 0) return;
    const columns = await columnNames(sql, knownTable(table));
    await sql.run(`PRAGMA wal_autocheckpoint = ${IMPORT_LOG_PAGES}`);
    try {
      // The statements travel together and run in order.
      await sql.atomically((tx) =>
        Promise.all([
          ...(table === "messages" ? dropPlaceholdersOf(tx, rows) : []),
          ...runsOfLikeRows(rows, columns).map(({ names, values }) => {
            const { text, params } = valueRows(values);
            const whenThere = WHEN_THERE[table] ?? "";
            return tx.run(`INSERT OR IGNORE INTO ${table} (${names}) VALUES ${text} ${whenThere}`, params);
          }),
          ...(table === "messages" ? dropDoubledLines(tx, rows) : []),
          ...(table === "conversations" ? rows.map((row) => fillEmptyPreview(tx, row)) : []),
        ]),
      );
    } finally {
      await sql.run(`PRAGMA wal_autocheckpoint = ${USUAL_LOG_PAGES}`);
    }
  }

  return {
    exportTablePage,
    importTableRows,
    exportPage: exportTablePage,
    importRows: importTableRows,

    wipeChatDb: () =>
      sql.atomically(async (tx) => {
        for (const table of WIPED_TABLES) await tx.run(`DELETE FROM ${table}`);
      }),
  };
}

/**
 * Neighbours that have the same columns share a statement, because the search index writes a new segment
 * after each one. A row without any of the columns is left out.
 */
function runsOfLikeRows(rows: readonly SqlRow[], columns: readonly string[]) {
  const runs: { names: string; values: SqlParams[] }[] = [];
  for (const row of rows) {
    const present = columns.filter((name) => row[name] !== undefined);
    const [names, values] = [present.join(", "), present.map((name) => row[name])];
    const run = runs.at(-1);
    if (run?.names === names && run.values.length < ROWS_PER_INSERT) run.values.push(values);
    else if (names) runs.push({ names, values: [values] });
  }
  return runs;
}

/** The row of a placeholder has its server id for a message id. */
function dropPlaceholdersOf(sql: Sql, rows: readonly SqlRow[]): Promise<void>[] {
  const readable = rows.flatMap(({ server_id: id, msg_id }) => (id && id !== msg_id ? [id] : []));
  const isReadable = "server_id IN (SELECT value FROM json_each(?))";
  return [
    `DELETE FROM messages WHERE ${isReadable} AND msg_id = server_id AND deleted = 0`,
    `DELETE FROM undecryptable WHERE ${isReadable}`,
  ].map((statement) => sql.run(statement, [JSON.stringify(readable)]));
}

/**
 * Earlier builds named a system line after its place in the log as their device had read it. So the line of another device
 * is the same if it says the same at the same time.
 */
function dropDoubledLines(sql: Sql, rows: readonly SqlRow[]): Promise<void>[] {
  const lines = rows.filter(({ kind }) => kind === "system");
  if (lines.length === 0) return [];
  const isSame = "conversation_id = ? AND sent_at = ? AND kind = 'system' AND body = ?";
  return lines.map(({ conversation_id, sent_at, body }) =>
    sql.run(
      `DELETE FROM messages WHERE ${isSame} AND id > (SELECT min(id) FROM messages WHERE ${isSame} AND ${KEPT})`,
      [conversation_id, sent_at, body, conversation_id, sent_at, body],
    ),
  );
}

/** A conversation that came from the server's list before the import has no preview yet, and no unread messages. */
async function fillEmptyPreview(
  sql: Sql,
  { id, last_message_preview: preview, unread_count: unread }: SqlRow,
) {
  if (!isFilledString(preview)) return;
  await sql.run(
    `UPDATE conversations SET last_message_preview = ?, unread_count = coalesce(?, 0)
     WHERE id = ? AND coalesce(last_message_preview, '') = ''`,
    [preview, unread, id],
  );
}

/**
 * The table's name becomes part of a statement and may come from an archive, so it is checked against the
 * known tables.
 */
function knownTable(table: ChatTable): ChatTable {
  if (!CHAT_TABLES.includes(table))
    throw new Error(`The chat database has no table ${JSON.stringify(table)}.`);
  return table;
}
