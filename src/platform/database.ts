import { lockFile } from "./internal/database/fileLocks";
import { memoryChannel } from "./internal/database/memoryChannel";
import type { Request, Results, SqlValue, StatementRole, Table } from "./internal/database/protocol";
import { workerChannel } from "./internal/database/workerChannel";
import { isNode } from "./internal/runtime";
import { PlatformError } from "./nativeModule";
import { createSerialQueue } from "./serialQueue";

export type { SqlValue };

export interface SqlResult {
  rows: Record<string, SqlValue>[];
  rowsAffected: number;
}

export interface SqlRunner {
  /** One statement. A failure has SQLite's name for it as its code, such as "SQLITE_CONSTRAINT". */
  execute(sql: string, params?: readonly SqlValue[]): Promise<SqlResult>;
}

export interface SqlTransaction extends SqlRunner {
  /**
   * A statement whose answer nobody waits for, which saves a round trip. It runs in its order, and when it
   * fails, so does the transaction.
   */
  post(sql: string, params?: readonly SqlValue[]): void;
}

export interface SqlConnection extends SqlRunner {
  /**
   * Settles after the commit or the rollback. Everybody else waits meanwhile, lest a stranger's write be
   * rolled back with it: so `run` must use `tx` alone, or it waits for itself.
   */
  transaction(run: (tx: SqlTransaction) => Promise<void>): Promise<void>;
  close(): Promise<void>;
  /** Closes and removes the file. */
  delete(): Promise<void>;
}

const channel = isNode ? memoryChannel() : workerChannel();

async function ask<R extends Request>(request: R): Promise<Results[R["kind"]]> {
  const answer = await channel(request);
  if ("failure" in answer) throw new PlatformError(answer.failure.code, answer.failure.message);
  return answer.result as Results[R["kind"]];
}

function toResult({ columns, values, rowsAffected }: Table): SqlResult {
  const rows: SqlResult["rows"] = [];
  // An object that gets dozens of members one by one becomes a slow dictionary; the copy of a whole one does not.
  const blank: Record<string, SqlValue> = Object.fromEntries(columns.map((column) => [column, null]));
  for (let next = 0; next < values.length; ) {
    const row = { ...blank };
    for (const column of columns) row[column] = values[next++] ?? null;
    rows.push(row);
  }
  return { rows, rowsAffected };
}

async function execute(handle: number, sql: string, params: readonly SqlValue[], role: StatementRole) {
  return toResult(await ask({ kind: "execute", handle, sql, params, role }));
}

const transactionOver = () => new PlatformError("SQLITE_MISUSE", "the transaction is over");

async function runTransaction(handle: number, run: (tx: SqlTransaction) => Promise<void>): Promise<void> {
  let isOver = false;
  /** The statements after a failed post are refused too, but the caller is told the post's own error. */
  let postFailure: unknown;
  const tx: SqlTransaction = {
    async execute(sql, params = []) {
      if (isOver) throw transactionOver();
      return execute(handle, sql, params, "awaited");
    },
    post(sql, params = []) {
      if (isOver) throw transactionOver();
      execute(handle, sql, params, "posted").catch((error: unknown) => {
        postFailure ??= error;
      });
    },
  };
  const work = async () => {
    try {
      await run(tx);
    } finally {
      isOver = true;
    }
  };
  try {
    // The work does not wait for BEGIN, which saves a round trip: should that fail, so do its statements.
    await Promise.all([execute(handle, "BEGIN", [], "alone"), work()]);
    await execute(handle, "COMMIT", [], "awaited");
  } catch (error) {
    isOver = true;
    await ask({ kind: "rollback", handle });
    throw postFailure ?? error;
  }
}

function connection(name: string, handle: number, unlock: () => void): SqlConnection {
  const inTurn = createSerialQueue();
  let isOpen = true;

  async function closeAnd(finish?: () => Promise<void>): Promise<void> {
    isOpen = false;
    try {
      await ask({ kind: "close", handle });
      await finish?.();
    } finally {
      unlock();
    }
  }

  return {
    async execute(sql, params = []) {
      // The turn ends as soon as the statement has been sent, so that many statements can share one message to
      // the worker.
      const { result } = await inTurn(async () => ({ result: execute(handle, sql, params, "alone") }));
      return result;
    },
    transaction: (run) => inTurn(() => runTransaction(handle, run)),
    close: () => inTurn(() => closeAnd()),
    // After the close another connection may have opened the file, so a closed handle must not delete it.
    delete: () =>
      inTurn(() => (isOpen ? closeAnd(() => ask({ kind: "delete", file: name })) : deleteDatabase(name))),
  };
}

/**
 * Starting the worker, compiling SQLite and making its files take longer than all the rest of a first open,
 * and need no key. After a failure here the first open tries again, and reports it.
 */
export function warmUpDatabase(): void {
  void channel({ kind: "start" });
}

/**
 * Opens an encrypted file, or makes it. The key is 64 hex digits; a wrong one fails with "SQLITE_NOTADB".
 * A file has one connection at a time: a second open waits for the close.
 *
 * Set `journal_mode = WAL` before the first write. In the browser SQLite takes a rollback journal that a
 * crash has left for one in use, and does not play it back.
 */
export async function openDatabase({ name, key }: { name: string; key: string }): Promise<SqlConnection> {
  // Both become part of a text that SQLite parses.
  checkName(name);
  if (!/^[0-9a-f]{64}$/i.test(key)) throw new PlatformError("EINVAL", "a database key has 64 hex digits");
  const unlock = await lockFile(name);
  try {
    return connection(name, await ask({ kind: "open", file: name, key }), unlock);
  } catch (error) {
    unlock();
    throw error;
  }
}

/** Needs no key, so a file that no longer opens can be removed too. Waits for the close; a missing file is fine. */
export async function deleteDatabase(name: string): Promise<void> {
  checkName(name);
  const unlock = await lockFile(name);
  await ask({ kind: "delete", file: name }).finally(unlock);
}

function checkName(name: string): void {
  if (!/^\w[\w.-]*$/.test(name)) throw new PlatformError("EINVAL", `"${name}" is no name for a database`);
}
