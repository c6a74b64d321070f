import { resolveMemberName } from "../../chatdata/directory/memberName";
import type { ChatMessage } from "../../chatdata/model/message";
import { stickerEmoji } from "../../chatdata/previews/boundPreview";
import { chatReplySnippet, chatReplyThumbPath } from "../../chatdata/thread/replyPreview";
import type { ForwardRef, ReplyRef } from "../../content/envelope/payloads";
import { replyHeaderText } from "../../content/envelope/replyQuote";
import { t } from "../../foundation/i18n/translate";
import type { ForwardPreview } from "../../rendering/bubbles/parts/ForwardLabel";
import type { ReplyPreview } from "../../rendering/bubbles/parts/ReplyQuote";
import type { RowSetting } from "./threadRows";

/** `replied` is absent when the target lies outside the loaded window; the stored excerpt then stands in. */
export function replyPreviewOf(
  replyTo: ReplyRef,
  replied: ChatMessage | undefined,
  { authorName, actions }: RowSetting,
): ReplyPreview {
  const { senderId, msgId } = replyTo;
  const liveSnippet = replied && chatReplySnippet(replied, stickerEmoji);
  const { text, quote } = replyHeaderText(replyTo, liveSnippet, t("chats.reply.unavailable"));
  return {
    authorName: authorName(senderId),
    authorId: senderId,
    snippet: text,
    quote,
    thumbPath: replied && chatReplyThumbPath(replied),
    onPress: () => actions.current.jumpToAddress({ senderId, msgId }),
  };
}

/** The first sender is seldom in this conversation, so it is not the conversation that names them. */
export function forwardPreviewOf(
  { senderId, senderName }: ForwardRef,
  { self, personOf }: RowSetting,
): ForwardPreview {
  if (!senderId) return {};
  if (senderId === self.id) return { senderId, name: t("chats.you") };
  return { senderId, name: resolveMemberName({ ...personOf(senderId), fallbackName: senderName }) };
}
