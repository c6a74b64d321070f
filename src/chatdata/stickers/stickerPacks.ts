/*
 * Turns untyped data into well-formed sticker packs, and maps a sticker to its downloaded file.
 * Parsing leaves out bad parts instead of rejecting the whole list. File keys contain the version
 * of the pack, so a file of an old version is not found once the version has changed.
 */
import { isList, isNumber, isString, optional } from "../../content/envelope/members";
import type { StickerRef } from "../../content/envelope/payloads";
import { isRecord } from "../../foundation/json";
import type { StickerSet } from "../../wire/stickers";

export type StickerPack = StickerSet;
export type Sticker = StickerPack["stickers"][number];

export interface StickerCatalogue {
  packs: StickerPack[];
  /** By `stickerFileKey`, the local path of each downloaded animation. */
  files: Record<string, string>;
}

/** Keeps what is well formed; a pack left without stickers is dropped. */
export function parseStickerSets(raw: unknown): StickerPack[] {
  // Input that is no list gives no packs; an undefined pack becomes an empty list, which flatMap
  // leaves out.
  return isList(raw) ? raw.flatMap((set) => parsePack(set) ?? []) : [];
}

function parsePack(raw: unknown): StickerPack | undefined {
  if (!isRecord(raw)) return undefined;
  const { id, version } = raw;
  // A bad id, version or sticker list costs the whole pack, a bad sticker only itself.
  if (!isString(id) || !isNumber(version) || !isList(raw.stickers)) return undefined;
  const stickers = raw.stickers.flatMap((sticker) => parseSticker(sticker) ?? []);
  return stickers.length > 0
    ? { id, title: optional(raw.title, isString) ?? id, version, stickers }
    : undefined;
}

function parseSticker(raw: unknown): Sticker | undefined {
  if (!isRecord(raw)) return undefined;
  const { id, url, emoji } = raw;
  return isString(id) && isString(url) && isString(emoji) ? { id, url, emoji } : undefined;
}

export function stickerFileKey(packId: string, version: number, stickerId: string): string {
  return `${packId}/${version}/${stickerId}`;
}

/** The sticker's file in the current version of its pack. */
export function stickerFilePath({ packs, files }: StickerCatalogue, ref: StickerRef): string | undefined {
  const pack = packs.find(({ id }) => id === ref.pack);
  // Undefined for an unknown pack as well as for a file that is not downloaded.
  return pack && files[stickerFileKey(pack.id, pack.version, ref.id)];
}
