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

/** -1 for a message that has been deleted. */
export function positionOf(index: readonly MediaIndexEntry[], message: MessageRef): number {
  return index.findIndex((entry) => isSameMessage(entry, message));
}

export function galleryCounter(position: number, total: number): string | undefined {
  return total > 1 ? t("gallery.counter", { index: position + 1, total }) : undefined;
}

/** What is on screen stays there. If it is gone, the next item that is left takes its place, else the last one. */
export function placeAfterDeletion(
  index: readonly MediaIndexEntry[],
  before: readonly MediaIndexEntry[],
  current: number,
): number {
  const left = new Map(index.map((entry, position) => [galleryKey(entry), position]));
  const next = before.slice(current).find((entry) => left.has(galleryKey(entry)));
  return (next && left.get(galleryKey(next))) ?? index.length - 1;
}
