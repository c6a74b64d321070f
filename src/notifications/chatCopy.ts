/*
 * Turns an incoming notice into the title and body of a notification. `previewLineOf` first
 * reduces the notice to one line according to its kind, and `previewNotificationCopy` then places
 * the chat's and the sender's names around that line. The line is also returned by itself.
 */
import {
  groupCallPreviewLabel,
  liveLocationPreviewLabel,
  locationPreviewLabel,
  mediaPreviewLabel,
  stickerPreviewLabel,
  withDetail,
} from "../chatdata/previews/messagePreview";
import { clipToGraphemes } from "../content/text/graphemes";
import type { IncomingNotice } from "../engine/chatEngine";
import { t } from "../foundation/i18n/translate";
import type { ConversationType } from "../wire/chat";

/** Both limits are in UTF-16 units. */
export const CHAT_PUSH_BODY_MAX = 200;
const REACTION_TARGET_MAX = 60;

/** The title of a notification whose sender has no name. */
export const APP_NAME = "Zuna";

export interface ChatNotificationCopy {
  title: string;
  body: string;
  /** The body without the sender's name. */
  text: string;
}

export function clampPushText(text: string): string {
  // The ellipsis comes on top of the limit, so a cut text can have 201 units. The clip keeps whole
  // graphemes and may end earlier.
  return text.length > CHAT_PUSH_BODY_MAX ? `${clipToGraphemes(text, CHAT_PUSH_BODY_MAX)}…` : text;
}

export function reactionNotificationText(emoji: string, targetPreview: string): string {
  if (!targetPreview) return t("notif.reaction", { emoji });
  const fits = targetPreview.length <= REACTION_TARGET_MAX;
  // Here one unit is set aside, so the quoted text stays within 60 including its ellipsis.
  const text = fits ? targetPreview : `${clipToGraphemes(targetPreview, REACTION_TARGET_MAX - 1)}…`;
  return t("notif.reactionTo", { emoji, text });
}

export function previewNotificationCopy(
  line: string,
  conversationType: ConversationType,
  chatTitle: string | undefined,
  senderName: string,
): ChatNotificationCopy {
  // Outside a group the title already names the sender, so the body does not, and `chatTitle` is
  // not used.
  if (conversationType !== "group") return { title: senderName || APP_NAME, body: line, text: line };
  // The name goes before a line that has already been cut, so the limit holds for the line and not
  // for the whole body.
  const body = senderName ? `${senderName}: ${line}` : line;
  // `||` lets an empty title or name fall through to the next choice, which `??` would not.
  return { title: chatTitle || senderName || APP_NAME, body, text: line };
}

function previewLineOf(notice: IncomingNotice): string {
  // There is no default case, so under strict null checks a new kind of notice fails to compile
  // until it gets a line here.
  switch (notice.kind) {
    case "text":
      return clampPushText(notice.body);
    case "media":
      return clampPushText(withDetail(mediaPreviewLabel(notice.mediaKind), notice.caption));
    case "reaction":
      return clampPushText(reactionNotificationText(notice.emoji, notice.targetPreview));
    case "contact":
      return t("chats.preview.contact");
    case "sticker":
      return stickerPreviewLabel(notice.emoji);
    case "location":
      return locationPreviewLabel(notice.address);
    case "live_location":
      return liveLocationPreviewLabel();
    case "group_call":
      return groupCallPreviewLabel();
  }
}

export function chatNotificationCopy(notice: IncomingNotice, senderName: string): ChatNotificationCopy {
  return previewNotificationCopy(
    previewLineOf(notice),
    notice.conversationType,
    notice.chatTitle,
    senderName,
  );
}
