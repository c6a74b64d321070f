import type { SqlConnection, SqlResult, SqlRunner, SqlTransaction } from "../../platform/database";

export type SqlRow = SqlResult["rows"][number];
export type SqlValue = SqlRow[string];

/** An absent value is bound as NULL. */
export type SqlParams = readonly (SqlValue | undefined)[];

/** A piece of a statement with the values of its placeholders. */
export interface SqlFragment {
  text: string;
  params: SqlParams;
}

/** The ways in which a statement is run, over a connection or inside a transaction. */
export interface Sql {
  run(statement: string, params?: SqlParams): Promise<void>;
  /** Like `run`, but within a transaction it completes at once, and its failure fails the transaction. */
  post(statement: string, params?: SqlParams): Promise<void>;
  /** Runs the statements in order in one round trip; one that fails does not keep the next from running. */
  runAll(statements: readonly string[]): Promise<void>;
  /** Completes with the number of rows that the statement changed. */
  change(statement: string, params: SqlParams): Promise<number>;
  all<T>(read: (row: SqlRow) => T, statement: string, params?: SqlParams): Promise<T[]>;
  first<T>(read: (row: SqlRow) => T, statement: string, params?: SqlParams): Promise<T | null>;
  /** The first column of the first row; null also when there is no row. */
  number(statement: string, params?: SqlParams): Promise<number | null>;
  /** Opens a transaction, or joins the one that is open. `work` must use only the `Sql` that it is given. */
  atomically<T>(work: (sql: Sql) => Promise<T>): Promise<T>;
}

const bound = (params: SqlParams) => params.map((value) => value ?? null);

export function createSql(runner: SqlConnection | SqlTransaction | SqlRunner): Sql {
  const execute = (statement: string, params: SqlParams = []) => runner.execute(statement, bound(params));

  const sql: Sql = {
    async run(statement, params) {
      await execute(statement, params);
    },
    async post(statement, params = []) {
      if ("post" in runner) runner.post(statement, bound(params));
      else await execute(statement, params);
    },
    async runAll(statements) {
      await Promise.all(statements.map((statement) => execute(statement)));
    },
    async change(statement, params) {
      return (await execute(statement, params)).rowsAffected;
    },
    async all(read, statement, params) {
      return (await execute(statement, params)).rows.map((row) => read(row));
    },
    async first(read, statement, params) {
      const [row] = (await execute(statement, params)).rows;
      return row ? read(row) : null;
    },
    async number(statement, params) {
      const value = await sql.first((row) => Object.values(row)[0], statement, params);
      return typeof value === "number" ? value : null;
    },
    async atomically<T>(work: (sql: Sql) => Promise<T>) {
      if (!("transaction" in runner)) return work(sql);
      let result: T | undefined;
      await runner.transaction(async (tx) => {
        result = await work(createSql(tx));
      });
      // The result is set by now, because a transaction completes only after its function has.
      return result as T;
    },
  };
  return sql;
}

/** "?, ?, ?" for three values. */
export function placeholders(values: readonly unknown[]): string {
  return values.map(() => "?").join(", ");
}

/** This keeps a statement well within SQLite's limit of 32766 parameters. */
export const ROWS_PER_INSERT = 500;

/** "(?, ?), (?, ?)" for two rows of two values. */
export function valueRows(rows: readonly SqlParams[]): SqlFragment {
  return { text: rows.map((row) => `(${placeholders(row)})`).join(", "), params: rows.flat() };
}

/**
 * Gives "a = ?, b = ?" for the columns that are not undefined; `null` counts as a value. The names must not
 * come from outside.
 */
export function assignments(columns: Record<string, SqlValue | undefined>): SqlFragment {
  const given = Object.entries(columns).filter(([, value]) => value !== undefined);
  return { text: given.map(([name]) => `${name} = ?`).join(", "), params: given.map(([, value]) => value) };
}

export function columnNames(sql: Sql, table: string): Promise<string[]> {
  return sql.all((row) => String(row.name), `PRAGMA table_info(${table})`);
}
