/*
 * Fetches the sticker sets for one language through the given transport and turns them into packs;
 * a failed request rejects to the caller.
 */
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import { parseStickerSets, type StickerPack } from "./stickerPacks";

export function createStickersApi(transport: ApiTransport) {
  return {
    async getStickerSets(lang: string): Promise<StickerPack[]> {
      const { data } = await transport.get("/api/stickers.getStickerSets", { params: { lang } });
      return parseStickerSets(data.sets);
    },
  };
}

export const stickersApi = createStickersApi(apiTransport);
