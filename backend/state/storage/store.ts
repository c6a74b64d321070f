import { existsSync } from "node:fs";
import { join } from "node:path";
import { describeCrash } from "../../core/refusal";
import { SECOND_MS } from "../../core/time";
import { Mirror } from "./mirror";
import { openRowFile } from "./rowFile";

// Keeps a tree of Maps, Sets, arrays and plain records in a database, without being told of its changes.
// They report themselves (watching.ts) and become rows (mirror.ts). All changes of one turn of the event
// loop share a commit, so a method that does not await in between is saved whole or not at all.

const DATABASE_FILE = "state.db";
const SNAPSHOT_FILE = "state.bin";
const RETRY_DELAY_MS = SECOND_MS;

export interface Store {
  /** Runs `task` once all changes so far, and those of the rest of this turn, are on disk. */
  afterSaving(task: () => void): void;
  /** Saves one last time. It throws if the state ever held something that cannot be stored. */
  close(): void;
}

/** Lays what was saved in `folder` over `root`, and from then on saves every change in it. */
export function openStore(root: object, folder: string | undefined, log: (line: string) => void): Store {
  if (folder && existsSync(join(folder, SNAPSHOT_FILE))) {
    throw new Error(
      `${folder} was written by an older version and cannot be read: move it away to start anew.`,
    );
  }
  const path = folder && join(folder, DATABASE_FILE);
  const waiting: (() => void)[] = [];
  let cancelSaving: (() => void) | undefined;
  let isClosed = false;
  let fault: Error | undefined;

  function saveSoon() {
    if (cancelSaving || isClosed) return;
    const immediate = setImmediate(save);
    cancelSaving = () => clearImmediate(immediate);
  }

  function save() {
    try {
      mirror.save(file.commit);
    } catch (error) {
      // The server falls silent meanwhile: whatever it said could tell of a change that is then lost.
      log(`state not saved: ${describeCrash(error)}`);
      const timer = setTimeout(save, RETRY_DELAY_MS);
      cancelSaving = () => clearTimeout(timer);
      return;
    }
    cancelSaving = undefined;
    for (const task of waiting.splice(0)) task();
  }

  function unstorable(key: unknown) {
    fault = new Error(`The state cannot keep "${key}": only plain data, Maps and Sets belong in it.`);
    log(fault.message);
  }

  function load() {
    try {
      const file = openRowFile(path);
      return { file, mirror: new Mirror(root, file.readAll(), { changed: saveSoon, unstorable }) };
    } catch (cause) {
      throw new Error(`The server's state in ${path} cannot be read, or another server is using it.`, {
        cause,
      });
    }
  }

  const { file, mirror } = load();
  return {
    afterSaving(task) {
      waiting.push(task);
      saveSoon();
    },
    close() {
      isClosed = true;
      cancelSaving?.();
      try {
        mirror.save(file.commit);
      } finally {
        file.close();
      }
      if (fault) throw fault;
    },
  };
}
