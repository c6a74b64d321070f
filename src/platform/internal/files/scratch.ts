import { now } from "../../clock";
import { cacheDir, exists, list, unlink } from "../../files";
import { uuid } from "../../random";
import { isNode } from "../runtime";
import { safeBaseName } from "./baseName";
import { unfinishedDir } from "./largeFiles";
import { removeSwapFiles } from "./opfsDisk";
import { parentOf, resolvePath } from "./paths";

// These are the folders of the cache into which this layer writes by itself.

export const pickedDir = `${cacheDir}/picked`;
export const imagesDir = `${cacheDir}/images`;
export const videosDir = `${cacheDir}/videos`;

const SCRATCH_DIRS = [pickedDir, imagesDir, videosDir];

export const SCRATCH_LIFE_MS = 24 * 60 * 60 * 1000;

/** Every picked file gets a folder of its own, so that two of one name never take each other's place. */
export function newPickedPath(fileName: string): string {
  return `${pickedDir}/${uuid()}/${safeBaseName(fileName)}`;
}

/** Does nothing for a path that is not the picker's copy: the user's own files are never ours to delete. */
export async function removePickedCopy(path: string): Promise<void> {
  const folder = parentOf(resolvePath(path));
  if (parentOf(folder) === pickedDir) await removeIfPresent(folder);
}

/** Deletes every picked copy, resized picture and compressed video, whatever its age. */
export async function clearScratchFiles(): Promise<void> {
  await Promise.all(SCRATCH_DIRS.map(removeIfPresent));
}

async function removeIfPresent(path: string): Promise<void> {
  if (await exists(path)) await unlink(path);
}

/** Must run before the app does, while nothing is being written. */
export async function sweepScratchFiles(): Promise<void> {
  await Promise.all([
    ...SCRATCH_DIRS.map(removeOldEntries),
    removeIfPresent(unfinishedDir),
    isNode ? undefined : removeSwapFiles(cacheDir),
    removeCipherFiles(),
  ]);
}

/** These are the two sides of a transfer that a reload has cut off. It begins anew, so they are of no use. */
async function removeCipherFiles(): Promise<void> {
  for (const { name, path } of await list(cacheDir)) if (/\.(enc|dec)$/.test(name)) await unlink(path);
}

async function removeOldEntries(dir: string): Promise<void> {
  if (!(await exists(dir))) return;
  for (const entry of await list(dir)) {
    // A folder has no time of its own in the browser.
    const files = entry.isDir ? await list(entry.path) : [entry];
    if (files.every((file) => now() - file.modifiedAt > SCRATCH_LIFE_MS)) await unlink(entry.path);
  }
}
