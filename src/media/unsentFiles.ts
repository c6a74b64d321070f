// Recordings, edits and picked copies lie in the cache, unencrypted, until the send queue has made its own copy.
// Their owners delete them, but a reload ends an owner without notice.

import { now } from "../platform/clock";
import { cacheDir, type FileInfo, list } from "../platform/files";
import { clearScratchFiles, removePickedCopy, SCRATCH_LIFE_MS } from "../platform/scratchFiles";
import { removeTemp } from "./mediaFiles";

const RECORDING_OR_EDIT = /^(voice-.+\.m4a|(videonote|mood)-.+\.mp4|videonote-rec|photo-edit-\d+\.jpg)$/;

async function recordingsAndEdits(): Promise<FileInfo[]> {
  const entries = (await list(cacheDir)).filter(({ name }) => RECORDING_OR_EDIT.test(name));
  return (await Promise.all(entries.map((entry) => (entry.isDir ? list(entry.path) : entry)))).flat();
}

/** Never fails, and leaves alone a file that is not the picker's copy. */
export async function discardPickedCopy(path: string): Promise<void> {
  await removePickedCopy(path).catch((error) =>
    console.warn("[media] копия выбранного файла не удалена:", error),
  );
}

/** A younger file may wait in the queue of an account that is signed out, which cannot be asked. */
export async function sweepUnsentFiles(queuedPaths: readonly string[]): Promise<void> {
  for (const { path, modifiedAt } of await recordingsAndEdits()) {
    if (now() - modifiedAt > SCRATCH_LIFE_MS && !queuedPaths.includes(path)) await removeTemp(path);
  }
}

/** Nothing tells whose these files are, so a wipe takes them all. */
export async function clearUnsentFiles(): Promise<void> {
  for (const { path } of await recordingsAndEdits()) await removeTemp(path);
  await clearScratchFiles();
}
