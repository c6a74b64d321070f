import { addrKey, isSameMessage, type MediaIndexEntry, type MessageRef } from "../../chatdata/model/message";
import { t } from "../../foundation/i18n/translate";

/** Rows that are loaded on each side of the page on screen. */
export const GALLERY_RADIUS = 8;

/** Positions from the first up to, but not including, the second. */
export type GalleryRange = [from: number, to: number];

export const galleryKey = addrKey;

export function galleryRange(center: number, length: number, radius = GALLERY_RADIUS): GalleryRange {
  if (length <= 0) return [0, 0];
  const held = Math.min(Math.max(center, 0), length - 1);
  return [Math.max(0, held - radius), Math.min(length, held + radius + 1)];
}

export function missingDbIds(
  index: readonly MediaIndexEntry[],
  range: GalleryRange,
  loadedKeys: Pick<ReadonlySet<string>, "has">,
): number[] {
  return index
    .slice(...range)
    .filter((entry) => !loadedKeys.has(galleryKey(entry)))
    .map(({ dbId }) => dbId);
}

/** A message that is not in the index opens the gallery at its oldest item. */
export function galleryStartIndex(index: readonly MediaIndexEntry[], start: MessageRef): number {
  return Math.max(
    0,
    index.findIndex((entry) => isSameMessage(entry, start)),
  );
}

export function galleryCounter(position: number, total: number): string | undefined {
  return total > 1 ? t("gallery.counter", { index: position + 1, total }) : undefined;
}

/** -1 when nothing is left. `total` still counts the removed item. */
export function indexAfterRemoval(position: number, total: number): number {
  return Math.min(position, total - 2);
}

/** The user may have swiped on while a deletion was sent; the item that is on screen then stays there. */
export function currentAfterRemoval(current: number, removed: number, total: number): number {
  if (removed === current) return indexAfterRemoval(current, total);
  return removed < current ? current - 1 : current;
}
