import { setBackgroundTimer } from "../../platform/clock";
import type { SqlConnection } from "../../platform/database";
import { eraseSlice, installDeletionTriggers, nextMark } from "./queries/deletedRows";
import { createSql } from "./sql";

/** An incoming message makes several trips to the database. In this pause it makes them all. */
const SLICE_PAUSE_MS = 50;
const RETRY_PAUSE_MS = 60_000;

export interface Eraser {
  /** Rows have been marked as deleted. This may be called before their transaction has committed. */
  wake(): void;
  stop(): void;
}

/** Removes the rows of deleted histories between the other writes, and goes on with what an earlier run has left. */
export async function startEraser(connection: SqlConnection): Promise<Eraser> {
  const sql = createSql(connection);
  let cancelTimer: (() => void) | undefined;
  let isStopped = false;

  function eraseAfter(ms: number): void {
    cancelTimer?.();
    if (!isStopped) cancelTimer = setBackgroundTimer(() => void erase(), ms);
  }

  async function erase(): Promise<void> {
    try {
      if (await eraseSlice(sql)) eraseAfter(SLICE_PAUSE_MS);
    } catch (error) {
      console.warn("[chat] удалённая история не стёрта, будет повтор:", error);
      eraseAfter(RETRY_PAUSE_MS);
    }
  }

  const [unfinished] = await Promise.all([nextMark(sql), installDeletionTriggers(sql)]);
  if (unfinished) eraseAfter(SLICE_PAUSE_MS);

  return {
    wake: () => eraseAfter(SLICE_PAUSE_MS),
    stop() {
      isStopped = true;
      cancelTimer?.();
    },
  };
}
