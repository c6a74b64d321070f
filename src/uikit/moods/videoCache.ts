import { moveReplacing } from "../../chatdata/files/mediaDirectory";
import { cacheDir, exists, list, mkdir, unlink } from "../../platform/files";
import { transfer } from "../../platform/transfers";
import { sanitizeCacheKey } from "../avatars/avatarFiles";

const MAX_KEPT_VIDEOS = 30;

/** By the path of the file. */
const downloads = new Map<string, { file: Promise<string | null>; abort: AbortController }>();

const folderIn = (directory: string) => `${directory}/mood-videos`;

/** A failure to delete does not matter: either the file is gone already, or the next trim removes it. */
const discard = (path: string) => unlink(path).catch(() => undefined);

export function moodVideoPath(directory: string, userId: string, moodId: string): string {
  return `${folderIn(directory)}/${sanitizeCacheKey(`${userId}_${moodId}`)}.mp4`;
}

/** The "file://" address of the video, or null when it could not be had. Callers share one download. */
export function ensureMoodVideo(url: string, userId: string, moodId: string): Promise<string | null> {
  const path = moodVideoPath(cacheDir, userId, moodId);
  const running = downloads.get(path);
  if (running) return running.file;

  const abort = new AbortController();
  const file = fetchUnlessThere(url, path, abort.signal).finally(() => downloads.delete(path));
  downloads.set(path, { file, abort });
  return file;
}

export async function clearMoodVideoCache(): Promise<void> {
  // A download left running would put its file back after the folder has gone.
  const running = [...downloads.values()];
  for (const { abort } of running) abort.abort();
  await Promise.all(running.map(({ file }) => file));
  await discard(folderIn(cacheDir));
}

async function fetchUnlessThere(url: string, path: string, signal: AbortSignal): Promise<string | null> {
  const partPath = `${path}.part`;
  try {
    if (!(await exists(path))) {
      await mkdir(folderIn(cacheDir));
      await download(url, partPath, signal);
      await moveReplacing(partPath, path);
      void trim();
    }
    return `file://${path}`;
  } catch (error) {
    console.warn("[mood] не удалось скачать видео:", error);
    await discard(partPath);
    return null;
  }
}

async function download(url: string, toPath: string, signal: AbortSignal): Promise<void> {
  signal.throwIfAborted();
  const { done, cancel } = transfer({ method: "GET", url, toPath });
  signal.addEventListener("abort", cancel);
  const { status } = await done;
  if (status !== 200) throw new Error(`HTTP ${status}`);
}

async function trim(): Promise<void> {
  const files = await list(folderIn(cacheDir)).catch(() => []);
  const oldest = files
    .filter(({ name }) => name.endsWith(".mp4"))
    .sort((a, b) => b.modifiedAt - a.modifiedAt)
    .slice(MAX_KEPT_VIDEOS);
  await Promise.all(oldest.map(({ path }) => discard(path)));
}
