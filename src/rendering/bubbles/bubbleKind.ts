import type { ChatMessage, MessageKind } from "../../chatdata/model/message";
import { messageMediaKind } from "../../chatdata/previews/messagePreview";
import type { MediaKind } from "../../content/envelope/payloads";
import { emojiOnlyCount } from "../../uikit/emoji/emojiText";
import type { MessageBubbleProps } from "./bubbleProps";

/** What a message holds. */
export type ContentKind = Exclude<MessageKind, "media" | "system"> | MediaKind | "emoji" | "tombstone";

/** A row shows the message's content, or something that stands in for it, such as an album or a veil. */
export type BubbleKind = ContentKind | "album" | "veil";

export function contentKindOf(message: ChatMessage): ContentKind {
  if (message.deleted) return "tombstone";
  switch (message.kind) {
    case "media":
      return messageMediaKind(message) ?? "text";
    case "text":
      return emojiOnlyCount(message.body) > 0 ? "emoji" : "text";
    case "system":
      return "text";
    default:
      return message.kind;
  }
}

export function bubbleKindOf(
  content: ContentKind,
  { veiled, collage = [] }: Pick<MessageBubbleProps, "veiled" | "collage">,
): BubbleKind {
  if (veiled) return "veil";
  return collage.length > 1 ? "album" : content;
}

/** These have no footer to hold their reactions, which stand below the row instead. */
export function isBubbleless(content: ContentKind): boolean {
  return content === "sticker" || content === "emoji" || content === "videoNote";
}
