/*
 * Scales a picked photo down to a JPEG for sending and logs sizes and time. The new file is the
 * caller's to remove; the source is left alone.
 */
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { now } from "../../platform/clock";
import { resizeImage } from "../../platform/images";
import { sizeIfKnown } from "../mediaFiles";

export const PHOTO_MAX_SIDE = 2048;
export const PHOTO_JPEG_QUALITY = 80;

export interface PictureFile {
  path: string;
  width: number;
  height: number;
}

/** Makes a temporary JPEG that stands upright and has none of the source's metadata. */
export async function compressPhotoForSend(uri: string): Promise<PictureFile> {
  const startedAt = now();
  // Only the log needs this size, so an unknown one is left out there and does not stop the photo.
  const sourceSize = await sizeIfKnown(uri);
  const { path, width, height, size } = await resizeImage(
    uri,
    PHOTO_MAX_SIDE,
    PHOTO_MAX_SIDE,
    "JPEG",
    PHOTO_JPEG_QUALITY,
  );
  const source = sourceSize === undefined ? "" : ` srcSize=${sourceSize}Б`;
  diagLog("media", `фото сжато ${width}x${height}, elapsed=${now() - startedAt}мс${source} outSize=${size}Б`);
  return { path, width, height };
}
