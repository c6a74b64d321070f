/*
 * Passes the queue's reports about a row on to where they show: phases to the send queue store,
 * fractions to the progress store and the typing notice, failures to the message's status and to
 * alerts. Queue items are found by message id, progress by the media's address. Posters of videos
 * are made one at a time beside these reports, so an item may be forgotten before its poster is
 * ready.
 */
import { useChatStore } from "../../chatdata/chatData";
import { mediaAddress } from "../../chatdata/model/message";
import type { OutgoingMediaRow } from "../../chatdata/model/outgoingMedia";
import { fetchOrForget, markStatus } from "../../engine/chatEngine";
import { uploadActionFor } from "../../engine/typing/typingRules";
import { typingSender } from "../../engine/typing/typingSender";
import { bestEffort } from "../../foundation/async/bestEffort";
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { alertFailure } from "../../foundation/errors/alertFailure";
import { ApiErrorCode } from "../../foundation/errors/apiError";
import { t } from "../../foundation/i18n/translate";
import { createSerialQueue } from "../../platform/serialQueue";
import { myUserId } from "../../session/account/myUserId";
import { alertMediaTooLarge, alertOnlyAsFile } from "../limits";
import { posterUriOf } from "../prepare/preview";
import { useMediaProgressStore } from "../transfer/progressStore";
import { passCaptionOn } from "./albumCaption";
import type { MediaQueueDeps } from "./queueDeps";
import { UNDECODABLE } from "./queueErrors";
import { groupKeyOf } from "./queuePolicy";
import { queueItemIn, useSendQueueStore } from "./sendQueueStore";

/**
 * A row names no sender. What is queued here is the user's own, so their id completes the address.
 */
const addressOf = (row: OutgoingMediaRow) => mediaAddress({ ...row, senderId: myUserId() });

/** A decoded frame takes much memory. */
const inTurn = createSerialQueue();

/** A video may wait for minutes until its own preparation makes a poster. */
async function showPoster({ msgId, srcPath }: OutgoingMediaRow): Promise<void> {
  // Asked before the decoding, to spare it for an item that has gone while waiting its turn, and
  // again after it, because setItem would create a forgotten item anew in the phase "queued".
  const isWaiting = () => queueItemIn(useSendQueueStore.getState().items, msgId) !== undefined;
  const previewUri = isWaiting() ? await posterUriOf(srcPath) : undefined;
  if (isWaiting()) useSendQueueStore.getState().setItem(msgId, { previewUri });
}

/** Tells the bubbles, the peer and the user what the queue is doing. */
export const queueSink: MediaQueueDeps["sink"] = {
  phase(row, phase, floodUntil) {
    const { msgId, mediaKind, srcPath, prepared, lastError, pick } = row;
    // Must be read before setItem below, which creates the item. So a poster is asked for at an
    // item's first report and not at every phase.
    const isNew = !queueItemIn(useSendQueueStore.getState().items, msgId);
    const item = {
      phase,
      groupKey: groupKeyOf(row),
      bytes: prepared?.size,
      floodUntil,
      fileName: pick.fileName,
    };
    // For other kinds this is false and spreads to nothing, so a later phase leaves a video's
    // poster in place.
    const preview = mediaKind === "photo" && { previewUri: `file://${srcPath}` };
    useSendQueueStore.getState().setItem(msgId, { ...item, ...preview });
    if (isNew && mediaKind === "video" && !prepared) void inTurn(() => showPoster(row));
    diagLog("queue", `msgId=${msgId} фаза=${phase}${lastError ? ` ошибка=${lastError}` : ""}`);
  },

  forget: (msgId) => useSendQueueStore.getState().forget(msgId),

  prepareProgress(row, fraction) {
    const { setPrepareProgress, clearPrepareProgress } = useMediaProgressStore.getState();
    // Undefined means that there is no more progress to show. Zero is a real fraction, so a check
    // for falsy values would hide the start.
    if (fraction === undefined) clearPrepareProgress(addressOf(row));
    else setPrepareProgress(addressOf(row), fraction);
  },

  uploadProgress(row, fraction) {
    const { setProgress, clearProgress } = useMediaProgressStore.getState();
    if (fraction === undefined) {
      clearProgress(addressOf(row));
      // The typing notice goes by chat, not by message. Another upload to the same chat notes its
      // activity again with its next fraction.
      typingSender.cancel(row.conversationId);
    } else {
      setProgress(addressOf(row), fraction);
      typingSender.noteActivity(row.conversationId, uploadActionFor(row.mediaKind));
    }
  },

  markFailed: (msgId) => void markStatus(msgId, "failed"),
  markSending: (msgId) => void markStatus(msgId, "sending"),

  givenUp: (row, others) =>
    passCaptionOn(row, others).catch((error) => console.warn("[queue] подпись не передана дальше:", error)),

  // Codes that match none of these checks raise no alert here.
  fatal({ conversationId, mediaKind, pick }, code, error) {
    const isOut = code === ApiErrorCode.ChatNotFound || code === ApiErrorCode.ChatNotParticipant;
    // The user may have been added again since. A chat that they have deleted would come back with the answer.
    if (isOut && useChatStore.getState().conversations[conversationId])
      bestEffort(fetchOrForget(conversationId), "[queue] чат не дотянут:");
    if (code === ApiErrorCode.ChatMediaTooLarge) alertMediaTooLarge();
    // "SILENT" is not in this list, so a decoder that hung does not bring up this alert.
    if (UNDECODABLE.includes(code)) {
      const kind = t(mediaKind === "photo" ? "chats.preview.photo" : "chats.preview.video");
      alertOnlyAsFile([pick.fileName || kind]);
    }
    if (code === ApiErrorCode.ChatMediaQuotaExceeded)
      alertFailure(error, t("errors.CHAT_MEDIA_QUOTA_EXCEEDED"));
  },
};
