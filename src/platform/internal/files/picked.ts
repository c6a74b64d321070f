import { now } from "../../clock";
import { cacheDir, exists, list, unlink } from "../../files";

/** What the user picks is copied here, each file into a folder of its own. */
export const pickedDir = `${cacheDir}/picked`;

const PICKED_LIFE_MS = 24 * 60 * 60 * 1000;

export async function sweepPickedFiles(): Promise<void> {
  if (!(await exists(pickedDir))) return;
  for (const entry of await list(pickedDir)) {
    // A folder has no time of its own in the browser.
    const files = entry.isDir ? await list(entry.path) : [entry];
    if (files.every((file) => now() - file.modifiedAt > PICKED_LIFE_MS)) await unlink(entry.path);
  }
}
