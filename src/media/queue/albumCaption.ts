// An album's caption and what it replies to stand in its first message, and what is too long for the caption in
// texts behind the last one. None of it may be lost with a photo that is not sent.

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
  const [message, next] = await Promise.all(
    [msgId, heir.msgId].map((id) => chatDbLazy.getMessageByAddress(conversationId, senderId, id)),
  );
  if (!message || !next || !(message.body || message.replyTo)) return;
  const { body, entities } = message.body ? message : next;
  const { replyTo } = message;
  await chatWriter.applyEdit({ conversationId, senderId, targetMsgId: heir.msgId, body, entities, replyTo });
  await chatWriter.applyEdit({ conversationId, senderId, targetMsgId: msgId, body: "", replyTo: null });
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
