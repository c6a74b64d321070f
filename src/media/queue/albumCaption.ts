// An album's caption stands in its first message, and what is too long for it in texts behind the last one.
// Neither may be lost with a photo that is not sent.

import { chatWriter } from "../../chatdata/chatData";
import { chatDbLazy } from "../../chatdata/db/handle";
import type { ChatMessage } from "../../chatdata/model/message";
import type { OutgoingMediaRow } from "../../chatdata/model/outgoingMedia";
import { passCaptionRest, retrySendMessage } from "../../engine/chatEngine";
import { myUserId } from "../../session/account/myUserId";

/** `others` are the members of the album that can still be sent, in their order. */
export async function passCaptionOn(
  { conversationId, msgId }: OutgoingMediaRow,
  others: readonly OutgoingMediaRow[],
): Promise<void> {
  await passCaptionRest(msgId, others.at(-1)?.msgId);
  const [heir] = others;
  if (!heir) return;
  const senderId = myUserId();
  const message = await chatDbLazy.getMessageByAddress(conversationId, senderId, msgId);
  if (!message?.body) return;
  const { body, entities } = message;
  await chatWriter.applyEdit({ conversationId, senderId, targetMsgId: heir.msgId, body, entities });
  await chatWriter.applyEdit({ conversationId, senderId, targetMsgId: msgId, body: "" });
}

/** The texts behind an album have failed if it was given up before, or if the app was started anew meanwhile. */
export async function retryCaptionRest(message: ChatMessage): Promise<void> {
  const { conversationId, senderId, groupId } = message;
  if (!groupId) return;
  const group = await chatDbLazy.getGroupMessages(conversationId, senderId, groupId);
  const isOut = group.some(({ msgId, status }) => msgId === message.msgId && status !== "failed");
  if (!isOut || group.some(({ kind, status }) => kind === "media" && status === "sending")) return;
  const text = group.find(({ kind, status }) => kind === "text" && status === "failed");
  if (text) await retrySendMessage(conversationId, text.msgId);
}
