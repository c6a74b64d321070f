import type { ChatMessage, MessageRef } from "../../../chatdata/model/message";
import { encodeDeleteEnvelope, encodeEditEnvelope } from "../../../content/envelope/encode";
import { assertEditFits, type RichTextValue } from "../../../content/richText";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { askBeforeLeaving } from "../../../platform/unsavedWork";
import { HUB_REPEAT_WITHIN_MS, untilAnswered } from "../../../session/transport/untilAnswered";
import { type Period, serverTimeOf } from "../period";
import { noteCorrection } from "./corrections";
import { inTurn } from "./inTurn";
import { statusOf } from "./status";
import { sendCommand, transmitCommand, WAKES_NOBODY } from "./transmit";

/**
 * The row changes only after the server has taken the edit. Its status is read within the conversation's turn, because
 * the message may be going out at this very moment.
 */
export async function sendEditMessage(
  period: Period,
  conversationId: string,
  peerUserId: string | undefined,
  { senderId, msgId }: MessageRef,
  text: RichTextValue,
): Promise<void> {
  assertEditFits(text);
  const route = { conversationId, peerUserId };
  const edit = { conversationId, senderId, targetMsgId: msgId, body: text.body, entities: text.entities };

  async function editInTurn(): Promise<void> {
    const row = await period.db.getMessageByAddress(conversationId, senderId, msgId);
    const status = row && statusOf(period, row);
    if (status === "queued" || status === "failed") {
      await noteCorrection(period, msgId);
      // The next flush or retry sends the new text as the message itself.
      return period.writer.applyEdit(edit);
    }

    const envelope = encodeEditEnvelope(conversationId, msgId, text);
    const answer = await untilTaken(period, () => transmitCommand(period, route, envelope, WAKES_NOBODY));
    // Everybody else has this time too, so of two edits from two devices the same one wins everywhere.
    await period.writer.applyEdit({ ...edit, editedAt: serverTimeOf(period, answer) });
  }
  return askBeforeLeaving(inTurn(period, conversationId, editInTurn, { offlineToo: true }));
}

/** Deletes for everyone. The row changes only after the server has taken the deletion. */
export async function sendDeleteMessage(
  period: Period,
  conversationId: string,
  peerUserId: string | undefined,
  message: ChatMessage,
): Promise<void> {
  const { senderId, msgId, mediaPath, mediaThumbPath } = message;
  const route = { conversationId, peerUserId };
  const envelope = encodeDeleteEnvelope(conversationId, msgId);
  await askBeforeLeaving(untilTaken(period, () => sendCommand(period, route, envelope, WAKES_NOBODY)));
  deleteOwnBlobs(period, message);
  await period.writer.applyDelete({
    conversationId,
    senderId,
    targetMsgId: msgId,
    known: { mediaPath, mediaThumbPath },
  });
}

/**
 * Others may have a change although its answer was lost, so its repeat waits a while for the connection. A change that has
 * no network to go out by in the first place fails at once.
 */
export async function untilTaken<Answer>(period: Period, send: () => Promise<Answer>): Promise<Answer> {
  const { hub, keepConnected } = period;
  const letGo = keepConnected();
  try {
    await hub.whenConnected(WAKES_NOBODY);
    return await untilAnswered(() => hub.whenConnected({}).then(send), HUB_REPEAT_WITHIN_MS);
  } finally {
    letGo?.();
  }
}

/** A forward points at the blobs of the original, which has to keep them. */
function deleteOwnBlobs({ state, hooks }: Period, { media, forwardedFrom, senderId }: ChatMessage) {
  if (!media || forwardedFrom || senderId !== state.myUserId()) return;
  bestEffort(
    hooks.deleteOwnMedia(media.thumb ? [media.blobId, media.thumb.blobId] : [media.blobId]),
    "[chat] файлы удалённого медиа не удалены на сервере:",
  );
}
