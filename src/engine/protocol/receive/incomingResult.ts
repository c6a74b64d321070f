/*
 * Defines what handling one envelope reports back, and builds the variant that a notification can
 * be made from. An outcome is either a bare kind or a notice, which joins the facts about the chat
 * with a part that depends on the kind of message. `messageNoticeOf` puts the two parts together
 * from the incoming message and the stored conversation.
 */
import type { ConversationMeta } from "../../../chatdata/model/conversation";
import type { StickerEmojiLookup } from "../../../chatdata/previews/messagePreview";
import type { IncomingMessage } from "../../../chatdata/writer/inputs";
import { withoutAbsent } from "../../../content/envelope/members";
import type { MediaKind } from "../../../content/envelope/payloads";
import type { ConversationType } from "../../../wire/chat";

interface NoticeChat {
  conversationId: string;
  conversationType: ConversationType;
  /** This and `chatAvatarId` are set only for a group. */
  chatTitle?: string;
  chatAvatarId?: string;
}

type NoticeContent =
  | { kind: "text"; body: string }
  | { kind: "media"; mediaKind: MediaKind; caption?: string; msgId: string; senderId: string }
  | { kind: "sticker"; emoji?: string }
  | { kind: "location"; address?: string }
  | { kind: "contact" | "live_location" | "group_call" };

/** What a notification is built from. */
export type IncomingNotice = NoticeChat &
  (NoticeContent | { kind: "reaction"; emoji: string; targetPreview: string });

/** This is the outcome of handling one envelope. */
export type IncomingResult = { kind: "duplicate" | "skipped" | "command" | "undecryptable" } | IncomingNotice;

/**
 * Tells nothing about the ACK: a dropped envelope ends with this result, and so does a postponed
 * one that stays held back.
 */
export const SKIPPED: IncomingResult = { kind: "skipped" };
export const COMMAND: IncomingResult = { kind: "command" };

export function noticeChatOf(
  conversationId: string,
  conversationType: ConversationType,
  stored: ConversationMeta | undefined,
): NoticeChat {
  // A direct chat gets no title or avatar here even when its stored record has them, and neither
  // does a group that is not stored yet.
  const group = conversationType === "group" ? stored : undefined;
  return withoutAbsent({
    conversationId,
    conversationType,
    chatTitle: group?.title,
    chatAvatarId: group?.avatarId,
  });
}

export function messageNoticeOf(
  message: IncomingMessage,
  stored: ConversationMeta | undefined,
  stickerEmoji: StickerEmojiLookup,
): IncomingNotice {
  return {
    ...noticeChatOf(message.conversationId, message.conversationType, stored),
    ...withoutAbsent(noticeContentOf(message, stickerEmoji)),
  };
}

function noticeContentOf(message: IncomingMessage, stickerEmoji: StickerEmojiLookup): NoticeContent {
  const { kind = "text", body, media, sticker, location, msgId, senderId } = message;
  // There is no default branch, so the compiler can point out a message kind that has no notice.
  switch (kind) {
    case "media":
      // Without its media record the message can still be announced by its body.
      if (!media) return { kind: "text", body };
      // An empty body becomes an absent caption, not an empty one.
      return { kind, mediaKind: media.mediaKind, caption: body || undefined, msgId, senderId };
    case "sticker":
      // The lookup runs only when there is a sticker; otherwise the emoji stays undefined.
      return { kind, emoji: sticker && stickerEmoji(sticker) };
    case "location":
      return { kind, address: location?.address };
    case "contact":
    case "live_location":
    case "group_call":
      return { kind };
    case "text":
    case "system":
      return { kind: "text", body };
  }
}
