import { existsSync, readFileSync } from "node:fs";
import { deserialize, serialize } from "node:v8";
import { describeCrash } from "../core/refusal";
import { SECOND_MS } from "../core/time";
import { writeAtomically } from "../files/writeAtomically";
import { emptyState, type State } from "./state";

// The file is in V8's format rather than JSON: that keeps Maps and Sets, and writes
// an envelope which waits in fifty queues only once.

const SAVE_DELAY_MS = SECOND_MS;

export interface StateSaver {
  saveSoon(): void;
  /** Saves one last time. */
  close(): Promise<void>;
}

export function loadState(path: string): State {
  if (!existsSync(path)) return emptyState();
  try {
    // A file from before a table was added starts with that table empty.
    return { ...emptyState(), ...deserialize(readFileSync(path)) };
  } catch (cause) {
    throw new Error(`The server's state in ${path} cannot be read. Move it away to start anew.`, { cause });
  }
}

export function createStateSaver(path: string, read: () => State, log: (line: string) => void): StateSaver {
  let timer: NodeJS.Timeout | undefined;
  let lastSave = Promise.resolve();
  let closed = false;

  const save = () => writeAtomically(path, serialize(read()));

  function saveSoon() {
    if (timer || closed) return;
    timer = setTimeout(() => {
      timer = undefined;
      lastSave = lastSave.then(save).catch((error) => {
        log(`state not saved: ${describeCrash(error)}`);
        saveSoon();
      });
    }, SAVE_DELAY_MS);
  }

  async function close() {
    closed = true;
    clearTimeout(timer);
    await lastSave.then(save);
  }

  return { saveSoon, close };
}
