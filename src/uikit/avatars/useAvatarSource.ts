import { useCallback, useEffect, useState } from "react";
import { buildAvatarUrl, pictureSizeFor } from "./addresses";
import { ensureCachedAvatar, localCandidateUri, whenPictureComes } from "./avatarFiles";
import { useAvatarProvidersStore } from "./providersStore";

export interface AvatarSource {
  uri: string | null;
  /** For the image that shows `uri`: moves on to the next address. */
  onError(): void;
}

/**
 * The cached file first, then the network, then nothing. A picture that is not cached yet costs one failed
 * local load; in return a cached one shows without anybody having to ask whether it is there.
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
  const [failed, setFailed] = useState({ picture, local: false, remote: false });
  if (failed.picture !== picture) setFailed({ picture, local: false, remote: false });

  useEffect(() => {
    if (remote && userId && avatarId) void ensureCachedAvatar(remote, userId, avatarId, size);
  }, [remote, userId, avatarId, size]);

  const isMissing = failed.remote;
  useEffect(() => {
    if (!isMissing || !userId || !avatarId) return;
    return whenPictureComes(userId, avatarId, size, () =>
      setFailed((before) => ({ ...before, local: false, remote: false })),
    );
  }, [isMissing, userId, avatarId, size]);

  const showsLocal = local !== null && !failed.local;
  // Stable, because an image starts its load anew whenever it is given another handler.
  const onError = useCallback(
    () => setFailed((before) => (showsLocal ? { ...before, local: true } : { ...before, remote: true })),
    [showsLocal],
  );

  if (showsLocal) return { uri: local, onError };
  return { uri: failed.remote ? null : remote, onError };
}
