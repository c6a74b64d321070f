// Picking, resizing and compressing leave files in the cache. A start deletes those that are older than a day.

export { clearScratchFiles, removePickedCopy, SCRATCH_LIFE_MS } from "./internal/files/scratch";
