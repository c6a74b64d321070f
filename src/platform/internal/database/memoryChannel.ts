import type initSqlite from "@evolu/sqlite-wasm";
import { uuid } from "../../random";
import { unlessFailing } from "../failures";
import { onKill, whileAlive } from "../lifetime";
import { nodeRequire } from "../node";
import { keptInProcess, phoneMemory } from "../phoneMemory";
import { storageFaults } from "../storage/faults";
import { createEngine, type Engine } from "./engine";
import type { Answer, Channel, Failure, Request } from "./protocol";

// In Node one SQLite serves every phone of the process, from files in its own memory.

interface MemoryFile {
  /** What the file is called among those of all phones. */
  file: string;
  engine: Engine;
  /** Of the connection that was opened last. */
  handle?: number;
}

const CHANGES_ROWS = /^\s*(INSERT|UPDATE|DELETE|REPLACE)\b/;

const memoryFiles = () => phoneMemory<MemoryFile>("databases");

async function startEngine(): Promise<Engine> {
  const library: { default: typeof initSqlite } = nodeRequire()("@evolu/sqlite-wasm");
  const sqlite = await library.default();
  const unlink = sqlite.wasm.xWrap("sqlite3__wasm_vfs_unlink", "int", ["sqlite3_vfs*", "string"]);
  return createEngine(sqlite, { vfs: "unix-none", unlink: (path) => unlink(0, path) });
}

function disconnect({ engine, handle }: MemoryFile): void {
  if (handle !== undefined) engine({ kind: "close", handle });
}

function fail(engine: Engine, request: Request, failure: Failure): Answer {
  // SQLite undoes a transaction even where it reports an error of the rollback.
  if (request.kind === "rollback" || (request.kind === "execute" && request.role === "posted"))
    engine({ kind: "rollback", handle: request.handle });
  return { failure };
}

const nameOf = (request: Request) =>
  `database ${request.kind === "execute" ? request.sql.replace(/\s+/g, " ").trim() : request.kind}`;

function serve(engine: Engine, request: Request): Answer {
  if (storageFaults.databaseFull && request.kind === "execute" && CHANGES_ROWS.test(request.sql)) {
    return fail(engine, request, { code: "SQLITE_FULL", message: "database or disk is full" });
  }
  if (request.kind !== "open" && request.kind !== "delete") return engine(request);
  const stored = memoryFiles().get(request.file) ?? { file: uuid(), engine };
  memoryFiles().set(request.file, stored);
  // One app never has a file open twice: a connection found here is that of the app before a restart.
  disconnect(stored);
  const answer = engine({ ...request, file: stored.file });
  if ("result" in answer && typeof answer.result === "number") {
    const handle = answer.result;
    stored.handle = handle;
    onKill(() => engine({ kind: "close", handle }));
  }
  return answer;
}

export function memoryChannel(): Channel {
  let loading: Promise<Engine> | undefined;
  return async (request) => {
    loading ??= keptInProcess("sqlite", startEngine);
    const engine = await loading;
    return whileAlive(() =>
      unlessFailing(
        nameOf(request),
        () => serve(engine, request),
        () => fail(engine, request, { code: "SQLITE_IOERR", message: "disk I/O error" }),
      ),
    );
  };
}

export function deleteMemoryDatabases(): void {
  for (const stored of memoryFiles().values()) {
    disconnect(stored);
    stored.engine({ kind: "delete", file: stored.file });
  }
}
