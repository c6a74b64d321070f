import { cutsPair } from "../../content/text/characters";
import { t } from "../../foundation/i18n/translate";
import {
  PROTOCOL_KEYS,
  type ProtocolColumns,
  type ProtocolPatch,
  STORE_KEYS,
  type StorePatch,
} from "../model/conversation";
import type { ChatMessage } from "../model/message";
import { patchOf, presentKeys } from "../model/patch";
import { messagePreviewText, type StickerEmojiLookup } from "../previews/messagePreview";

/** In UTF-16 units, before the ellipsis. */
export const PREVIEW_MAX = 80;

export function previewOf(message: ChatMessage, own: boolean, stickerEmoji?: StickerEmojiLookup): string {
  const text = (own ? t("chats.youPrefix") : "") + messagePreviewText(message, stickerEmoji);
  if (text.length <= PREVIEW_MAX) return text;
  // Half a surrogate pair would not survive the way into the database.
  return `${text.slice(0, cutsPair(text, PREVIEW_MAX) ? PREVIEW_MAX - 1 : PREVIEW_MAX)}…`;
}

/** The store columns that the record sets or clears. */
export function storeColumnsOf(record: StorePatch): StorePatch {
  return Object.fromEntries(presentKeys(record, STORE_KEYS).map((key) => [key, record[key]]));
}

/** The patch that turns `before` into `after`. */
export function diffProtocol(before: ProtocolColumns | undefined, after: ProtocolColumns): ProtocolPatch {
  return patchOf(
    after,
    PROTOCOL_KEYS.filter((key) => !before || before[key] !== after[key]),
  );
}
