import type { Sqlite3Static } from "@evolu/sqlite-wasm";
import { PlatformError } from "../../nativeModule";
import { messageOf, toPlatformError } from "../errors";
import { OpenFile } from "./openFile";
import type { Answer, Failure, Request, Results } from "./protocol";

/** Where the files lie. */
export interface Volume {
  vfs: string;
  /** A file that is not there is fine. */
  unlink(path: string): void;
}

/** Serves one request, at once, and never throws. */
export type Engine = (request: Request) => Answer;

/** The database comes last, so that an interrupted deletion never leaves a log for a later file to find. */
const FILE_ENDINGS = ["-wal", "-journal", ""];

export function toFailure(error: unknown): Failure {
  const message = messageOf(error);
  // The library begins its messages with the name of the result; an extended one is cut to its family.
  const result = /^SQLITE_[A-Z]+/.exec(message)?.[0] ?? "SQLITE_ERROR";
  return { code: toPlatformError(error, result).code, message };
}

export function createEngine(sqlite: Sqlite3Static, volume: Volume): Engine {
  const files = new Map<number, OpenFile>();
  let lastHandle = 0;

  function serve(request: Request): Results[keyof Results] {
    if (request.kind === "start") return;
    if (request.kind === "open") {
      const address = `file:/${request.file}?vfs=multipleciphers-${volume.vfs}`;
      files.set(++lastHandle, new OpenFile(sqlite, address, request.key));
      return lastHandle;
    }
    if (request.kind === "delete") {
      for (const ending of FILE_ENDINGS) volume.unlink(`/${request.file}${ending}`);
      return;
    }
    const file = files.get(request.handle);
    if (request.kind === "execute") {
      if (!file) throw new PlatformError("SQLITE_MISUSE", "the database is closed");
      // After some failures, a full disk for one, SQLite rolls back by itself. What the caller sends next
      // would then be committed alone.
      if (request.role !== "alone" && !file.isInTransaction) {
        throw new PlatformError("SQLITE_ABORT", "the transaction was rolled back");
      }
      try {
        return file.execute(request.sql, request.params);
      } catch (error) {
        if (request.role === "posted" && file.isInTransaction) file.execute("ROLLBACK");
        throw error;
      }
    }
    if (request.kind === "close") {
      files.delete(request.handle);
      file?.close();
    } else if (file?.isInTransaction) {
      file.execute("ROLLBACK");
    }
  }

  return (request) => {
    try {
      return { result: serve(request) };
    } catch (error) {
      return { failure: toFailure(error) };
    }
  };
}
