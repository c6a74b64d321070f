import { createReadStream, rmSync } from "node:fs";
import { link, mkdir, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { randomHex } from "../core/secrets";

/** Names become paths, so they are made by the server and never taken from a request. */
export interface BlobStore {
  /** When the pieces end in an error, or the server dies, whatever had that name stays as it was. */
  write(name: string, pieces: AsyncIterable<Uint8Array>): Promise<void>;
  read(name: string, start: number): Readable;
  copy(from: string, to: string): Promise<void>;
  remove(name: string): Promise<void>;
}

const READ_PIECE_BYTES = 512 * 1024;

export function blobsOnDisk(folder: string): BlobStore {
  const drafts = `${folder}.drafts`;
  rmSync(drafts, { recursive: true, force: true });
  return {
    async write(name, pieces) {
      const draft = join(drafts, randomHex());
      for (const dir of [folder, drafts]) await mkdir(dir, { recursive: true, mode: 0o700 });
      try {
        await writeFile(draft, pieces, { mode: 0o600, flush: true });
        await rename(draft, join(folder, name));
      } finally {
        await rm(draft, { force: true });
      }
    },
    read: (name, start) => createReadStream(join(folder, name), { start, highWaterMark: READ_PIECE_BYTES }),
    // A blob is replaced but never changed in place, so two names can share its bytes.
    copy: (from, to) => link(join(folder, from), join(folder, to)),
    remove: (name) => rm(join(folder, name), { force: true }),
  };
}

export function blobsInMemory(): BlobStore {
  const blobs = new Map<string, Buffer>();
  function bytesOf(name: string): Buffer {
    const bytes = blobs.get(name);
    if (!bytes) throw new Error(`there is no blob ${name}`);
    return bytes;
  }
  return {
    write: async (name, pieces) => void blobs.set(name, await buffer(pieces)),
    read: (name, start) => Readable.from(bytesOf(name).subarray(start)),
    copy: async (from, to) => void blobs.set(to, bytesOf(from)),
    remove: async (name) => void blobs.delete(name),
  };
}
