import { createSurface } from "../../canvas";
import { PlatformError } from "../../nativeModule";
import { appendInMemory } from "../files/memoryDisk";
import type { VideoFacts, VideoJobs } from "./videoJobs";

// Node has no codecs. A test says what a video is like, and a file is known by its content from then on,
// so that the app may copy, send and receive it.

export const scriptedVideos = new Map<string, VideoFacts>();

async function probe(file: Blob): Promise<VideoFacts> {
  const facts = scriptedVideos.get(await file.text());
  if (!facts) throw new PlatformError("BAD_VIDEO", "The file is no video.");
  return facts;
}

async function copyVideo({ file, to }: { file: Blob; to: string }): Promise<void> {
  await probe(file);
  await appendInMemory(to, [new Uint8Array(await file.arrayBuffer())]);
}

export const scriptedJobs: VideoJobs = {
  probe,
  async frame({ file }) {
    const { width, height } = await probe(file);
    return { width, height, bytes: await createSurface(width, height).jpeg(90) };
  },
  compress: copyVideo,
  copy: copyVideo,
  toMp4: copyVideo,
  square: copyVideo,
  analyze: () => Promise.reject(new PlatformError("BAD_VIDEO", "Node cannot decode sound.")),
};
