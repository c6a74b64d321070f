import { withDeadline } from "../foundation/async/withDeadline";
import { buildAvatarUrl } from "../uikit/avatars/addresses";
import { ensureCachedAvatar, hasFileCache } from "../uikit/avatars/avatarFiles";
import { useAvatarProvidersStore } from "../uikit/avatars/providersStore";

/** A ring must not wait long for a picture. The download goes on, so the next notification has it. */
const AVATAR_WAIT_MS = 2000;

/** A local file where the device caches avatars, else the remote address. Never rejects. */
export async function notificationAvatarUrl(
  userId: string | null | undefined,
  avatarId: string | null | undefined,
): Promise<string | undefined> {
  if (!userId || !avatarId) return undefined;
  try {
    await useAvatarProvidersStore.getState().hydrate();
    const url = buildAvatarUrl(useAvatarProvidersStore.getState().providers, userId, avatarId, "small");
    if (!url || !hasFileCache()) return url ?? undefined;
    const file = ensureCachedAvatar(url, userId, avatarId, "small");
    return (await withDeadline(file, AVATAR_WAIT_MS, null)) ?? undefined;
  } catch (error) {
    console.warn("[notif] не удалось получить аватар:", error);
    return undefined;
  }
}
