/*
 * Keeps the two parts of the sticker catalogue in the key-value store as JSON, each under its own
 * key, so that one can be saved without the other. Stored data is checked again on reading, and
 * malformed entries are left out.
 */
import { isString } from "../../content/envelope/members";
import { isRecord } from "../../foundation/json";
import { getItem, setItem } from "../../platform/keyValueStore";
import { parseStickerSets, type StickerCatalogue } from "./stickerPacks";

const KEYS = { packs: "stickers.packs", files: "stickers.files" };

export async function readStoredCatalogue(): Promise<StickerCatalogue> {
  // Broken JSON in either part rejects the whole read, so the caller has to catch it.
  const [packs, files] = await Promise.all([readJson(KEYS.packs), readJson(KEYS.files)]);
  const paths = Object.entries(isRecord(files) ? files : {}).flatMap(([key, path]) =>
    isString(path) ? [[key, path] as const] : [],
  );
  return { packs: parseStickerSets(packs), files: Object.fromEntries(paths) };
}

/** Never fails: what is not saved is only fetched once more. */
export async function saveCatalogue(
  catalogue: StickerCatalogue,
  part: keyof StickerCatalogue,
): Promise<void> {
  try {
    await setItem(KEYS[part], JSON.stringify(catalogue[part]));
  } catch (error) {
    console.warn(`[stickers] не удалось сохранить ${KEYS[part]}:`, error);
  }
}

async function readJson(key: string): Promise<unknown> {
  // A key that was not written yet gives null, which ends as an empty part.
  return JSON.parse((await getItem(key)) ?? "null");
}
