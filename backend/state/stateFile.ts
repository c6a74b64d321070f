import { existsSync, readFileSync } from "node:fs";
import { deserialize, serialize } from "node:v8";
import { describeCrash } from "../core/refusal";
import { SECOND_MS } from "../core/time";
import { writeAtomically } from "../files/writeAtomically";
import { emptyState, type State } from "./state";

// The file is in V8's format rather than JSON: that keeps Maps and Sets, and writes
// an envelope which waits in fifty queues only once.

const MIN_SAVE_DELAY_MS = SECOND_MS;
/** Encoding holds up every request, so a large state is saved less often. */
const MAX_SHARE_OF_TIME = 0.05;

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
  let delayMs = MIN_SAVE_DELAY_MS;

  function save() {
    const startedAt = performance.now();
    const bytes = serialize(read());
    delayMs = Math.max(MIN_SAVE_DELAY_MS, (performance.now() - startedAt) / MAX_SHARE_OF_TIME);
    return writeAtomically(path, bytes);
  }

  function saveSoon() {
    if (timer || closed) return;
    timer = setTimeout(() => {
      timer = undefined;
      lastSave = lastSave.then(save).catch((error) => {
        log(`state not saved: ${describeCrash(error)}`);
        saveSoon();
      });
    }, delayMs);
  }

  async function close() {
    closed = true;
    clearTimeout(timer);
    await lastSave.then(save);
  }

  return { saveSoon, close };
}
