import { decode, encode, isBlurhashValid } from "blurhash";
import { createSurface, loadPicture, type Picture, type Surface } from "./canvas";
import { cacheDir, mkdir, readBytes, writeBytes } from "./files";
import { PlatformError } from "./nativeModule";
import { uuid } from "./random";

export interface ImageFile {
  uri: string;
  path: string;
  width: number;
  height: number;
  size: number;
}

interface Size {
  width: number;
  height: number;
}

interface Area {
  offset: { x: number; y: number };
  size: Size;
}

interface Fit {
  /** "contain" fits the picture inside the box, "cover" makes it fill the box. Neither crops. */
  mode?: "contain" | "cover";
  /** Unless it is given, only "cover" enlarges. */
  onlyScaleDown?: boolean;
}

/** A crop is usually resized afterwards, so it should lose little. */
const CROP_QUALITY = 95;
/** A hash keeps a few colours only; more pixels would cost time and change nothing. */
const BLURHASH_SAMPLE: Size = { width: 32, height: 32 };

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
  const picture = await loadPicture(await readBytes(uri));
  const fitting = (mode === "cover" ? Math.max : Math.min)(
    maxWidth / picture.width,
    maxHeight / picture.height,
  );
  const scale = onlyScaleDown ? Math.min(fitting, 1) : fitting;
  const scaled = (side: number) => Math.max(1, Math.round(side * scale));
  const size = { width: scaled(picture.width), height: scaled(picture.height) };
  return save(draw(picture, whole(picture), size), size, quality);
}

/** An area that reaches over the picture's edge ends there. */
export async function cropImage(uri: string, area: Area): Promise<ImageFile> {
  const picture = await loadPicture(await readBytes(uri));
  const x = Math.max(0, Math.round(area.offset.x));
  const y = Math.max(0, Math.round(area.offset.y));
  const size = {
    width: Math.min(Math.round(area.offset.x) + Math.round(area.size.width), picture.width) - x,
    height: Math.min(Math.round(area.offset.y) + Math.round(area.size.height), picture.height) - y,
  };
  if (!(size.width > 0 && size.height > 0)) throw new PlatformError("EINVAL", "The area misses the picture.");
  return save(draw(picture, { offset: { x, y }, size }, size), size, CROP_QUALITY);
}

export async function encodeBlurhash(uri: string, componentsX: number, componentsY: number): Promise<string> {
  const picture = await loadPicture(await readBytes(uri));
  const { width, height } = BLURHASH_SAMPLE;
  const { ctx } = draw(picture, whole(picture), BLURHASH_SAMPLE);
  return encode(ctx.getImageData(0, 0, width, height).data, width, height, componentsX, componentsY);
}

/** RGBA pixels, or null for a text that is no hash: hashes come from peers. */
export function decodeBlurhash(hash: string, width: number, height: number): Uint8ClampedArray | null {
  return isBlurhashValid(hash).result ? decode(hash, width, height) : null;
}

function whole({ width, height }: Size): Area {
  return { offset: { x: 0, y: 0 }, size: { width, height } };
}

/** On white, because JPEG would turn what is transparent black. */
function draw(picture: Picture, { offset, size }: Area, { width, height }: Size): Surface {
  const surface = createSurface(width, height);
  const { ctx } = surface;
  ctx.fillStyle = "#fff";
  ctx.fillRect(0, 0, width, height);
  ctx.imageSmoothingQuality = "high";
  ctx.drawImage(picture, offset.x, offset.y, size.width, size.height, 0, 0, width, height);
  return surface;
}

async function save(surface: Surface, size: Size, quality: number): Promise<ImageFile> {
  const bytes = await surface.jpeg(quality).finally(surface.release);
  const folder = `${cacheDir}/images`;
  const path = `${folder}/${uuid()}.jpg`;
  await mkdir(folder);
  await writeBytes(path, bytes);
  return { uri: `file://${path}`, path, ...size, size: bytes.length };
}
