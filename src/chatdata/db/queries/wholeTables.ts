import { isFilledString } from "../../../content/envelope/members";
import { number } from "../rows/columns";
import { CHAT_TABLES, type ChatTable } from "../schema";
import { columnNames, placeholders, type Sql, type SqlRow } from "../sql";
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

export function wholeTableQueries(sql: Sql) {
  async function exportTablePage(table: ChatTable, afterRowid: number, limit: number) {
    const isKept = table === "messages" || table === "reactions" ? kept(table) : "TRUE";
    return sql.all(
      // The row is not copied: with forty columns a copy costs more than making the row did.
      (row): ExportedRow => Object.assign(row, { __rowid: number(row.__rowid) }),
      `SELECT *, rowid AS __rowid FROM ${knownTable(table)} WHERE rowid > ? AND ${isKept} ORDER BY rowid LIMIT ?`,
      [afterRowid, limit],
    );
  }

  /**
   * Inserts the rows that are missing. Existing rows are not changed, except that an empty preview is filled
   * in.
   */
  async function importTableRows(table: ChatTable, rows: readonly SqlRow[]) {
    if (rows.length === 0) return;
    const columns = await columnNames(sql, knownTable(table));

    async function importRow(tx: Sql, row: SqlRow) {
      const names = columns.filter((name) => row[name] !== undefined);
      if (names.length === 0) return;
      await tx.run(
        `INSERT OR IGNORE INTO ${table} (${names.join(", ")}) VALUES (${placeholders(names)})`,
        names.map((name) => row[name]),
      );
      if (table === "conversations") await fillEmptyPreview(tx, row);
    }

    // The statements travel together and run in order; a round trip for each would cost more than the inserts.
    await sql.atomically((tx) => Promise.all(rows.map((row) => importRow(tx, row))));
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

/** A conversation that came from the server's list before the import has no preview yet. */
async function fillEmptyPreview(sql: Sql, { id, last_message_preview: preview }: SqlRow) {
  if (!isFilledString(preview)) return;
  await sql.run(
    "UPDATE conversations SET last_message_preview = ? WHERE id = ? AND coalesce(last_message_preview, '') = ''",
    [preview, id],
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
