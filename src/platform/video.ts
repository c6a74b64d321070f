import { now } from "./clock";
import { blobAt, makeFile } from "./internal/files/largeFiles";
import { resolvePath } from "./internal/files/paths";
import { videosDir } from "./internal/files/scratch";
import { defineNativeModule } from "./internal/nativeModules";
import { type ImageFile, saveJpeg } from "./internal/pictures/saveJpeg";
import { runVideoJob } from "./internal/video/runVideoJob";
import { uuid } from "./random";

export interface CropResult {
  path: string;
  durationMs: number;
  side: number;
  size: number;
  elapsedMs: number;
}

/** Both cut the square out of the middle. Bit rates are in bits a second. */
export interface VideoNoteCropModule {
  crop?(source: string, output: string, side: number, bitRate: number): Promise<CropResult>;
  /** The result has no sound. */
  cropSquare?(
    source: string,
    output: string,
    side: number,
    bitRate: number,
    maxMs: number,
  ): Promise<CropResult>;
}

/** Answers the path of a new MP4 without tags in the cache. `maxSize` limits the longer side. */
export async function compressVideo(
  path: string,
  { maxSize, bitrate }: { maxSize: number; bitrate: number },
  onProgress: (fraction: number) => void,
  signal?: AbortSignal,
): Promise<string> {
  const file = await blobAt(path);
  return makeVideo((to) => runVideoJob("compress", { file, to, maxSize, bitrate }, { onProgress, signal }));
}

/** The new MP4 has the same picture and sound, but no tags: those may say where it was filmed. */
export async function copyVideoWithoutTags(path: string): Promise<string> {
  const file = await blobAt(path);
  return makeVideo((to) => runVideoJob("copy", { file, to }));
}

async function makeVideo(make: (to: string) => Promise<void>): Promise<string> {
  const output = `${videosDir}/${uuid()}.mp4`;
  await makeFile(output, make);
  return output;
}

/** Writes a new JPEG into the cache. */
export async function videoThumbnail({ path, timeMs }: { path: string; timeMs: number }): Promise<ImageFile> {
  return saveJpeg(await runVideoJob("frame", { file: await blobAt(path), timeMs }));
}

async function cutSquare(source: string, output: string, side: number, bitrate: number, silentMs?: number) {
  const startedAt = now();
  const file = await blobAt(source);
  await makeFile(output, (to) => runVideoJob("square", { file, to, side, bitrate, silentMs }));
  const square = await blobAt(output);
  const { durationMs } = await runVideoJob("probe", square);
  return { path: resolvePath(output), durationMs, side, size: square.size, elapsedMs: now() - startedAt };
}

export const VideoNoteCrop = defineNativeModule<VideoNoteCropModule>("VideoNoteCrop", {
  crop: cutSquare,
  cropSquare: cutSquare,
});
