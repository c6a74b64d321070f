import { groupActions } from "../../chats/actions/groupActions";
import { chatApi } from "../../engine/chatApi";
import type { ImageFile } from "../../platform/images";
import type { MainRoutes } from "../../routes/routes";
import { useAuthStore } from "../../session/account/authStore";
import { myUserId } from "../../session/account/myUserId";
import { appConfig } from "../../session/config/appConfigStore";
import { confirmAvatar, requestUploadUrls } from "../../uikit/avatars/avatarApi";
import { putToPresigned } from "../../uikit/avatars/putToPresigned";
import { moodEpoch, useMoodPhotosStore } from "../moods/moodPhotosStore";
import { uploadMoodPhoto } from "../moods/uploadMoodPhoto";
import {
  AVATAR_SMALL_SIZE,
  cutFullImage,
  type Framing,
  resizeToCover,
  withScratchImages,
} from "./avatarImages";

/** "outdated": the account was left while its picture was on the way. */
export type SaveOutcome = "saved" | "tooLarge" | "outdated";

/** Cuts the framed square and makes it the own photo, a group's photo or a new mood. */
export async function saveAvatar(photo: MainRoutes["AvatarEdit"], framing: Framing): Promise<SaveOutcome> {
  const userId = myUserId();
  try {
    return await cutAndUpload(photo, framing);
  } catch (error) {
    if (myUserId() !== userId) return "outdated";
    throw error;
  }
}

function cutAndUpload(
  { uri, conversationId, target, moodKind = "smile" }: MainRoutes["AvatarEdit"],
  framing: Framing,
): Promise<SaveOutcome> {
  const epoch = moodEpoch();
  return withScratchImages(async (scratch) => {
    const full = await cutFullImage(uri, framing, scratch);
    if (full.size > appConfig().avatarMaxBytes) return "tooLarge";
    if (target === "mood") {
      const moods = await uploadMoodPhoto({ kind: "photo", uri: full.uri, fullSize: full.size }, moodKind);
      return useMoodPhotosStore.getState().applyIfEpoch(epoch, moods) ? "saved" : "outdated";
    }

    const avatarId = await uploadPair(
      full,
      await scratch(resizeToCover(full.uri, AVATAR_SMALL_SIZE)),
      conversationId,
    );
    if (conversationId) await groupActions.setAvatar(conversationId, avatarId);
    else useAuthStore.getState().updateUser(await confirmAvatar(avatarId));
    return "saved";
  });
}

async function uploadPair(full: ImageFile, small: ImageFile, conversationId?: string): Promise<string> {
  const sizes = { sizeFull: full.size, sizeSmall: small.size };
  const slots = conversationId
    ? (await chatApi.uploadAvatar(conversationId, sizes)).data
    : await requestUploadUrls(sizes);
  await putToPresigned(slots.uploadUrl, full.uri, slots.maxBytes);
  await putToPresigned(slots.uploadUrlSmall, small.uri, slots.maxBytes);
  return slots.avatarId;
}
