import { type Stop, stopAll } from "../../foundation/async/stop";
import { onReturn } from "../../foundation/onReturn";
import { Image } from "../../foundation/trackedToolkit";
import { AvatarCache } from "../../platform/avatarCache";
import { buildAvatarUrl, type PictureSize } from "./addresses";
import { useAvatarProvidersStore } from "./providersStore";

// A new picture has a new id, and with it a new key: a cached file is never checked again.
let knownFiles = new Map<string, string>();

export function avatarCacheKey(userId: string, avatarId: string, size: PictureSize): string {
  return `${userId}_${avatarId}_${size}`;
}

/** The name under which the native module stores the file of a key. */
export function sanitizeCacheKey(key: string): string {
  return key.replace(/[^\w.-]/g, "_");
}

export function buildLocalAvatarPath(
  dir: string,
  userId: string,
  avatarId: string,
  size: PictureSize,
): string {
  return `file://${dir}/${sanitizeCacheKey(avatarCacheKey(userId, avatarId, size))}.jpg`;
}

/** Returns the address that the picture has if it is cached, without checking that it is. */
export function localCandidateUri(userId: string, avatarId: string, size: PictureSize): string | null {
  const dir = AvatarCache.get()?.avatarsDir;
  return dir ? buildLocalAvatarPath(dir, userId, avatarId, size) : null;
}

export function hasFileCache(): boolean {
  return AvatarCache.get()?.ensureFile !== undefined;
}

/** The local address of the picture, or null when no file could be had. Never rejects. */
export async function ensureCachedAvatar(
  url: string,
  userId: string,
  avatarId: string,
  size: PictureSize,
): Promise<string | null> {
  const ensureFile = AvatarCache.get()?.ensureFile;
  if (!ensureFile) {
    Image.prefetch(url).catch(() => false);
    return null;
  }
  const key = avatarCacheKey(userId, avatarId, size);
  // A download that outlasts a clearing writes to the old map, since its file is deleted with the rest.
  const files = knownFiles;
  try {
    const file = files.get(key) ?? (await ensureFile(url, key));
    files.set(key, file);
    return file;
  } catch (error) {
    console.warn("[avatar] не удалось закэшировать файл:", error);
    return null;
  }
}

/** For a file that did not load: the device may have dropped it. */
export function forgetCachedAvatar(userId: string, avatarId: string, size: PictureSize): void {
  knownFiles.delete(avatarCacheKey(userId, avatarId, size));
}

/** Tries for a picture that could not be had: on every return, and when the server has said where pictures are. */
export function whenPictureComes(
  userId: string,
  avatarId: string,
  size: PictureSize,
  show: () => void,
): Stop {
  async function look() {
    const url = buildAvatarUrl(useAvatarProvidersStore.getState().providers, userId, avatarId, size);
    if (url && (await ensureCachedAvatar(url, userId, avatarId, size))) show();
  }
  return stopAll([onReturn(() => void look()), useAvatarProvidersStore.subscribe(() => void look())]);
}

export function prefetchAvatar(userId: string | null | undefined, avatarId: string | null | undefined): void {
  if (!userId || !avatarId) return;
  const url = buildAvatarUrl(useAvatarProvidersStore.getState().providers, userId, avatarId, "small");
  if (url) void ensureCachedAvatar(url, userId, avatarId, "small");
}

export async function clearAvatarDiskCache(): Promise<void> {
  knownFiles = new Map();
  try {
    await AvatarCache.get()?.clear?.();
  } catch (error) {
    console.warn("[avatar] не удалось очистить кэш файлов:", error);
  }
}
