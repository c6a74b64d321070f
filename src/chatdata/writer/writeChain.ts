import { quietly } from "../../foundation/async/quietly";
import { createSerialQueue } from "../../platform/serialQueue";
import type { ChatDb } from "../db/chatDb";

/** Runs one task at a time, each on the database that was open when it was enqueued. */
export function createWriteChain(openDb: () => Promise<ChatDb>) {
  const queue = createSerialQueue();

  /** Adds no transaction and no notification. A failure is logged, and is the caller's as well. */
  function enqueue<T>(name: string, task: (db: ChatDb) => T | Promise<T>): Promise<T> {
    // Taken at once: by its turn another account may have signed in. A database that was closed meanwhile refuses.
    const db = openDb();
    void quietly(db);
    return queue(async () => {
      try {
        return await task(await db);
      } catch (error) {
        console.warn(`[chat] запись в БД (${name}) не удалась:`, error);
        throw error;
      }
    });
  }

  /**
   * A write, then its notification. That comes after the commit, so the screen never shows what is not stored,
   * and within the same turn, so notifications keep the order of the commits.
   */
  function store<T>(
    name: string,
    write: (db: ChatDb) => Promise<T>,
    notify?: (result: T) => void,
  ): Promise<T> {
    return enqueue(name, async (db) => {
      const result = await write(db);
      try {
        notify?.(result);
      } catch (error) {
        console.warn(`[chat] модель чтения (${name}) упала:`, error);
      }
      return result;
    });
  }

  /** All that `work` writes is stored, or nothing. */
  function commit<T>(
    name: string,
    work: (db: ChatDb) => Promise<T>,
    notify?: (result: T) => void,
  ): Promise<T> {
    return store(name, (db) => db.inTransaction(work), notify);
  }

  /** Several reads see one state between two writes, with everything that was enqueued before. */
  function between<T>(read: () => Promise<T>): Promise<T> {
    return queue(read);
  }

  /** Completes, and never fails, once everything that was enqueued before has finished. */
  function idle(): Promise<void> {
    return queue(() => undefined);
  }

  return { enqueue, store, commit, between, idle };
}
