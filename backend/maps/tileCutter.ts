import { createRequire } from "node:module";
import { Worker } from "node:worker_threads";

export interface TileAddress {
  z: number;
  x: number;
  y: number;
}

/** Reading the world takes seconds, so it is done in a thread of its own, and only once a map is asked for. */
export interface TileCutter {
  warmUp(): void;
  cut(address: TileAddress): Promise<Buffer>;
  stop(): Promise<void>;
}

export function createTileCutter(): TileCutter {
  /** The thread answers in the order in which it was asked. */
  const waiting: { resolve(tile: Buffer): void; reject(error: unknown): void }[] = [];
  let worker: Worker | undefined;

  function startWorker(): Worker {
    // The name is one of package.json's "imports", which lead to the file from the sources and from a bundle alike.
    const started = new Worker(createRequire(import.meta.url).resolve("#tile-worker"), { execArgv: [] });
    let failure: unknown = new Error("the tile thread has stopped");
    started.on("message", (tile: Uint8Array) => waiting.shift()?.resolve(Buffer.from(tile)));
    started.on("error", (error) => {
      failure = error;
    });
    started.on("exit", () => {
      worker = undefined;
      for (const { reject } of waiting.splice(0)) reject(failure);
    });
    return started;
  }

  const running = () => (worker ??= startWorker());

  return {
    warmUp: () => void running(),
    cut: (address) =>
      new Promise((resolve, reject) => {
        running().postMessage(address);
        waiting.push({ resolve, reject });
      }),
    stop: async () => void (await worker?.terminate()),
  };
}
