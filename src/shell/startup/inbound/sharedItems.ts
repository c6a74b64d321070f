/*
 * Turns one file offered by another app into an attachment that the composer can hold. The file is
 * copied, the scheme is stripped from the copy's address, and the MIME type decides how it is
 * sent. Failures end as undefined, so a caller can go on with the next file.
 */
import { stripFileScheme } from "../../../chatdata/files/fileScheme";
import { diagLog } from "../../../foundation/diagnostics/diagLog";
import { errorMessageOf } from "../../../foundation/errors/errorMessage";
import { extForMime } from "../../../media/mediaFiles";
import { now } from "../../../platform/clock";
import { keepLocalCopy } from "../../../platform/documents";
import type { PendingAttachment } from "../../../thread/composer/pendingAttachment";

export interface SharedItem {
  uri: string;
  mime: string;
  /**
   * May be absent; the size check then lets the item pass.
   */
  size?: number;
  fileName?: string;
}

export function mediaKindForShareMime(mime: string): PendingAttachment["mediaKind"] {
  // Compressed as a photo, it would stop moving.
  if (mime === "image/gif") return "file";
  if (mime.startsWith("image/")) return "photo";
  if (mime.startsWith("video/")) return "video";
  return mime.startsWith("audio/") ? "audio" : "file";
}

/** Copies another app's file into the cache. A failure is logged and gives undefined. */
export async function copySharedItem(item: SharedItem): Promise<PendingAttachment | undefined> {
  const { uri, mime, size, fileName } = item;
  const startedAt = now();
  try {
    // A missing or empty name is replaced by one made from the start time, for the copy only. The
    // attachment returned below keeps fileName as it was given.
    const copy = await keepLocalCopy({
      uri,
      fileName: fileName || `share-${startedAt}.${extForMime(mime)}`,
    });
    // keepLocalCopy can report an error in its result; throwing it here sends it through the same
    // logging as a rejection.
    if (copy.status === "error") throw new Error(copy.copyError);
    diagLog("share", `скопировано ${mime} ${size ?? "?"} за ${now() - startedAt} мс`);
    const srcPath = stripFileScheme(copy.localUri);
    return { mediaKind: mediaKindForShareMime(mime), srcPath, mime, fileName };
  } catch (error) {
    console.warn("[share] копирование вложения не удалось:", error);
    diagLog("share", `копия ${mime} не удалась: ${errorMessageOf(error)}`);
    return undefined;
  }
}
