import { memoryTree, putInMemory } from "../internal/files/memoryDisk";
import { resolvePath } from "../internal/files/paths";
import { type GalleryCopy, handedOut } from "../internal/outside";
import { type PickedDocument, type PickResult, preparedPicks } from "../internal/pickers/picks";
import { scriptedVideos } from "../internal/video/scriptedJobs";
import type { VideoFacts } from "../internal/video/videoJobs";

const gallery: GalleryCopy[] = [];
handedOut.galleryCopies.add((copy) => gallery.push(copy));

export const mediaControls = {
  /** Each prepares the answer to the next call of its picker. */
  pick: {
    media: (result: PickResult) => void preparedPicks.media.push(result),
    photo: (result: PickResult) => void preparedPicks.photo.push(result),
    video: (result: PickResult) => void preparedPicks.video.push(result),
    document: (result: PickedDocument | "cancel" | Error) => void preparedPicks.document.push(result),
  },
  gallery,
};

/** Says what frames, compression and crops report of this file and of its copies. A missing file is made. */
export function setVideoResult(path: string, facts: VideoFacts): void {
  const bytes = memoryTree().get(resolvePath(path))?.bytes ?? new TextEncoder().encode(`video ${path}`);
  putInMemory(resolvePath(path), bytes);
  scriptedVideos.set(new TextDecoder().decode(bytes), facts);
}

export function resetMedia(): void {
  for (const record of [gallery, ...Object.values(preparedPicks)]) record.length = 0;
  scriptedVideos.clear();
}
