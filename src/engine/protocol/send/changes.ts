import type { ChatMessage, MessageRef } from "../../../chatdata/model/message";
import { encodeDeleteEnvelope, encodeEditEnvelope } from "../../../content/envelope/encode";
import { assertEditFits, type RichTextValue } from "../../../content/richText";
import { t } from "../../../foundation/i18n/translate";
import { type ProtocolContext, routeTo, sessionOver } from "../context";
import { noteCorrection } from "./corrections";
import { sendEnvelope, WAKES_NOBODY } from "./sendEnvelope";

/**
 * The row changes only after the server has taken the edit. Its status is read anew, because the message may
 * have gone out since the user began to edit it.
 */
export async function sendEditMessage(
  context: ProtocolContext,
  conversationId: string,
  peerUserId: string | undefined,
  { senderId, msgId }: MessageRef,
  text: RichTextValue,
): Promise<void> {
  assertEditFits(text);
  const route = routeTo(context, conversationId, peerUserId);
  const row = await (await context.db()).getMessageByAddress(conversationId, senderId, msgId);
  if (sessionOver(context, route.epoch, `правка ${msgId}`)) return;
  const status = row?.status;
  const edit = { conversationId, senderId, targetMsgId: msgId, body: text.body, entities: text.entities };
  if (status === "failed") await noteCorrection(context, msgId);
  // The next flush or retry sends the new text as the message itself.
  if (status === "queued" || status === "failed") return context.writer.applyEdit(edit);

  await sendEnvelope(context, route, encodeEditEnvelope(conversationId, msgId, text), WAKES_NOBODY);
  if (sessionOver(context, route.epoch, `правка ${msgId}`)) return;
  await context.writer.applyEdit({ ...edit, editedAt: context.now() });
}

/** Deletes for everyone. The row changes only after the server has taken the deletion. */
export async function sendDeleteMessage(
  context: ProtocolContext,
  conversationId: string,
  peerUserId: string | undefined,
  message: ChatMessage,
): Promise<void> {
  const { senderId, msgId, mediaPath, mediaThumbPath } = message;
  const route = routeTo(context, conversationId, peerUserId);
  await sendEnvelope(context, route, encodeDeleteEnvelope(conversationId, msgId), WAKES_NOBODY);
  if (sessionOver(context, route.epoch, `удаление ${msgId}`)) return;
  deleteOwnBlobs(context, message);
  await context.writer.applyDelete({
    conversationId,
    senderId,
    targetMsgId: msgId,
    placeholder: t("chats.deletedMessage"),
    known: { mediaPath, mediaThumbPath },
  });
}

/** A forward points at the blobs of the original, which has to keep them. */
function deleteOwnBlobs({ state, hooks }: ProtocolContext, { media, forwardedFrom, senderId }: ChatMessage) {
  if (!media || forwardedFrom || senderId !== state.myUserId()) return;
  hooks
    .deleteOwnMedia(media.thumb ? [media.blobId, media.thumb.blobId] : [media.blobId])
    .catch((error) => console.warn("[chat] файлы удалённого медиа не удалены на сервере:", error));
}
