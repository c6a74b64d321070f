import { cacheDir, exists, move, unlink } from "./files";
import { blobAt } from "./internal/files/largeFiles";
import { defineNativeModule } from "./internal/nativeModules";
import { mayBeAnimated } from "./internal/pictures/animated";
import { checkPictureHeader } from "./internal/pictures/header";
import { PlatformError } from "./nativeModule";
import { uuid } from "./random";
import { transfer } from "./transfers";

export interface AvatarCacheModule {
  avatarsDir?: string;
  /** The "file://" address of the picture, which is downloaded unless it is there. */
  ensureFile?(url: string, key: string): Promise<string>;
  clear?(): Promise<void>;
}

const DOWNLOAD_TIMEOUT_MS = 30_000;
/** Anybody may give themselves a picture, and a list shows dozens at once. Those that the app makes have 512 × 512. */
const MAX_PIXELS = 1024 ** 2;

const avatarsDir = `${cacheDir}/avatars`;
const downloads = new Map<string, Promise<string>>();

async function removeIfThere(path: string): Promise<void> {
  if (await exists(path)) await unlink(path);
}

/** The file gets its name only when it is whole and has been checked, so one that exists can be shown. */
async function fetchOnce(url: string, path: string): Promise<string> {
  if (await exists(path)) return `file://${path}`;
  const toPath = `${avatarsDir}/${uuid()}.part`;
  try {
    const { status } = await transfer({ method: "GET", url, toPath, timeoutMs: DOWNLOAD_TIMEOUT_MS }).done;
    if (status !== 200) throw new PlatformError("HTTP", `the avatar was answered with HTTP ${status}`);
    const picture = await blobAt(toPath);
    await checkPictureHeader(picture, MAX_PIXELS);
    // Ten large ones in a list held up the page for over a minute, and the app only makes still ones.
    if (await mayBeAnimated(picture)) throw new PlatformError("BAD_IMAGE", "the avatar is animated");
    await move(toPath, path);
    return `file://${path}`;
  } finally {
    await removeIfThere(toPath);
  }
}

export const AvatarCache = defineNativeModule<AvatarCacheModule>("AvatarCache", {
  avatarsDir,
  ensureFile(url, key) {
    const path = `${avatarsDir}/${key.replace(/[^\w.-]/g, "_")}.jpg`;
    const download = downloads.get(path) ?? fetchOnce(url, path).finally(() => downloads.delete(path));
    downloads.set(path, download);
    return download;
  },
  async clear() {
    // A picture that is still on its way would outlive the sign-out that asked for this.
    await Promise.allSettled(downloads.values());
    await removeIfThere(avatarsDir);
  },
});
