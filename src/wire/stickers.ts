import type { Get } from "./method";

export interface StickerSet {
  id: string;
  title: string;
  version: number;
  /** A `url` is absolute, or a path on the API origin. */
  stickers: { id: string; url: string; emoji: string }[];
}

export interface StickersMethods {
  "stickers.getStickerSets": Get<{ lang: string }, { sets: StickerSet[] }>;
}
