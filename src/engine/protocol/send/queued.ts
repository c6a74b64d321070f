/*
 * Takes up rows stored as "queued" and passes them to transmitRow, one conversation at a time. A
 * flush takes a turn for each conversation, while sendRows.ts calls sendQueued inside the turn of
 * a new message. Either way the list is read anew and each row is looked at again just before its
 * send. The outbox flag mayHaveQueued, renewed by each successful read, spares new messages that
 * read while the queue is empty.
 */
import type { ChatMessage } from "../../../chatdata/model/message";
import { StayOverError } from "../../../foundation/errors/stayOverError";
import { isHubDisconnected } from "../../hub/hubErrors";
import type { Period } from "../period";
import { isPeerNotEnabled } from "../refusals";
import { correctionOf } from "./corrections";
import { encodeExistingEnvelope } from "./encodeExisting";
import { inTurn } from "./inTurn";
import type { Route } from "./outbox";
import { markSent, markStatus, statusOf } from "./status";
import { transmitRow } from "./transmit";

/** Sends what waits for peers who had no keys. Never fails. */
export async function flushQueuedMessages(period: Period): Promise<void> {
  const { state } = period;
  try {
    const rows = await readQueued(period);
    // The rows only name the conversations here: sendQueued reads them again once its turn has
    // come, as the list may be old by then. Rows of chats A, B, A give two turns, A and then B.
    for (const conversationId of new Set(rows.map((row) => row.conversationId))) {
      if (!period.isConnected()) {
        return console.log("[chat] флаш отложенных: нет соединения — повторю на коннекте");
      }
      const peerUserId = state.conversation(conversationId)?.peerUserId;
      // Without a known peer the rows stay queued, and the next conversation has its chance.
      if (!peerUserId) continue;
      const route = { conversationId, peerUserId };
      // Missing keys hold up this one conversation; another error ends the whole flush.
      await inTurn(period, conversationId, () => sendQueued(period, route)).catch((error) => {
        if (!isPeerNotEnabled(error)) throw error;
      });
    }
  } catch (error) {
    if (!isHubDisconnected(error)) console.warn("[chat] флаш очереди не удался:", error);
  }
}

async function readQueued({ db, outbox }: Period): Promise<ChatMessage[]> {
  const rows = await db.getQueuedMessages();
  outbox.mayHaveQueued = rows.length > 0;
  return rows;
}

/**
 * Sends, oldest first, what waits in one conversation. It runs within a turn, so that no later message overtakes
 * these, and fails when the rest has to go on waiting.
 */
export async function sendQueued(period: Period, route: Route): Promise<void> {
  if (!period.outbox.mayHaveQueued) return;
  for (const listed of await readQueued(period)) {
    if (listed.conversationId !== route.conversationId) continue;
    const row = await stillQueued(period, listed);
    if (row) await sendRow(period, route, row);
  }
}

/** The row as it is now: while earlier ones were being sent, the user may have edited or cancelled it. */
async function stillQueued(period: Period, listed: ChatMessage) {
  const { db, outbox } = period;
  const { conversationId, senderId, msgId } = listed;
  // When this read fails, the listed copy stands in, so that a storage error does not hold the
  // message back.
  const row = await db.getMessageByAddress(conversationId, senderId, msgId).catch(() => listed);
  if (!row || row.deleted || outbox.cancelledSends.has(msgId)) return undefined;
  return statusOf(period, row) === "queued" ? row : undefined;
}

async function sendRow(period: Period, route: Route, row: ChatMessage): Promise<void> {
  const { msgId } = row;
  try {
    const plaintext = await encodeExistingEnvelope(row, period.hooks.liveLocation.keyFor);
    const correction = await correctionOf(period, row);
    if (!plaintext) {
      console.warn(`[chat] отложенное ${msgId}: конверт не собрать (нет ключа трансляции)`);
      // Returning without an error lets sendQueued go on to the next row.
      return await markStatus(period, msgId, "failed");
    }
    const answer = await transmitRow(period, route, { msgId, plaintext, correction });
    // No answer means that the user cancelled the message, so no status is written.
    if (!answer) return;
    await markSent(period, msgId, answer);
    console.log(`[chat] отложенное ${msgId} отправлено ${route.peerUserId}`);
  } catch (error) {
    const isCutOff = isHubDisconnected(error) || error instanceof StayOverError;
    if (isCutOff) console.log(`[chat] флаш отложенных: соединение пропало на ${msgId} — повторю на коннекте`);
    // Thrown on with its status untouched, the row stays queued and those behind it wait. Of rows
    // 1, 2 and 3, a connection lost at 2 leaves 2 and 3 for later, while a refusal of 2 marks it
    // "failed" and 3 still goes out.
    if (isCutOff || isPeerNotEnabled(error)) throw error;
    console.warn(`[chat] флаш отложенного ${msgId} не удался:`, error);
    await markStatus(period, msgId, "failed");
  }
}
