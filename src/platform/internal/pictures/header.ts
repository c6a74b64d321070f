import { imageDimensionsFromData } from "image-dimensions";
import { PlatformError } from "../../nativeModule";

/** A PNG of 31 KB can unpack to over a gigabyte. This many pixels take 256 MB. */
export const MAX_PIXELS = 2 ** 26;
/** Phones take photos of 200 megapixels. Only a picture that the user has chosen may be as large. */
export const MAX_OWN_PIXELS = 2 ** 28;

/** Most headers end within the first reading, but a camera may put megabytes of notes before a JPEG's size. */
const HEADER_READINGS_BYTES = [128 * 1024, 16 * 1024 * 1024];

interface Size {
  width: number;
  height: number;
}

export function checkPixelCount({ width, height }: Size, maxPixels = MAX_PIXELS): void {
  if (width * height <= maxPixels) return;
  throw new PlatformError("BAD_IMAGE", `A picture of ${width} × ${height} is too large to be decoded.`);
}

/** Rejects with "BAD_IMAGE" what no decoder should be given: an unknown format, or too many pixels. */
export async function checkPictureHeader(file: Blob, maxPixels?: number): Promise<void> {
  checkPixelCount(await statedSizeOf(file), maxPixels);
}

/** Nothing is decoded for it. Rejects with "BAD_IMAGE" for an unknown format. */
export async function statedSizeOf(file: Blob): Promise<Size> {
  for (const length of HEADER_READINGS_BYTES) {
    // Slicing holds the page until the browser has answered, so a preview is read whole.
    const head = file.size > length ? file.slice(0, length) : file;
    const size = imageDimensionsFromData(new Uint8Array(await head.arrayBuffer()));
    if (size) return size;
    if (length >= file.size) break;
  }
  throw new PlatformError("BAD_IMAGE", "The file is no picture of a known format.");
}
