import { chunks } from "../../foundation/lists";
import type { Sticker } from "./stickerPacks";

export function stickerRows<Item>(list: readonly Item[], size: number): Item[][] {
  return chunks(list, size);
}

/** The panel's list asks for the keys of its rows and of its sections alike. */
export function stickerRowKey(item: Pick<Sticker, "id">[] | { key?: string }, index: number): string {
  return Array.isArray(item)
    ? `${index}:${item.map(({ id }) => id).join(",")}`
    : `section:${item.key ?? index}`;
}
