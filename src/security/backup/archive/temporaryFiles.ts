import { nativeCodeOf } from "../../../foundation/errors/errorMessage";
import { now } from "../../../platform/clock";
import { cacheDir, list, unlink } from "../../../platform/files";
import { uuid } from "../../../platform/random";

// While an archive is built or imported, the whole history lies in the cache in the clear.

const PREFIX = "backup-";

const inUse = new Set<string>();

/** Lends a path in the cache, and deletes its file when the work has ended, well or not. */
export async function withTemporaryFile<Result>(
  extension: "jsonl" | "enc",
  work: (path: string) => Promise<Result>,
): Promise<Result> {
  const path = `${cacheDir}/${PREFIX}${now()}-${uuid()}.${extension}`;
  inUse.add(path);
  try {
    return await work(path);
  } finally {
    await removeFile(path);
    inUse.delete(path);
  }
}

/** Deletes what a killed app has left behind. It never fails. */
export async function sweepArchiveFiles(): Promise<void> {
  const files = (await list(cacheDir).catch(warnUnlessMissing)) ?? [];
  for (const { name, path } of files) {
    if (name.startsWith(PREFIX) && !inUse.has(path)) await removeFile(path);
  }
}

/** It never fails. */
export async function removeFile(path: string): Promise<void> {
  await unlink(path).catch(warnUnlessMissing);
}

function warnUnlessMissing(error: unknown): undefined {
  if (nativeCodeOf(error) !== "ENOENT") console.warn("[backup] временный файл не удалился:", error);
}
