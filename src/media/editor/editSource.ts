import { stripFileScheme } from "../../chatdata/files/fileScheme";
import { loadPicture, type Picture } from "../../platform/canvas";
import { readBytes } from "../../platform/files";
import { resizeImage } from "../../platform/images";
import type { Size } from "./document/geometry";

/** Bounds every later cost, whatever the camera has produced. */
const EDIT_SOURCE_MAX_SIDE = 3072;
const EDIT_SOURCE_JPEG_QUALITY = 95;

/** Writes the working copy: upright, opaque and without metadata. */
export async function prepareEditSource(original: string): Promise<Size & { path: string }> {
  const side = EDIT_SOURCE_MAX_SIDE;
  const uri = `file://${stripFileScheme(original)}`;
  const { path, width, height } = await resizeImage(uri, side, side, "JPEG", EDIT_SOURCE_JPEG_QUALITY);
  return { path, width, height };
}

/** The caller releases the picture. */
export async function loadCanvasImage(path: string): Promise<Picture> {
  return loadPicture(await readBytes(path)).catch((cause) => {
    throw new Error("[photoEdit] не удалось декодировать исходник", { cause });
  });
}
