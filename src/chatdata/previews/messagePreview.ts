/*
 * Turns a message into the one line of text that stands for it. Deletion is checked first, then
 * the kind picks a translated label, and a caption or an address is joined on behind it. The emoji
 * of a sticker comes through a function the caller passes in, so nothing here reads the sticker
 * catalogue. The label functions are exported on their own and need no whole message.
 */
import type { MediaKind, StickerRef } from "../../content/envelope/payloads";
import { formatMediaDuration } from "../../foundation/format/durations";
import { t } from "../../foundation/i18n/translate";
import type { ChatMessage } from "../model/message";

export type StickerEmojiLookup = (sticker: StickerRef) => string | undefined;

export type PreviewSource = Pick<
  ChatMessage,
  "kind" | "body" | "deleted" | "deletedNotice" | "media" | "pendingMediaKind" | "sticker" | "location"
>;

const UNKNOWN_STICKER_MARK = "🏷";

/** The message in one line, at full length: where to cut is up to whoever shows it. */
export function messagePreviewText(message: PreviewSource, stickerEmoji?: StickerEmojiLookup): string {
  // Comes before the kind, since a deleted message may still carry its media and body, which must
  // not show.
  if (message.deleted) return tombstoneText(message);
  switch (message.kind) {
    case "media":
      return mediaPreviewText(message);
    case "contact":
      return t("chats.preview.contact");
    case "sticker":
      // No sticker, no lookup and an emoji that is not found all end as undefined, which the label
      // replaces by its mark.
      return stickerPreviewLabel(message.sticker && stickerEmoji?.(message.sticker));
    case "location":
      return locationPreviewLabel(message.location?.address);
    case "live_location":
      return liveLocationPreviewLabel();
    case "group_call":
      return groupCallPreviewLabel();
    case "text":
    case "system":
      return message.body;
  }
}

function mediaPreviewText(message: PreviewSource): string {
  const kind = messageMediaKind(message);
  // Without a known media kind there is no label to choose, so the body stands alone, even when it
  // is empty.
  if (!kind) return message.body;
  const durationMs = message.media?.durationMs;
  const label = kind === "voice" && durationMs ? voicePreviewLabel(durationMs) : mediaPreviewLabel(kind);
  return withDetail(label, message.body);
}

export function withDetail(label: string, detail: string | undefined): string {
  return detail ? `${label} · ${detail}` : label;
}

export function tombstoneText(message?: Pick<ChatMessage, "deletedNotice">): string {
  const notice = message?.deletedNotice;
  return notice ? t(`chats.unavailable.${notice}`) : t("chats.deletedMessage");
}

/** An own message has no descriptor until its upload has finished. */
export function messageMediaKind(
  message: Pick<ChatMessage, "media" | "pendingMediaKind">,
): MediaKind | undefined {
  return message.media?.mediaKind ?? message.pendingMediaKind;
}

export function mediaPreviewLabel(kind: MediaKind): string {
  return t(`chats.preview.${kind}`);
}

export function voicePreviewLabel(durationMs: number): string {
  return t("chats.preview.voiceDuration", { duration: formatMediaDuration(durationMs) });
}

export function locationPreviewLabel(address?: string): string {
  return withDetail(t("chats.preview.location"), address);
}

export function liveLocationPreviewLabel(): string {
  return t("chats.preview.live");
}

export function groupCallPreviewLabel(): string {
  return t("chats.preview.groupCall");
}

export function stickerPreviewLabel(emoji?: string): string {
  // Uses || and not ??, so that an empty emoji gets the mark too.
  return `${emoji || UNKNOWN_STICKER_MARK} ${t("chats.preview.sticker")}`;
}
