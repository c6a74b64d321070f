/*
 * Measures, resizes, crops and hashes pictures that arrive as encoded files. Each job decodes its
 * file through `withPicture`, which also releases the picture when the job is over. All but the
 * measuring draw an area of it onto a new surface, from which a JPEG or the pixels for a hash are
 * read. In Node that surface comes from `createSurface`, elsewhere it is an `OffscreenCanvas`.
 */
import { encode } from "blurhash";
import { createSurface, loadPicture, type Picture, releasePicture } from "../../canvas";
import { PlatformError } from "../../nativeModule";
import { isNode } from "../runtime";

export interface Size {
  width: number;
  height: number;
}

export interface Area {
  offset: { x: number; y: number };
  size: Size;
}

export interface Jpeg extends Size {
  bytes: Uint8Array;
}

interface Resizing {
  file: Blob;
  box: Size;
  mode: "contain" | "cover";
  onlyScaleDown: boolean;
  quality: number;
  maxPixels?: number;
}

/** A crop is usually resized afterwards, so it should lose little. */
const CROP_QUALITY = 95;
/** A hash keeps a few colours only; more pixels would cost time and change nothing. */
const BLURHASH_SAMPLE: Size = { width: 32, height: 32 };

export const pictureJobs = {
  measure: (file: Blob) => withPicture(file, async ({ width, height }) => ({ width, height })),

  resize: ({ file, box, mode, onlyScaleDown, quality, maxPixels }: Resizing) => {
    function resize(picture: Picture) {
      const choose = mode === "cover" ? Math.max : Math.min;
      // Nothing is cut off in either mode. For 4000 × 3000 in a box of 1000 × 1000, "contain"
      // takes the scale 1/4 and gives 1000 × 750, while "cover" takes 1/3 and gives 1333 × 1000,
      // which overlaps the box.
      const fitting = choose(box.width / picture.width, box.height / picture.height);
      const scale = onlyScaleDown ? Math.min(fitting, 1) : fitting;
      // A very narrow picture would round to nothing: 5000 × 2 at the scale 0.02 has a height of
      // 0.04, which becomes 1.
      const scaled = (side: number) => Math.max(1, Math.round(side * scale));
      const size = { width: scaled(picture.width), height: scaled(picture.height) };
      return toJpeg(picture, whole(picture), size, quality);
    }
    return withPicture(file, resize, maxPixels);
  },

  // The result is smaller than the area asked for where that reaches beyond the picture.
  crop: ({ file, area }: { file: Blob; area: Area }) =>
    withPicture(file, (picture) => {
      const inside = clip(area, picture);
      return toJpeg(picture, inside, inside.size, CROP_QUALITY);
    }),

  blurhash: ({ file, across, down }: { file: Blob; across: number; down: number }) =>
    withPicture(file, async (picture) => {
      const { width, height } = BLURHASH_SAMPLE;
      // The whole picture is squeezed into the square sample, whatever its proportions.
      const { ctx } = draw(picture, whole(picture), BLURHASH_SAMPLE);
      return encode(ctx.getImageData(0, 0, width, height).data, width, height, across, down);
    }),
};

async function withPicture<T>(
  file: Blob,
  work: (picture: Picture) => Promise<T>,
  maxPixels?: number,
): Promise<T> {
  const picture = await loadPicture(new Uint8Array(await file.arrayBuffer()), maxPixels);
  try {
    // Without `await` here, the picture would be released while the job is still at work on it.
    return await work(picture);
  } finally {
    releasePicture(picture);
  }
}

function whole({ width, height }: Size): Area {
  return { offset: { x: 0, y: 0 }, size: { width, height } };
}

/**
 * The far edges are reckoned from the offset before it is raised to 0, so what lies outside is cut
 * off, not shifted inwards: x = -10 with a width of 50 leaves x = 0 and a width of 40.
 */
function clip({ offset, size }: Area, picture: Size): Area {
  const x = Math.max(0, Math.round(offset.x));
  const y = Math.max(0, Math.round(offset.y));
  const width = Math.min(Math.round(offset.x) + Math.round(size.width), picture.width) - x;
  const height = Math.min(Math.round(offset.y) + Math.round(size.height), picture.height) - y;
  // Written as a negation so that NaN, which fails every comparison, is refused as well.
  if (!(width > 0 && height > 0)) throw new PlatformError("EINVAL", "The area misses the picture.");
  return { offset: { x, y }, size: { width, height } };
}

async function toJpeg(picture: Picture, area: Area, size: Size, quality: number): Promise<Jpeg> {
  const surface = draw(picture, area, size);
  // `release` runs whether or not the encoding succeeds. It is passed on without its surface, so
  // it must not rely on `this`.
  return { ...size, bytes: await surface.jpeg(quality).finally(surface.release) };
}

/** Draws on white, because JPEG would turn what is transparent black. */
function draw(picture: Picture, { offset, size }: Area, { width, height }: Size) {
  const surface = isNode ? createSurface(width, height) : offscreenSurface(width, height);
  const { ctx } = surface;
  ctx.fillStyle = "#fff";
  ctx.fillRect(0, 0, width, height);
  ctx.imageSmoothingQuality = "high";
  ctx.drawImage(picture, offset.x, offset.y, size.width, size.height, 0, 0, width, height);
  return surface;
}

function offscreenSurface(width: number, height: number) {
  const canvas = new OffscreenCanvas(width, height);
  // The pixels are read back at once, so a trip to the graphics card would only cost time.
  const ctx = canvas.getContext("2d", { alpha: false, willReadFrequently: true });
  if (!ctx) throw new PlatformError("CANVAS", `There is no memory for a canvas of ${width} × ${height}.`);
  return {
    ctx,
    async jpeg(quality: number) {
      // Jobs state quality from 0 to 100, the canvas wants 0 to 1: 95 becomes 0.95.
      const blob = await canvas.convertToBlob({ type: "image/jpeg", quality: quality / 100 });
      return new Uint8Array(await blob.arrayBuffer());
    },
    // Shrinking the canvas gives up its pixels without waiting for the garbage collector.
    release: () => void Object.assign(canvas, { width: 1, height: 1 }),
  };
}
