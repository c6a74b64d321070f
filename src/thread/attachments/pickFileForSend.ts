import { stripFileScheme } from "../../chatdata/files/fileScheme";
import { nativeCodeOf } from "../../foundation/errors/errorMessage";
import { alertMediaTooLarge, isOverAccountLimit } from "../../media/limits";
import { now } from "../../platform/clock";
import { keepLocalCopy, pickDocument } from "../../platform/documents";
import type { OnChosen } from "../../platform/mediaPicker";
import { PlatformError } from "../../platform/nativeModule";
import { askBeforeLeaving } from "../../platform/unsavedWork";

export interface PickedFile {
  mediaKind: "audio" | "file";
  srcPath: string;
  mime: string;
  fileName: string;
}

/** A picture or a video that is picked as a file goes as a file, byte for byte. */
export function mediaKindForMime(mime: string): PickedFile["mediaKind"] {
  return mime.startsWith("audio/") ? "audio" : "file";
}

/** Null when the user cancels, or has been told that the file is too large. */
export async function pickFileForSend(onChosen?: OnChosen): Promise<PickedFile | null> {
  const picked = await pickDocument().catch((error) => {
    if (nativeCodeOf(error) !== "CANCELLED") throw error;
  });
  if (!picked) return null;
  if (isOverAccountLimit(picked.size ?? 0)) {
    alertMediaTooLarge();
    return null;
  }
  onChosen?.(1);
  const fileName = picked.name || `file-${now()}`;
  const mime = picked.type || "application/octet-stream";
  const copy = await askBeforeLeaving(keepLocalCopy({ uri: picked.uri, fileName }));
  if (copy.status === "error") throw new PlatformError(copy.code, copy.copyError);
  return { mediaKind: mediaKindForMime(mime), srcPath: stripFileScheme(copy.localUri), mime, fileName };
}
