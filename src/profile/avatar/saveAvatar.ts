/*
 * Turns the framed part of a picked photo into an avatar or a mood. The full square is cut first
 * and measured against the configured limit; a mood then hands it to the mood upload, while an
 * avatar gets a small copy too and both are uploaded as a pair. The pictures made on the way
 * belong to the scratch scope, so every step that reads them has to be awaited inside the
 * callback.
 */
import { groupActions } from "../../chats/actions/groupActions";
import { chatApi } from "../../engine/chatApi";
import type { ImageFile } from "../../platform/images";
import type { MainRoutes } from "../../routes/routes";
import { useAuthStore } from "../../session/account/authStore";
import { currentStay } from "../../session/account/stay";
import { appConfig } from "../../session/config/appConfigStore";
import { confirmAvatar, requestUploadUrls } from "../../uikit/avatars/avatarApi";
import { putToPresigned } from "../../uikit/avatars/putToPresigned";
import { useMoodPhotosStore } from "../moods/moodPhotosStore";
import { uploadMoodPhoto } from "../moods/uploadMoodPhoto";
import {
  AVATAR_SMALL_SIZE,
  cutFullImage,
  type Framing,
  resizeToCover,
  withScratchImages,
} from "./avatarImages";

export type SaveOutcome = "saved" | "tooLarge";

/** Cuts the framed square and makes it the own photo, a group's photo or a new mood. */
export function saveAvatar(
  { uri, conversationId, target, moodKind = "smile" }: MainRoutes["AvatarEdit"],
  framing: Framing,
): Promise<SaveOutcome> {
  // Read before anything is awaited, so that it belongs to the user who began the save. Read
  // later, it could be that of the next user.
  const stay = currentStay();
  return withScratchImages(async (scratch) => {
    const full = await cutFullImage(uri, framing, scratch);
    if (full.size > appConfig().avatarMaxBytes) return "tooLarge";
    if (target === "mood") {
      const source = { kind: "photo", uri: full.uri, fullSize: full.size } as const;
      useMoodPhotosStore.getState().apply(await stay.within(() => uploadMoodPhoto(source, moodKind)));
      return "saved";
    }

    // Made from the square already cut, so both sizes show the same framing.
    const small = await scratch(resizeToCover(full.uri, AVATAR_SMALL_SIZE));
    const avatarId = await stay.within(() => uploadPair(full, small, conversationId));
    if (conversationId) await groupActions.setAvatar(conversationId, avatarId);
    else useAuthStore.getState().updateUser(await confirmAvatar(avatarId));
    return "saved";
  });
}

/**
 * The id is given back only after both files are stored, so the caller never sets an avatar that
 * lacks one of them.
 */
async function uploadPair(full: ImageFile, small: ImageFile, conversationId?: string): Promise<string> {
  const sizes = { sizeFull: full.size, sizeSmall: small.size };
  const slots = conversationId
    ? (await chatApi.uploadAvatar(conversationId, sizes)).data
    : await requestUploadUrls(sizes);
  await putToPresigned(slots.uploadUrl, full.uri, slots.maxBytes);
  await putToPresigned(slots.uploadUrlSmall, small.uri, slots.maxBytes);
  return slots.avatarId;
}
