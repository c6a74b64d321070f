/*
 * Makes the small pictures that stand for a photo or video: a lasting preview in the
 * conversation's media folder, a poster as a data address, and a blurhash. Photos are scaled
 * directly, videos by way of their first frame, and each intermediate frame is removed once it has
 * been scaled. The exported functions turn a failure into undefined and a warning, so a sending
 * can go on without a preview.
 */
import { ensureMediaDir, moveReplacing, thumbPathFor } from "../../chatdata/files/mediaDirectory";
import { isVideoKind, type MediaKind } from "../../content/envelope/payloads";
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { now } from "../../platform/clock";
import { readBase64 } from "../../platform/files";
import { encodeBlurhash, resizeImage } from "../../platform/images";
import { videoThumbnail } from "../../platform/video";
import { removeTemp } from "../mediaFiles";
import type { PictureFile } from "./photo";

export const PREVIEW_MAX_SIDE = 512;
export const PREVIEW_JPEG_QUALITY = 80;

const BLURHASH_ACROSS = 4;
const BLURHASH_DOWN = 3;

/** Never fails. Only photos and videos have a preview; a sent video's is its poster too. */
export async function buildLocalPreview(
  kind: MediaKind,
  path: string,
  conversationId: string,
  name: string,
): Promise<PictureFile | undefined> {
  if (kind !== "photo" && !isVideoKind(kind)) return undefined;
  const startedAt = now();
  try {
    // The folder has to exist before the scaled picture can be moved into it.
    await ensureMediaDir(conversationId);
    const target = await thumbPathFor(conversationId, name);
    const { width, height, path: scaled } = await (kind === "photo" ? scale(path) : scaleFirstFrame(path));
    // Scaling writes to a temporary path; the move puts the finished picture in place of an older
    // preview of the same name.
    await moveReplacing(scaled, target);
    diagLog("media", `превью ${kind} готово ${width}x${height} elapsed=${now() - startedAt}мс`);
    return { path: target, width, height };
  } catch (error) {
    console.warn("[media] preview failed", error);
    diagLog("media", `превью ${kind} не удалось elapsed=${now() - startedAt}мс`);
    return undefined;
  }
}

/** The first frame of a video that waits to be sent, as an address that needs no file. Never fails. */
export async function posterUriOf(path: string): Promise<string | undefined> {
  try {
    const poster = await scaleFirstFrame(path);
    try {
      // The await matters: without it the finally block would remove the poster while it is still
      // being read.
      return `data:image/jpeg;base64,${await readBase64(poster.path)}`;
    } finally {
      // The address carries the whole picture, so the file is not needed any longer, whether the
      // reading succeeded or not.
      await removeTemp(poster.path);
    }
  } catch (error) {
    console.warn("[media] preview failed", error);
    return undefined;
  }
}

/** Never fails. */
export async function encodePhotoBlurhash(path: string): Promise<string | undefined> {
  const startedAt = now();
  try {
    const hash = await encodeBlurhash(`file://${path}`, BLURHASH_ACROSS, BLURHASH_DOWN);
    diagLog("media", `blurhash посчитан elapsed=${now() - startedAt}мс`);
    return hash;
  } catch (error) {
    console.warn("[media] preview failed", error);
    diagLog("media", `blurhash не удался elapsed=${now() - startedAt}мс`);
    return undefined;
  }
}

function scale(path: string): Promise<PictureFile> {
  return resizeImage(`file://${path}`, PREVIEW_MAX_SIDE, PREVIEW_MAX_SIDE, "JPEG", PREVIEW_JPEG_QUALITY);
}

async function scaleFirstFrame(path: string): Promise<PictureFile> {
  const frame = await videoThumbnail({ path, timeMs: 0 });
  try {
    // Awaited here so that the frame outlives the scaling; returning the bare promise would remove
    // it too early.
    return await scale(frame.path);
  } finally {
    await removeTemp(frame.path);
  }
}
