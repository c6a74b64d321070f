/*
 * Answers with the sticker sets for the language asked for, and lets a caller who already has that
 * answer skip the download.
 */
import type { StickersMethods } from "../../src/wire/stickers";
import { object, text } from "../core/checks";
import { stickerSets } from "../stickers/stickers";
import type { Service } from "./method";

export const stickersMethods: Service<keyof StickersMethods> = {
  "stickers.getStickerSets": {
    verb: "GET",
    conditional: true,
    input: object({ lang: text }),
    run: (_, { lang }) => ({ sets: stickerSets(lang) }),
  },
};
