/*
 * Prepares the pictures of a new mood, uploads them and has the server save it. The full-size
 * picture comes first, since the small one is made from it; for a video it is made from a still at
 * the clip's start. The sizes go to the server, which answers with a mood id and the upload
 * addresses.
 */
import { stripFileScheme } from "../../chatdata/files/fileScheme";
import { stat } from "../../platform/files";
import { videoThumbnail } from "../../platform/video";
import { currentStay } from "../../session/account/stay";
import { appConfig } from "../../session/config/appConfigStore";
import { putToPresigned } from "../../uikit/avatars/putToPresigned";
import type { MoodPhotoSet } from "../../wire/moods";
import {
  AVATAR_FULL_SIZE,
  AVATAR_SMALL_SIZE,
  resizeToCover,
  type Scratch,
  withScratchImages,
} from "../avatar/avatarImages";
import { moodPhotoApi } from "./moodPhotoApi";

export type MoodUploadSource =
  | { kind: "video"; path: string }
  /** With `fullSize`, in bytes, the picture is the full-size one already. */
  | { kind: "photo"; uri: string; fullSize?: number };

/**
 * Strips before adding, so a path may come with or without the scheme.
 */
const fileUriOf = (path: string) => `file://${stripFileScheme(path)}`;

/** The source's own file stays the caller's, who also takes the result into the store. */
export function uploadMoodPhoto(source: MoodUploadSource, kind: string): Promise<MoodPhotoSet> {
  // Somebody else may have signed in by the time that the pictures are ready.
  const api = currentStay().guard(moodPhotoApi);
  return withScratchImages(async (scratch) => {
    const full = await fullImageOf(source, scratch);
    const small = await scratch(resizeToCover(full.uri, AVATAR_SMALL_SIZE));
    const limit = appConfig().avatarMaxBytes;
    // Stops before any address is asked for or any byte is sent.
    if (full.size > limit) throw new Error(`Кадр настроения ${full.size} Б больше допустимых ${limit} Б`);

    const clip = source.kind === "video" ? stripFileScheme(source.path) : undefined;
    const urls = await api.requestUploadUrls({
      sizeFull: full.size,
      sizeSmall: small.size,
      ...(clip && { sizeVideo: (await stat(clip)).size }),
    });
    await putToPresigned(urls.uploadUrl, full.uri, limit);
    await putToPresigned(urls.uploadUrlSmall, small.uri, limit);
    // The clip goes up only if the answer holds an address for it, and under a size limit of its
    // own.
    if (clip && urls.uploadUrlVideo) {
      await putToPresigned(urls.uploadUrlVideo, fileUriOf(clip), urls.maxVideoBytes, "video/mp4");
    }
    // Reached only when the uploads before it have succeeded, so a failed one leaves the mood
    // unsaved.
    return api.save(urls.moodId, kind);
  });
}

async function fullImageOf(
  source: MoodUploadSource,
  scratch: Scratch,
): Promise<{ uri: string; size: number }> {
  // This picture is used as it is and not passed to scratch. The check is for undefined, so a size
  // of 0 counts as given.
  if (source.kind === "photo" && source.fullSize !== undefined)
    return { uri: source.uri, size: source.fullSize };
  const still =
    source.kind === "photo"
      ? source
      : await scratch(videoThumbnail({ path: fileUriOf(source.path), timeMs: 0 }));
  return scratch(resizeToCover(still.uri, AVATAR_FULL_SIZE));
}
