import type { Sticker, StickerPack } from "../../chatdata/stickers/stickerPacks";
import { stickerRowKey, stickerRows } from "../../chatdata/stickers/stickerRows";

export const STICKER_PANEL_COLUMNS = 5;
export const PACK_TITLE_HEIGHT = 28;

/** A row of the panel's list, with its place in it. One without stickers is the title of its pack. */
export interface StickerLine {
  key: string;
  pack: StickerPack;
  stickers?: Sticker[];
  offset: number;
  length: number;
}

export function stickerLines(packs: readonly StickerPack[], cellSize: number): StickerLine[] {
  const lines: StickerLine[] = [];
  let offset = 0;
  for (const pack of packs) {
    for (const stickers of [undefined, ...stickerRows(pack.stickers, STICKER_PANEL_COLUMNS)]) {
      const length = stickers ? cellSize : PACK_TITLE_HEIGHT;
      lines.push({
        key: stickerRowKey(stickers ?? { key: pack.id }, lines.length),
        pack,
        stickers,
        offset,
        length,
      });
      offset += length;
    }
  }
  return lines;
}

/** The pack of the first line in view. A scroll may stop a fraction of a point short of its goal. */
export function packIdAt(lines: readonly StickerLine[], scrollOffset: number): string | undefined {
  return lines.findLast(({ offset }) => offset <= scrollOffset + 1)?.pack.id;
}
