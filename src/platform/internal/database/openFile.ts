import type { Database, Sqlite3Static } from "@evolu/sqlite-wasm";
import type { SqlValue, Table } from "./protocol";
import { Statement } from "./statement";

/** Room for every fixed query of the app, and for those whose text varies with the length of a list. */
const MAX_CACHED_STATEMENTS = 256;

/** Some pragmas do their work while they are prepared, and a change of the schema runs only once. */
const WORTH_CACHING = /^\s*(select|insert|update|delete|replace|with|begin|commit)\b/i;

/** ChaCha20-Poly1305 writes and reads a page nearly three times as fast as the earlier cipher. */
const CIPHER = "PRAGMA cipher = 'chacha20'";
/** A file that an earlier build has made keeps its cipher. */
const EARLIER_CIPHER = "PRAGMA cipher = 'sqlcipher'; PRAGMA legacy = 4";

/** An unlocked database file and its prepared statements. */
export class OpenFile {
  private readonly database: Database;
  /** The one used longest ago comes first. */
  private readonly statements = new Map<string, Statement>();

  constructor(
    private readonly sqlite: Sqlite3Static,
    address: string,
    key: string,
  ) {
    try {
      this.database = unlock(sqlite, address, CIPHER, key);
    } catch (error) {
      const isUnreadable =
        error instanceof sqlite.SQLite3Error && error.resultCode === sqlite.capi.SQLITE_NOTADB;
      if (!isUnreadable) throw error;
      this.database = unlock(sqlite, address, EARLIER_CIPHER, key);
    }
  }

  get isInTransaction(): boolean {
    return this.sqlite.wasm.exports.sqlite3_get_autocommit(this.database.pointer) === 0;
  }

  execute(sql: string, params: readonly SqlValue[] = []): Table {
    if (WORTH_CACHING.test(sql)) return this.cached(sql).run(params);
    const statement = new Statement(this.sqlite, this.database, sql);
    try {
      return statement.run(params);
    } finally {
      statement.finalize();
    }
  }

  /** An open transaction is lost. */
  close(): void {
    // SQLite keeps a closed file open until its last statement is gone.
    for (const statement of this.statements.values()) statement.finalize();
    this.database.close();
  }

  private cached(sql: string): Statement {
    const statement = this.statements.get(sql) ?? new Statement(this.sqlite, this.database, sql);
    this.statements.delete(sql);
    for (const [oldSql, old] of this.statements) {
      if (this.statements.size < MAX_CACHED_STATEMENTS) break;
      this.statements.delete(oldSql);
      old.finalize();
    }
    this.statements.set(sql, statement);
    return statement;
  }
}

function unlock(sqlite: Sqlite3Static, address: string, cipher: string, key: string): Database {
  const database = new sqlite.oo1.DB(address, "c");
  try {
    // The order matters. "raw:" spares the derivation that a password needs, some 300 ms, and only an
    // exclusive lock lets the write-ahead log work without shared memory.
    // Pages have 4 KB. Smaller ones are quicker to encrypt, but the browser's files have sectors of that
    // size, and SQLite then writes every page of a sector when one has changed.
    database.exec(
      `${cipher}; PRAGMA key = 'raw:${key}'; PRAGMA page_size = 4096; PRAGMA locking_mode = exclusive`,
    );
    // A wrong key or cipher shows only when a page is read.
    database.exec("SELECT count(*) FROM sqlite_schema");
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}
