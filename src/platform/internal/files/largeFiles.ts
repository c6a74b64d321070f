import { uuid } from "../../random";
import { createSerialQueue } from "../../serialQueue";
import type { Bytes } from "../seal";
import { jobRunner } from "../workers/jobRunner";
import { disk } from "./access";
import { fileJobs } from "./fileJobs";
import { cacheDir, resolvePath } from "./paths";

/** A file lies here until it is complete. What a killed browser leaves here is deleted at the next start. */
export const unfinishedDir = `${cacheDir}/unfinished`;

/** Each order to the worker opens the file anew, so pieces are gathered up to this size. */
const BATCH_BYTES = 2 * 1024 * 1024;

export const runFileJob = jobRunner(
  () => new Worker(new URL("./worker.ts", import.meta.url), { type: "module" }),
  fileJobs,
);

/** The blob only points to the file, so handing it to a worker costs nothing. */
export async function blobAt(path: string): Promise<Blob> {
  return (await disk.read(resolvePath(path))).blob();
}

/** The target gets all that `make` writes, or stays as it was. */
export async function makeFile<T>(target: string, make: (unfinished: string) => Promise<T>): Promise<T> {
  const path = resolvePath(target);
  const unfinished = `${unfinishedDir}/${uuid()}`;
  try {
    const result = await make(unfinished);
    await disk.move(unfinished, path);
    return result;
  } catch (error) {
    if (await disk.stat(unfinished)) await disk.remove(unfinished);
    throw error;
  }
}

export function saveBlob(from: Blob, target: string): Promise<void> {
  return makeFile(target, (to) => runFileJob("copy", { from, to }));
}

/**
 * When the pieces end in an error, the target still gets those that came before it. A size of 0 is unknown. With `append`
 * they go to the end of the file that is there.
 */
export async function savePieces(
  pieces: AsyncIterable<Bytes>,
  target: string,
  expectedBytes: number,
  { append = false } = {},
): Promise<void> {
  let batch = new Uint8Array(Math.min(expectedBytes || BATCH_BYTES, BATCH_BYTES));
  let filled = 0;

  async function flush(to: string): Promise<void> {
    const bytes = batch.subarray(0, filled);
    // Should the order fail, the buffer does not come back.
    [batch, filled] = [new Uint8Array(), 0];
    batch = new Uint8Array(await runFileJob("append", { bytes, to }, { transfer: [bytes.buffer] }));
  }

  async function gather(to: string): Promise<void> {
    for await (const piece of pieces) {
      if (filled + piece.length > batch.length) await flush(to);
      if (piece.length > batch.length) batch = new Uint8Array(piece.length);
      batch.set(piece, filled);
      filled += piece.length;
    }
  }

  async function save(to: string) {
    const outcome = await Promise.allSettled([gather(to)]);
    await flush(to);
    return outcome;
  }

  const [arrival] = await (append ? save(resolvePath(target)) : makeFile(target, save));
  if (arrival.status === "rejected") throw arrival.reason;
}

/** Adds texts to a file through the worker, a batch at a time. `close` writes the last batch. */
export function textAppender(to: string) {
  const encoder = new TextEncoder();
  let batch = new Uint8Array(BATCH_BYTES);
  let filled = 0;
  /** The worker writes from one buffer while the other is being filled. */
  let otherBuffer = Promise.resolve(new ArrayBuffer(BATCH_BYTES));

  async function flush(): Promise<void> {
    const bytes = batch.subarray(0, filled);
    [batch, filled] = [new Uint8Array(await otherBuffer), 0];
    otherBuffer = runFileJob("append", { bytes, to }, { transfer: [bytes.buffer] });
    // A failure is thrown by the next flush or by the close; until then it must not count as unhandled.
    void Promise.allSettled([otherBuffer]);
  }

  async function close(): Promise<void> {
    await flush();
    await otherBuffer;
  }

  async function write(text: string): Promise<void> {
    const { read, written } = encoder.encodeInto(text, batch.subarray(filled));
    filled += written;
    if (read === text.length) return;
    await flush();
    await write(text.slice(read));
  }

  // A write that outlasted the close would make the file anew after its owner has deleted it.
  const inTurn = createSerialQueue();
  return { write: (text: string) => inTurn(() => write(text)), close: () => inTurn(close) };
}
