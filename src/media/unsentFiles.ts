// Recordings, edits and picked copies lie in the cache, unencrypted, while a screen works with them. The screen
// deletes what it does not send, but a reload ends it without notice. What is sent moves to its account's own files.

import { moveReplacing, unsentDir } from "../chatdata/files/mediaDirectory";
import { launchedAt } from "../platform/clock";
import { cacheDir, exists, type FileInfo, list } from "../platform/files";
import { uuid } from "../platform/random";
import { clearScratchFiles, isPickedCopy, removePickedCopy } from "../platform/scratchFiles";
import { removeTemp } from "./mediaFiles";
import type { MediaBatchItem } from "./queue/sendBatch";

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

/**
 * Hands the item's file to the queue. The user's own file stays where it is, and is copied later. Never fails: a
 * file that cannot be moved is sent from where it lies.
 */
export async function takeForSending(item: MediaBatchItem): Promise<MediaBatchItem> {
  try {
    if (!item.pick.tempSource && !isPickedCopy(item.srcPath)) return item;
    const srcPath = `${await unsentDir()}/${uuid()}`;
    await moveReplacing(item.srcPath, srcPath);
    return { ...item, srcPath, pick: { ...item.pick, tempSource: true } };
  } catch (error) {
    console.warn("[media] файл не передан очереди:", error);
    return item;
  }
}

/** Undoes `takeForSending` for the screen that sent the item, which may try again. Never fails. */
export async function giveBack(taken: MediaBatchItem, item: MediaBatchItem): Promise<void> {
  await moveReplacing(taken.srcPath, item.srcPath).catch((error) =>
    console.warn("[media] файл не возвращён из очереди:", error),
  );
}

/** Deletes what earlier runs have left: no screen works with it any more, and no row of the queue waits for it. */
export async function sweepUnsentFiles(queuedPaths: readonly string[]): Promise<void> {
  const folder = await unsentDir();
  const waiting = (await exists(folder)) ? await list(folder) : [];
  for (const { path, modifiedAt } of [...waiting, ...(await recordingsAndEdits())]) {
    if (modifiedAt < launchedAt() && !queuedPaths.includes(path)) await removeTemp(path);
  }
  await clearScratchFiles(launchedAt(), queuedPaths);
}

/** Only the account that leaves can have files in the cache: what others have sent lies among their own files. */
export async function clearUnsentFiles(): Promise<void> {
  for (const { path } of await recordingsAndEdits()) await removeTemp(path);
  await clearScratchFiles();
}
