// Picking, resizing and compressing leave files in the cache. A start deletes those that are older than a day.

export { clearScratchFiles, isPickedCopy, removePickedCopy } from "./internal/files/scratch";
