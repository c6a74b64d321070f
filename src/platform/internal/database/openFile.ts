import type { Database, Sqlite3Static } from "@evolu/sqlite-wasm";
import type { SqlValue, Table } from "./protocol";
import { Statement } from "./statement";

/** Room for every fixed query of the app, and for those whose text varies with the length of a list. */
const MAX_CACHED_STATEMENTS = 256;

/** Some pragmas do their work while they are prepared, and a change of the schema runs only once. */
const WORTH_CACHING = /^\s*(select|insert|update|delete|replace|with|begin|commit)\b/i;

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
    this.database = new sqlite.oo1.DB(address, "c");
    try {
      // The order matters. "raw:" spares the derivation that a password needs, some 300 ms, and only an
      // exclusive lock lets the write-ahead log work without shared memory.
      // Pages keep their 4 KB. Smaller ones are quicker to encrypt, but the browser's files have sectors of
      // that size, and SQLite then writes every page of a sector when one has changed.
      this.database.exec(
        `PRAGMA cipher = 'sqlcipher'; PRAGMA legacy = 4; PRAGMA key = 'raw:${key}'; PRAGMA locking_mode = exclusive`,
      );
      // A wrong key shows only when a page is read.
      this.database.exec("SELECT count(*) FROM sqlite_schema");
    } catch (error) {
      this.database.close();
      throw error;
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

  /** Finalizes the statements too. An open transaction is lost. */
  close(): void {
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
