import type { ConversationMeta } from "../../chatdata/model/conversation";
import type { ChatMessage } from "../../chatdata/model/message";
import { seriesRichText } from "../../chatdata/thread/seriesText";
import { reactionActions } from "../../chats/actions/reactionActions";
import { richTextToPlain } from "../../content/richText";
import { requestPlaceholderAgain } from "../../engine/chatEngine";
import { bestEffort } from "../../foundation/async/bestEffort";
import { formatCoords } from "../../foundation/format/coordinates";
import { setString } from "../../platform/clipboard";
import { rememberCopy } from "../composer/draft/richPaste";

export function react({ id, peerUserId }: ConversationMeta, message: ChatMessage, emoji: string): void {
  reactionActions.react(id, peerUserId, message, emoji);
}

/** Copying one part of a long message copies the whole text. The composer can paste it with its formatting. */
export function copyText(message: ChatMessage, window: readonly ChatMessage[]): void {
  const rich = seriesRichText(window, message);
  const plain = richTextToPlain(rich);
  setString(plain);
  rememberCopy({ plain, rich });
}

export function copyCoords({ location }: ChatMessage): void {
  if (location) setString(formatCoords(location));
}

/** A placeholder stands under the server's id of the message that it replaces. */
export function requestAgain({ conversationId, msgId: serverId }: ChatMessage): void {
  bestEffort(requestPlaceholderAgain(conversationId, serverId), "[heal] «Запросить снова» не удалось:");
}
