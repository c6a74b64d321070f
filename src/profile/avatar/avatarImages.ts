import { removeTemp } from "../../media/mediaFiles";
import { cropImage, type ImageFile, resizeImage } from "../../platform/images";
import { type CropTransform, cropRectInSourceSpace, type ImageSize } from "./cropGeometry";

export const AVATAR_FULL_SIZE = 512;
export const AVATAR_SMALL_SIZE = 160;
export const AVATAR_JPEG_QUALITY = 85;
export const AVATAR_SOURCE_MAX_SIDE = 2048;
/** The scaled-down source is encoded twice more, so it should lose little. */
const SOURCE_JPEG_QUALITY = 95;

/** How a picture lies under the round window. */
export interface Framing {
  transform: CropTransform;
  circleDiameter: number;
  image: ImageSize;
}

/** Passes a new file through, and has it deleted when the work is over. */
export type Scratch = (making: Promise<ImageFile>) => Promise<ImageFile>;

export async function withScratchImages<T>(work: (scratch: Scratch) => Promise<T>): Promise<T> {
  const paths: string[] = [];
  try {
    return await work(async (making) => {
      const file = await making;
      paths.push(file.path);
      return file;
    });
  } finally {
    await Promise.all(paths.map(removeTemp));
  }
}

export function resizeToCover(uri: string, side: number): Promise<ImageFile> {
  return resizeImage(uri, side, side, "JPEG", AVATAR_JPEG_QUALITY, 0, undefined, false, { mode: "cover" });
}

/** Gives the square under the window as the full-size picture. */
export async function cutFullImage(uri: string, framing: Framing, scratch: Scratch): Promise<ImageFile> {
  const { transform, circleDiameter, image } = framing;
  const source = await scratch(
    resizeImage(uri, AVATAR_SOURCE_MAX_SIDE, AVATAR_SOURCE_MAX_SIDE, "JPEG", SOURCE_JPEG_QUALITY),
  );
  const { x, y, ...size } = cropRectInSourceSpace(transform, circleDiameter, image, {
    w: source.width,
    h: source.height,
  });
  const square = await scratch(cropImage(source.uri, { offset: { x, y }, size }));
  return scratch(resizeToCover(square.uri, AVATAR_FULL_SIZE));
}
