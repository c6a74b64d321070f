import { decode, isBlurhashValid } from "blurhash";
import { blobAt } from "./internal/files/largeFiles";
import { MAX_OWN_PIXELS, MAX_PIXELS, statedSizeOf } from "./internal/pictures/header";
import { type Area, pictureJobs, type Size } from "./internal/pictures/pictureJobs";
import { type ImageFile, saveJpeg } from "./internal/pictures/saveJpeg";
import { jobRunner } from "./internal/workers/jobRunner";
import { createSerialQueue } from "./serialQueue";

export type { ImageFile };

interface Fit {
  /** "contain" fits the picture inside the box, "cover" makes it fill the box. Neither crops. */
  mode?: "contain" | "cover";
  /** Unless it is given, only "cover" enlarges. */
  onlyScaleDown?: boolean;
}

/** Twice what is sent, so that half of the picture can still be cut out. */
const OWN_PICTURE_MAX_SIDE = 4096;

const runJob = jobRunner(
  () => new Worker(new URL("./internal/pictures/worker.ts", import.meta.url), { type: "module" }),
  pictureJobs,
);

export const preloadPictureWorker = runJob.preload;

/** A decoded photo takes 50 MB and more, so an album's are decoded one after another. */
const inTurn = createSerialQueue();

function withFile<T>(uri: string, job: (file: Blob) => Promise<T>): Promise<T> {
  return inTurn(async () => job(await blobAt(uri)));
}

/** The size is that of the picture as it is displayed: turned as its EXIF data asks. */
export function measureImage(uri: string): Promise<Size> {
  return withFile(uri, (file) => runJob("measure", file));
}

/** Writes a new JPEG without metadata into the cache. Quality from 0 to 100. */
export async function resizeImage(
  uri: string,
  maxWidth: number,
  maxHeight: number,
  _format: "JPEG",
  quality: number,
  _rotation?: 0,
  _outputPath?: undefined,
  _keepMeta?: false,
  { mode = "contain", onlyScaleDown = mode === "contain" }: Fit = {},
): Promise<ImageFile> {
  const box = { width: maxWidth, height: maxHeight };
  return saveJpeg(
    await withFile(uri, (file) => runJob("resize", { file, box, mode, onlyScaleDown, quality })),
  );
}

/** The user's own picture, smaller if it has more pixels than are decoded anywhere else. */
export async function withinPixelLimit(file: Blob): Promise<Blob> {
  const { width, height } = await statedSizeOf(file);
  if (width * height <= MAX_PIXELS) return file;
  const box = { width: OWN_PICTURE_MAX_SIDE, height: OWN_PICTURE_MAX_SIDE };
  const order = { file, box, mode: "contain", onlyScaleDown: true, quality: 95 } as const;
  const { bytes } = await inTurn(() => runJob("resize", { ...order, maxPixels: MAX_OWN_PIXELS }));
  return new Blob([bytes.slice()]);
}

/** An area that reaches over the picture's edge ends there. */
export async function cropImage(uri: string, area: Area): Promise<ImageFile> {
  return saveJpeg(await withFile(uri, (file) => runJob("crop", { file, area })));
}

export function encodeBlurhash(uri: string, componentsX: number, componentsY: number): Promise<string> {
  return withFile(uri, (file) => runJob("blurhash", { file, across: componentsX, down: componentsY }));
}

/** RGBA pixels, or null for a text that is no hash: hashes come from peers. */
export function decodeBlurhash(hash: string, width: number, height: number): Uint8ClampedArray | null {
  return isBlurhashValid(hash).result ? decode(hash, width, height) : null;
}
