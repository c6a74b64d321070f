import type { ChatDb } from "../../../chatdata/db/chatDb";
import type { ChatMessage } from "../../../chatdata/model/message";
import { isHubDisconnected } from "../../hub/hubErrors";
import type { ProtocolContext, Route } from "../context";
import { isPeerNotEnabled } from "../refusals";
import { correctionOf } from "./corrections";
import { encodeExistingEnvelope } from "./encodeExisting";
import { inTurn } from "./inTurn";
import { transmitRow } from "./sendEnvelope";
import { markSent, markStatus } from "./status";

/** Sends what waits for peers who had no keys. Never fails. */
export async function flushQueuedMessages(context: ProtocolContext): Promise<void> {
  const { epoch, state } = context;
  try {
    const rows = await (await context.db()).getQueuedMessages();
    for (const conversationId of new Set(rows.map((row) => row.conversationId))) {
      if (epoch !== context.epoch || !context.channel?.isConnected()) {
        return console.log("[chat] флаш отложенных: нет соединения — повторю на коннекте");
      }
      const peerUserId = state.conversation(conversationId)?.peerUserId;
      if (!peerUserId) continue;
      const route = { conversationId, peerUserId, epoch };
      await inTurn(context, conversationId, () => sendQueued(context, route)).catch((error) => {
        if (!isPeerNotEnabled(error)) throw error;
      });
    }
  } catch (error) {
    if (!isHubDisconnected(error)) console.warn("[chat] флаш очереди не удался:", error);
  }
}

/**
 * Sends, oldest first, what waits in one conversation. It runs within a turn, so that no later message overtakes
 * these, and fails when the rest has to go on waiting.
 */
export async function sendQueued(context: ProtocolContext, route: Route): Promise<void> {
  const db = await context.db();
  for (const listed of await db.getQueuedMessages()) {
    if (listed.conversationId !== route.conversationId) continue;
    const row = await stillQueued(context, db, listed);
    if (route.epoch !== context.epoch) return;
    if (row) await sendRow(context, route, row);
  }
}

/** The row as it is now: while earlier ones were being sent, the user may have edited or cancelled it. */
async function stillQueued({ cancelledSends }: ProtocolContext, db: ChatDb, listed: ChatMessage) {
  const { conversationId, senderId, msgId } = listed;
  const row = await db.getMessageByAddress(conversationId, senderId, msgId).catch(() => listed);
  return row?.status === "queued" && !row.deleted && !cancelledSends.has(msgId) ? row : undefined;
}

async function sendRow(context: ProtocolContext, route: Route, row: ChatMessage): Promise<void> {
  const { msgId } = row;
  const isOver = () => route.epoch !== context.epoch;
  try {
    const plaintext = await encodeExistingEnvelope(row, context.hooks.liveLocation.keyFor);
    const correction = await correctionOf(context, row);
    if (isOver()) return;
    if (!plaintext) {
      console.warn(`[chat] отложенное ${msgId}: конверт не собрать (нет ключа трансляции)`);
      return await markStatus(context, msgId, "failed");
    }
    const answer = await transmitRow(context, route, { msgId, plaintext, correction });
    if (isOver() || !answer) return;
    await markSent(context, msgId, answer);
    console.log(`[chat] отложенное ${msgId} отправлено ${route.peerUserId}`);
  } catch (error) {
    const isCutOff = isHubDisconnected(error);
    if (isCutOff) console.log(`[chat] флаш отложенных: соединение пропало на ${msgId} — повторю на коннекте`);
    if (isCutOff || isOver() || isPeerNotEnabled(error)) throw error;
    console.warn(`[chat] флаш отложенного ${msgId} не удался:`, error);
    await markStatus(context, msgId, "failed");
  }
}
