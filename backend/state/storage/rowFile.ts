import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import Database from "libsql";

/** One entry of a Map, Set or array, or all fields of a record. The ids keep the order of a container's entries. */
export interface Row {
  id: number;
  container: number;
  json: string;
}

/** By row id; `undefined` removes the row. */
export type RowChanges = Map<number, Row | undefined>;

export interface RowFile {
  readAll(): Row[];
  /** All or nothing, and on disk when it returns. */
  commit(changes: RowChanges): void;
  close(): void;
}

/**
 * Two servers on one file would hand out the same ids. The lock is a database of its own because
 * the library keeps one with prepared statements open until those are collected. A kill frees it too.
 */
function claim(path: string): () => void {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  const lock = new Database(`${path}-lock`);
  lock.exec("PRAGMA journal_mode = OFF; BEGIN EXCLUSIVE");
  // The database's side files take over the rights of this one.
  if (!existsSync(path)) writeFileSync(path, "", { mode: 0o600 });
  return () => lock.close();
}

/** Without a path the rows are kept in memory. */
export function openRowFile(path?: string): RowFile {
  const giveUp = path ? claim(path) : undefined;
  const database = new Database(path ?? ":memory:");
  database.exec(`
    PRAGMA journal_mode = WAL;
    PRAGMA synchronous = FULL;
    PRAGMA secure_delete = ON;
    CREATE TABLE IF NOT EXISTS rows (id INTEGER PRIMARY KEY, container INTEGER NOT NULL, json TEXT NOT NULL);
  `);
  const put = database.prepare("REPLACE INTO rows VALUES (?, ?, ?)");
  const remove = database.prepare("DELETE FROM rows WHERE id = ?");

  return {
    readAll: () => database.prepare("SELECT * FROM rows ORDER BY id").all() as Row[],
    commit(changes) {
      database.exec("BEGIN");
      try {
        for (const [id, row] of changes) {
          if (row) put.run(id, row.container, row.json);
          else remove.run(id);
        }
        database.exec("COMMIT");
      } finally {
        if (database.inTransaction) database.exec("ROLLBACK");
      }
    },
    close() {
      database.exec("PRAGMA wal_checkpoint(TRUNCATE)");
      database.close();
      giveUp?.();
    },
  };
}
