/*
 * Writes an encoded JPEG under a random name in the images directory, and returns where it lies
 * along with its measures.
 */
import { writeBytes } from "../../files";
import { uuid } from "../../random";
import { imagesDir } from "../files/scratch";
import type { Jpeg, Size } from "./pictureJobs";

export interface ImageFile extends Size {
  uri: string;
  path: string;
  /**
   * In bytes, while `width` and `height` are in pixels.
   */
  size: number;
}

export async function saveJpeg({ bytes, width, height }: Jpeg): Promise<ImageFile> {
  const path = `${imagesDir}/${uuid()}.jpg`;
  await writeBytes(path, bytes);
  return { uri: `file://${path}`, path, width, height, size: bytes.length };
}
