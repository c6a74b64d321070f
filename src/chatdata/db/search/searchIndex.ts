import type { SqlConnection } from "../../../platform/database";
import { keyValueQueries } from "../queries/keyValue";
import { createSql, type Sql } from "../sql";
import { FOLD_VERSION, sqlIndexedText } from "./fold";

const FOLD_VERSION_KEY = "messages_fts_fold";

/**
 * Completes with false when the index cannot be had; the database then works without search.
 * One transaction, because triggers over a half-built index would make every deletion of a message fail.
 */
export async function installMessageSearch(connection: SqlConnection): Promise<boolean> {
  try {
    await createSql(connection).atomically(install);
    return true;
  } catch (error) {
    console.warn("[chat] поиск по сообщениям недоступен (нет FTS5 в сборке?):", error);
    return false;
  }
}

/** SQLite's own choice. */
const PARTS_TO_MERGE = 4;

/**
 * Each commit adds a part to the index, and about every sixtieth also merges hundreds of pages, which can take 130 ms.
 * So whoever makes a long series of commits switches that off meanwhile, and merges a few pages after each.
 */
export const setAutomaticMerge = (sql: Sql, isOn: boolean) =>
  sql.run("INSERT INTO messages_fts (messages_fts, rank) VALUES ('automerge', ?)", [
    isOn ? PARTS_TO_MERGE : 0,
  ]);

export const mergeSearchIndex = (sql: Sql) =>
  sql.run("INSERT INTO messages_fts (messages_fts, rank) VALUES ('merge', 16)");

async function install(sql: Sql): Promise<void> {
  // The index holds folded text and its content table does not: highlight() and snippet() would be wrong.
  await sql.run(
    `CREATE VIRTUAL TABLE IF NOT EXISTS messages_fts
     USING fts5(body, content='messages', content_rowid='id', tokenize='unicode61 remove_diacritics 2')`,
  );
  const { getKv, setKv } = keyValueQueries(sql);
  const isCurrent = (await getKv(FOLD_VERSION_KEY)) === String(FOLD_VERSION);

  const named = Object.entries(triggers());
  if (!isCurrent) await sql.runAll(named.map(([name]) => `DROP TRIGGER IF EXISTS ${name}`));
  await sql.runAll(named.map(([name, definition]) => `CREATE TRIGGER IF NOT EXISTS ${name} ${definition}`));
  if (isCurrent) return;

  await sql.run("INSERT INTO messages_fts (messages_fts) VALUES ('delete-all')");
  await sql.run(`INSERT INTO messages_fts (rowid, body) SELECT id, ${sqlIndexedText("body")} FROM messages`);
  await setKv(FOLD_VERSION_KEY, String(FOLD_VERSION));
}

function triggers() {
  const add = `INSERT INTO messages_fts (rowid, body) VALUES (new.id, ${sqlIndexedText("new.body")});`;
  const remove = `INSERT INTO messages_fts (messages_fts, rowid, body) VALUES ('delete', old.id, ${sqlIndexedText("old.body")});`;
  return {
    messages_fts_ai: `AFTER INSERT ON messages BEGIN ${add} END`,
    messages_fts_ad: `AFTER DELETE ON messages BEGIN ${remove} END`,
    messages_fts_au: `AFTER UPDATE OF body ON messages BEGIN ${remove} ${add} END`,
  };
}
