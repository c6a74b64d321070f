import { toPlatformError } from "./internal/errors";
import { checkPictureHeader } from "./internal/pictures/header";
import { isNode } from "./internal/runtime";
import { PlatformError } from "./nativeModule";

export interface Surface {
  canvas: CanvasImageSource;
  ctx: CanvasRenderingContext2D;
  /** Quality from 0 to 100. What is transparent turns black. */
  jpeg(quality: number): Promise<Uint8Array>;
  release(): void;
}

export type Picture = CanvasImageSource & { width: number; height: number };

/** Node's canvas package, as far as it stands in for the browser's. */
interface NodeCanvas {
  createCanvas(
    width: number,
    height: number,
  ): HTMLCanvasElement & { encode(format: "jpeg", quality: number): Promise<Uint8Array> };
  loadImage(bytes: Uint8Array): Promise<Picture>;
  GlobalFonts: { register(bytes: Buffer, family: string): object | null };
}

// Loaded this way, the bundler never sees it.
function nodeCanvas(): NodeCanvas {
  return process.getBuiltinModule("node:module").createRequire(import.meta.url)("@napi-rs/canvas");
}

export function createSurface(width: number, height: number): Surface {
  const inNode = isNode ? nodeCanvas().createCanvas(width, height) : undefined;
  const canvas = inNode ?? Object.assign(document.createElement("canvas"), { width, height });
  const ctx = canvas.getContext("2d");
  if (!ctx) throw new PlatformError("CANVAS", `There is no memory for a canvas of ${width} × ${height}.`);
  return {
    canvas,
    ctx,
    jpeg: (quality) => inNode?.encode("jpeg", quality) ?? encodeInBrowser(canvas, quality),
    // Shrinking frees the pixels at once; the collector would take its time.
    release: () => void Object.assign(canvas, { width: 1, height: 1 }),
  };
}

/** Makes the face known to every canvas, for good. Rejects with "BAD_FONT" when the bytes are no font. */
export async function registerFont(family: string, bytes: Uint8Array): Promise<void> {
  try {
    // The face stands for every weight, so that the browser never thickens it.
    if (!isNode) document.fonts.add(await new FontFace(family, bytes.slice(), { weight: "1 1000" }).load());
    else if (!nodeCanvas().GlobalFonts.register(Buffer.from(bytes), family))
      throw new Error("This is no font.");
  } catch (error) {
    throw toPlatformError(error, "BAD_FONT");
  }
}

/** Frees a decoded picture's pixels at once. */
export function releasePicture(picture: Picture): void {
  if ("close" in picture) picture.close();
}

async function encodeInBrowser(canvas: HTMLCanvasElement, quality: number): Promise<Uint8Array> {
  const blob = await new Promise<Blob | null>((resolve) =>
    canvas.toBlob(resolve, "image/jpeg", quality / 100),
  );
  if (!blob) throw new PlatformError("CANVAS", "The picture could not be encoded.");
  return new Uint8Array(await blob.arrayBuffer());
}

/** Turned as its EXIF data asks. Rejects with "BAD_IMAGE" when the bytes are no picture, or one of too many pixels. */
export async function loadPicture(bytes: Uint8Array, maxPixels?: number): Promise<Picture> {
  try {
    const file = new Blob([bytes.slice()]);
    await checkPictureHeader(file, maxPixels);
    return await (isNode ? nodeCanvas().loadImage(bytes) : createImageBitmap(file));
  } catch (error) {
    throw toPlatformError(error, "BAD_IMAGE");
  }
}
