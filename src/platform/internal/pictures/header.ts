import { imageDimensionsFromData } from "image-dimensions";
import { PlatformError } from "../../nativeModule";

/** A PNG of 31 KB can unpack to over a gigabyte. This many pixels take 256 MB. */
const MAX_PIXELS = 2 ** 26;

/** Most headers end within the first reading, but a camera may put megabytes of notes before a JPEG's size. */
const HEADER_READINGS_BYTES = [128 * 1024, 16 * 1024 * 1024];

export function checkPixelCount({ width, height }: { width: number; height: number }): void {
  if (width * height <= MAX_PIXELS) return;
  throw new PlatformError("BAD_IMAGE", `A picture of ${width} × ${height} is too large to be decoded.`);
}

/** Rejects with "BAD_IMAGE" what no decoder should be given: an unknown format, or too many pixels. */
export async function checkPictureHeader(file: Blob): Promise<void> {
  for (const length of HEADER_READINGS_BYTES) {
    // Slicing holds the page until the browser has answered, so a preview is read whole.
    const head = file.size > length ? file.slice(0, length) : file;
    const size = imageDimensionsFromData(new Uint8Array(await head.arrayBuffer()));
    if (size) return checkPixelCount(size);
    if (length >= file.size) break;
  }
  throw new PlatformError("BAD_IMAGE", "The file is no picture of a known format.");
}
