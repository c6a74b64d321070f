import { isVideoKind } from "../../content/envelope/payloads";
import type { ChatMessage } from "../model/message";
import {
  mediaPreviewLabel,
  messageMediaKind,
  messagePreviewText,
  type StickerEmojiLookup,
  tombstoneText,
  withDetail,
} from "../previews/messagePreview";

const SNIPPET_MAX = 80;
/** Leaves room for the label that stands before a caption. */
const CAPTION_MAX = 60;

export function chatReplySnippet(message: ChatMessage, stickerEmoji?: StickerEmojiLookup): string {
  if (message.deleted) return tombstoneText(message);
  if (message.kind !== "media" || !message.media) {
    return cut(messagePreviewText(message, stickerEmoji), SNIPPET_MAX);
  }
  return withDetail(mediaPreviewLabel(message.media.mediaKind), cut(message.body, CAPTION_MAX));
}

export function chatReplyThumbPath(message: ChatMessage): string | undefined {
  if (message.kind !== "media" || message.deleted) return undefined;
  const kind = messageMediaKind(message);
  if (kind === "photo") return message.mediaThumbPath ?? message.mediaPath;
  return isVideoKind(kind) ? message.mediaThumbPath : undefined;
}

/** Half a surrogate pair would be drawn as a replacement mark, so it goes too. */
function cut(text: string, length: number): string {
  return text.slice(0, length).replace(/[\uD800-\uDBFF]$/, "");
}
