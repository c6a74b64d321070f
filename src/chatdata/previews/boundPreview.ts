import type { StickerRef } from "../../content/envelope/payloads";
import { findSticker } from "../stickers/stickerStore";
import { type PreviewSource, messagePreviewText as previewText } from "./messagePreview";

export function stickerEmoji(sticker: StickerRef): string | undefined {
  return findSticker(sticker)?.emoji;
}

/** The message in one line, a sticker with its emoji from the loaded catalogue. */
export function messagePreviewText(message: PreviewSource): string {
  return previewText(message, stickerEmoji);
}
