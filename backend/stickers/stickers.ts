// The sticker packs. They are drawn in `art/` and written as animation files when they are first asked for.

import type { StickerSet } from "../../src/wire/stickers";
import { refuse } from "../core/refusal";
import { CACHE_FOR_GOOD, type Exchange, JSON_TYPE, send } from "../http/exchange";
import { animationFile } from "./animationFile";
import type { DrawnSticker } from "./art/drawing";
import { GINGER_CAT } from "./art/gingerCat";
import { LITTLE_THINGS } from "./art/littleThings";

export const STICKERS_PATH = "/stickers/";

/** Phones keep a pack's files for good, so a changed drawing needs a higher version. */
const PACKS = [
  { id: "ginger", version: 2, title: { ru: "Рыжик", en: "Ginger" }, stickers: GINGER_CAT },
  { id: "things", version: 2, title: { ru: "Всякая всячина", en: "Little things" }, stickers: LITTLE_THINGS },
];

const files = new Map<DrawnSticker, string>();

const pathOf = (pack: { id: string; version: number }, { id }: DrawnSticker) =>
  `${STICKERS_PATH}${pack.id}/${pack.version}/${id}.json`;

export function stickerSets(language: string): StickerSet[] {
  return PACKS.map((pack) => ({
    id: pack.id,
    version: pack.version,
    title: language === "ru" ? pack.title.ru : pack.title.en,
    stickers: pack.stickers.map((sticker) => ({
      id: sticker.id,
      emoji: sticker.emoji,
      url: pathOf(pack, sticker),
    })),
  }));
}

/** GET /stickers/<pack>/<version>/<sticker>.json, open to all. */
export function serveSticker({ response, url }: Exchange): void {
  const [sticker] = PACKS.flatMap((pack) =>
    pack.stickers.filter((drawn) => pathOf(pack, drawn) === url.pathname),
  );
  if (!sticker) refuse("NOT_FOUND");
  const file = files.get(sticker) ?? animationFile(sticker.art);
  files.set(sticker, file);
  send(response, 200, file, { "content-type": JSON_TYPE, "cache-control": CACHE_FOR_GOOD });
}
