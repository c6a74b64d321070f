import { setBackgroundTimer } from "../../platform/clock";
import type { SqlConnection } from "../../platform/database";
import { eraseSlice, installDeletionTriggers, nextMark } from "./queries/deletedRows";
import { mergeSearchIndex, setAutomaticMerge } from "./search/searchIndex";
import { createSql } from "./sql";

/**
 * An incoming message makes several trips to the database, and must not wait for a slice at each of them. So
 * a slice begins only after a pause in which nobody used the database, or at the latest after `MAX_PAUSES`.
 */
const SLICE_PAUSE_MS = 20;
const MAX_PAUSES = 50;
const RETRY_PAUSE_MS = 60_000;

export interface Eraser {
  /** All other work must use this connection, so that the eraser notices it and gives way. */
  connection: SqlConnection;
  /** Rows have been marked as deleted. This may be called before their transaction has committed. */
  wake(): void;
  stop(): void;
}

/** Removes the rows of deleted histories between the other writes, and goes on with what an earlier run has left. */
export async function startEraser(connection: SqlConnection, hasSearch: boolean): Promise<Eraser> {
  const sql = createSql(connection);
  let cancelTimer: (() => void) | undefined;
  let isStopped = false;
  let usesUnderWay = 0;
  let wasUsed = false;
  let needsTidying = false;
  /** The index keeps this setting, and an earlier run may have been stopped before it was changed back. */
  let isMergeOff: boolean | undefined;

  function eraseAfter(ms: number, pauses = 1): void {
    cancelTimer?.();
    if (isStopped) return;
    cancelTimer = setBackgroundTimer(() => {
      const givesWay = (wasUsed || usesUnderWay > 0) && pauses < MAX_PAUSES;
      wasUsed = false;
      if (givesWay) eraseAfter(SLICE_PAUSE_MS, pauses + 1);
      else void erase();
    }, ms);
  }

  async function noted<T>(use: Promise<T>): Promise<T> {
    usesUnderWay++;
    try {
      return await use;
    } finally {
      usesUnderWay--;
      wasUsed = true;
    }
  }

  /** One commit does both, so that no crash leaves the automatic merge off with nothing left to erase. */
  async function eraseNext(): Promise<boolean> {
    isMergeOff = await sql.atomically(async (tx) => {
      const isUnfinished = await eraseSlice(tx);
      if (hasSearch && isUnfinished !== isMergeOff) await setAutomaticMerge(tx, !isUnfinished);
      return isUnfinished;
    });
    return isMergeOff;
  }

  async function tidy(): Promise<void> {
    if (hasSearch) await mergeSearchIndex(sql);
    // Left to itself, SQLite would copy the log of three slices into the file within one commit, which then
    // takes four times as long. So the copying is a step of its own, after each slice.
    await sql.run("PRAGMA wal_checkpoint");
  }

  async function erase(): Promise<void> {
    try {
      if (needsTidying) await tidy();
      else if (!(await eraseNext())) return;
      needsTidying = !needsTidying;
      eraseAfter(SLICE_PAUSE_MS);
    } catch (error) {
      console.warn("[chat] удалённая история не стёрта, будет повтор:", error);
      eraseAfter(RETRY_PAUSE_MS);
    }
  }

  const [unfinished] = await Promise.all([nextMark(sql), installDeletionTriggers(sql)]);
  if (unfinished) eraseAfter(SLICE_PAUSE_MS);

  return {
    connection: {
      ...connection,
      execute: (statement, params) => noted(connection.execute(statement, params)),
      transaction: (run) => noted(connection.transaction(run)),
    },
    wake: () => eraseAfter(SLICE_PAUSE_MS),
    stop() {
      isStopped = true;
      cancelTimer?.();
    },
  };
}
