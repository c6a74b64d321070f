import { now } from "../../clock";
import { cacheDir, exists, list, unlink } from "../../files";
import { uuid } from "../../random";
import { safeBaseName } from "./baseName";
import { unfinishedDir } from "./largeFiles";
import { parentOf, resolvePath } from "./paths";

// These are the folders of the cache into which this layer writes by itself.

export const pickedDir = `${cacheDir}/picked`;
export const imagesDir = `${cacheDir}/images`;
export const videosDir = `${cacheDir}/videos`;

const SCRATCH_DIRS = [pickedDir, imagesDir, videosDir];

const SCRATCH_LIFE_MS = 24 * 60 * 60 * 1000;

/** Every picked file gets a folder of its own, so that two of one name never take each other's place. */
export function newPickedPath(fileName: string): string {
  return `${pickedDir}/${uuid()}/${safeBaseName(fileName)}`;
}

/** False for the user's own files, which are never ours to move or delete. */
export function isPickedCopy(path: string): boolean {
  return parentOf(parentOf(resolvePath(path))) === pickedDir;
}

export async function removePickedCopy(path: string): Promise<void> {
  if (isPickedCopy(path)) await removeIfPresent(parentOf(resolvePath(path)));
}

/** Deletes the picked copies, resized pictures and compressed videos that are older than `writtenBefore`. */
export async function clearScratchFiles(
  writtenBefore = Number.POSITIVE_INFINITY,
  except: readonly string[] = [],
): Promise<void> {
  for (const dir of SCRATCH_DIRS) {
    if (!(await exists(dir))) continue;
    for (const entry of await list(dir)) {
      // A folder has no time of its own in the browser.
      const files = entry.isDir ? await list(entry.path) : [entry];
      if (files.every((file) => file.modifiedAt < writtenBefore && !except.includes(file.path)))
        await unlink(entry.path);
    }
  }
}

async function removeIfPresent(path: string): Promise<void> {
  if (await exists(path)) await unlink(path);
}

/** Must run before the app does, while nothing is being written. */
export async function sweepScratchFiles(): Promise<void> {
  await Promise.all([
    clearScratchFiles(now() - SCRATCH_LIFE_MS),
    removeIfPresent(unfinishedDir),
    removeCipherFiles(),
  ]);
}

/** These are the two sides of a transfer that a reload has cut off. It begins anew, so they are of no use. */
async function removeCipherFiles(): Promise<void> {
  for (const { name, path } of await list(cacheDir)) if (/\.(enc|dec)$/.test(name)) await unlink(path);
}
