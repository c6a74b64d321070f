import initSqlite, { type SAHPoolUtil } from "@evolu/sqlite-wasm";
import { wait } from "../../clock";
import { PlatformError } from "../../nativeModule";
import { createEngine, type Engine, toFailure } from "./engine";
import { gatherLog } from "./gatherLog";
import type { Answer, Request } from "./protocol";

// The worker that holds all database files of a profile, whose name it bears.

const profile = self.name;
const POOL_FOLDER = ".sqlite";
const INITIAL_CAPACITY = 12;
/** An open database takes two files of the pool, and a third while it changes its kind of journal. */
const SPARE_FILES = 6;
/** Begins the name of the file on which the library tries out the browser at every start. */
const TRIAL = ".opfs-sahpool-sync-check-";

/** The browser gives a busy worker of a page that is gone two seconds to end. */
const RELEASE_ATTEMPTS = 100;
const RELEASE_PAUSE_MS = 100;

async function touchEveryFile(entry: FileSystemHandle): Promise<void> {
  if (entry instanceof FileSystemFileHandle) return (await entry.createSyncAccessHandle()).close();
  const children: FileSystemHandle[] = [];
  for await (const child of (entry as FileSystemDirectoryHandle).values()) children.push(child);
  const touches = children.map(touchEveryFile);
  // A failure is reported only after every attempt has released its file, so that the next round does not meet
  // a lock of our own.
  await Promise.allSettled(touches);
  await Promise.all(touches);
}

/** The pool answers a failed start by deleting its folder, and the user's history with it. */
function forbidRemovalOfFolders(): void {
  const { prototype } = FileSystemDirectoryHandle;
  const { removeEntry } = prototype;
  prototype.removeEntry = async function (name, options) {
    if (options?.recursive) throw new PlatformError("SQLITE_CANTOPEN", "the database files are kept");
    return removeEntry.call(this, name);
  };
}

/** Each trial would make a new file, for which a full disk has no room. With one that stays, the chats can still be read. */
function keepTrialFile(): void {
  const { prototype } = FileSystemDirectoryHandle;
  const { getFileHandle, removeEntry } = prototype;
  prototype.getFileHandle = function (name, options) {
    return getFileHandle.call(this, name.startsWith(TRIAL) ? TRIAL + profile : name, options);
  };
  prototype.removeEntry = async function (name, options) {
    if (!name.startsWith(TRIAL)) await removeEntry.call(this, name, options);
  };
}

function gatherLogs(): void {
  const { prototype } = FileSystemFileHandle;
  const { createSyncAccessHandle } = prototype;
  prototype.createSyncAccessHandle = async function () {
    const file = await createSyncAccessHandle.call(this);
    gatherLog(file);
    return file;
  };
}

/** After a reload the previous worker may hold the files a moment longer. */
async function untilFilesAreFree(): Promise<void> {
  const root = await (await navigator.storage.getDirectory()).getDirectoryHandle(profile, { create: true });
  const folder = await root.getDirectoryHandle(POOL_FOLDER, { create: true });
  for (let attempt = 0; attempt < RELEASE_ATTEMPTS; attempt++) {
    try {
      return await touchEveryFile(folder);
    } catch (error) {
      if (!(error instanceof DOMException && error.name === "NoModificationAllowedError")) throw error;
      await wait(RELEASE_PAUSE_MS);
    }
  }
  throw new PlatformError("SQLITE_BUSY", "another page holds the database files");
}

async function start(): Promise<{ engine: Engine; pool: SAHPoolUtil }> {
  // At every start the library warns that it cannot install another file system, one that is not used.
  Object.assign(globalThis, { sqlite3ApiConfig: { warn: console.debug } });
  const [sqlite] = await Promise.all([initSqlite(), untilFilesAreFree()]);
  const vfs = `pool-${profile}`;
  const directory = `/${profile}/${POOL_FOLDER}`;
  const pool = await sqlite.installOpfsSAHPoolVfs({
    name: vfs,
    directory,
    initialCapacity: INITIAL_CAPACITY,
  });
  return { pool, engine: createEngine(sqlite, { vfs, unlink: (path) => pool.unlink(path) }) };
}

forbidRemovalOfFolders();
keepTrialFile();
gatherLogs();
let started: Awaited<ReturnType<typeof start>> | undefined;

async function serve(request: Request): Promise<Answer> {
  try {
    started ??= await start();
    const { engine, pool } = started;
    if (request.kind === "open") await pool.reserveMinimumCapacity(pool.getFileCount() + SPARE_FILES);
    return engine(request);
  } catch (error) {
    return { failure: toFailure(error) };
  }
}

let previousBatch = Promise.resolve();

self.onmessage = ({ data: requests }: MessageEvent<Request[]>) => {
  previousBatch = previousBatch.then(async () => {
    const answers: Answer[] = [];
    for (const request of requests) answers.push(await serve(request));
    self.postMessage(answers);
  });
};
