import { documentDir, mkdir, readText, writeText } from "../../platform/files";
import { bareHttp } from "../../platform/http";
import { getApiBaseUrl } from "../../session/transport/endpointStore";
import { safeName } from "../files/safeName";
import type { Sticker, StickerPack } from "./stickerPacks";

const DOWNLOAD_TIMEOUT_MS = 30_000;

/** Parsed animations are cached by path. A new version of a pack has new paths, so an entry never goes stale. */
const animations = new Map<string, unknown>();

export function stickerFileUrl(url: string): string {
  if (/^https?:\/\//i.test(url)) return url;
  return `${getApiBaseUrl()}${url.startsWith("/") ? "" : "/"}${url}`;
}

/** Completes with the path of the stored file. */
export async function downloadSticker(pack: StickerPack, sticker: Sticker): Promise<string> {
  // The file may lie on another host, which must not see the API client's token.
  const { data } = await bareHttp.get<string>(stickerFileUrl(sticker.url), {
    responseType: "text",
    timeout: DOWNLOAD_TIMEOUT_MS,
  });
  // Throws for a proxy's error page, which would otherwise stand in for the sticker for good.
  JSON.parse(data);
  const directory = `${documentDir}/stickers/${safeName(pack.id)}/${pack.version}`;
  const path = `${directory}/${safeName(sticker.id)}.json`;
  await mkdir(directory);
  await writeText(path, data);
  return path;
}

/** The parsed animation, or null when the file cannot be read. */
export async function loadStickerAnimation(path: string): Promise<unknown> {
  try {
    if (!animations.has(path)) animations.set(path, JSON.parse(await readText(path)));
    return animations.get(path);
  } catch (error) {
    console.warn("[stickers] не прочитался файл стикера:", error);
    return null;
  }
}
