/*
 * Small helpers for media files: an ending for a type, a removal and a size query that do not
 * reject when the file system fails.
 */
import { nativeCodeOf } from "../foundation/errors/errorMessage";
import { stat, unlink } from "../platform/files";

const EXTENSIONS = new Map([
  ["image/jpeg", "jpg"],
  ["image/jpg", "jpg"],
  ["image/png", "png"],
  ["image/webp", "webp"],
  ["image/gif", "gif"],
  ["video/mp4", "mp4"],
  ["video/quicktime", "mov"],
  ["audio/mpeg", "mp3"],
  ["audio/mp4", "m4a"],
  ["audio/aac", "aac"],
  ["audio/ogg", "ogg"],
  ["application/pdf", "pdf"],
]);

/**
 * The type must match exactly; with parameters or capitals, as in "image/JPEG", it gives "bin".
 */
export function extForMime(mime: string): string {
  return EXTENSIONS.get(mime) ?? "bin";
}

/** Never fails, and a file that is not there is fine. */
export async function removeTemp(path: string | undefined): Promise<void> {
  if (!path) return;
  try {
    await unlink(path);
  } catch (error) {
    // A file already gone is the wanted outcome, so only other failures are logged.
    if (nativeCodeOf(error) !== "ENOENT") console.warn("[media] временный файл не удалён:", error);
  }
}

/** For diagnostics, which can do without a size. */
export function sizeIfKnown(path: string): Promise<number | undefined> {
  return stat(path).then(
    ({ size }) => size,
    () => undefined,
  );
}
