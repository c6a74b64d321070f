import { useCallback, useEffect, useState } from "react";
import { buildAvatarUrl, pictureSizeFor } from "./addresses";
import { ensureCachedAvatar, forgetCachedAvatar, localCandidateUri, whenPictureComes } from "./avatarFiles";
import { useAvatarProvidersStore } from "./providersStore";

export interface AvatarSource {
  uri: string | null;
  /** For the image that shows `uri`: moves on to what can be shown in its place. */
  onError(): void;
}

/** Stands in for a picture that is on its way, so that the view has the shape of one with a picture. */
const BLANK_PICTURE = "data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7";

/** A picture is "guessed" to be cached until it fails to load, then "awaited", and in the end "there" or "missing". */
type Stage = "guessed" | "awaited" | "there" | "missing";

/**
 * The cached file, then nothing. A picture that is not cached yet costs one failed local load; in return a cached one
 * shows without anybody having to ask whether it is there. The network's address is shown only on a device without a
 * cache: a picture is checked on its way into the cache, and a stranger's may be made to exhaust the memory.
 */
export function useAvatarSource(
  userId: string | null | undefined,
  avatarId: string | null | undefined,
  points: number,
): AvatarSource {
  const size = pictureSizeFor(points);
  const remote = useAvatarProvidersStore(({ providers }) =>
    userId && avatarId ? buildAvatarUrl(providers, userId, avatarId, size) : null,
  );
  const local = userId && avatarId ? localCandidateUri(userId, avatarId, size) : null;

  const picture = `${userId}_${avatarId}_${size}`;
  const [shown, setShown] = useState<{ picture: string; stage: Stage }>({ picture, stage: "guessed" });
  if (shown.picture !== picture) setShown({ picture, stage: "guessed" });
  const { stage } = shown;

  const isAwaited = stage === "awaited";
  useEffect(() => {
    if (!userId || !avatarId) return;
    let isWanted = true;
    if (isAwaited) forgetCachedAvatar(userId, avatarId, size);
    const download = remote ? ensureCachedAvatar(remote, userId, avatarId, size) : Promise.resolve(null);
    void download.then((file) => {
      if (isAwaited && isWanted) setShown({ picture, stage: file ? "there" : "missing" });
    });
    return () => {
      isWanted = false;
    };
  }, [remote, userId, avatarId, size, picture, isAwaited]);

  const isMissing = stage === "missing";
  useEffect(() => {
    if (!isMissing || !userId || !avatarId) return;
    return whenPictureComes(userId, avatarId, size, () => setShown({ picture, stage: "there" }));
  }, [isMissing, userId, avatarId, size, picture]);

  const mayCome = local !== null && stage === "guessed";
  // Stable, because an image starts its load anew whenever it is given another handler.
  const onError = useCallback(
    () => setShown({ picture, stage: mayCome ? "awaited" : "missing" }),
    [picture, mayCome],
  );

  if (isMissing) return { uri: null, onError };
  return { uri: isAwaited ? BLANK_PICTURE : (local ?? remote), onError };
}
