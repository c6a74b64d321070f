import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { writeAtomically } from "./writeAtomically";

/** Names become paths, so they are made by the server and never taken from a request. */
export interface BlobStore {
  write(name: string, bytes: Buffer): Promise<void>;
  read(name: string): Promise<Buffer | undefined>;
  remove(name: string): Promise<void>;
}

export function blobsOnDisk(folder: string): BlobStore {
  return {
    write: (name, bytes) => writeAtomically(join(folder, name), bytes),
    read: (name) => readFile(join(folder, name)),
    remove: (name) => rm(join(folder, name), { force: true }),
  };
}

export function blobsInMemory(): BlobStore {
  const blobs = new Map<string, Buffer>();
  return {
    write: async (name, bytes) => void blobs.set(name, bytes),
    read: async (name) => blobs.get(name),
    remove: async (name) => void blobs.delete(name),
  };
}
