import type { ChatDb } from "../../../chatdata/db/chatDb";
import type { ChatMessage } from "../../../chatdata/model/message";
import { isHubDisconnected } from "../../hub/hubErrors";
import type { ProtocolContext, Route } from "../context";
import { isPeerNotEnabled } from "../refusals";
import { correctionOf } from "./corrections";
import { encodeExistingEnvelope } from "./encodeExisting";
import { markSent, markStatus } from "./outcome";
import { sendUnlessCancelled } from "./sendEnvelope";

type NextStep = "next-row" | "skip-conversation" | "end-run";

/** Sends, oldest first, what waits for a peer who had no keys. Never fails. */
export async function flushQueuedMessages(context: ProtocolContext): Promise<void> {
  const { epoch, state } = context;
  const skipped = new Set<string>();
  try {
    const db = await context.db();
    for (const listed of await db.getQueuedMessages()) {
      if (epoch !== context.epoch || !context.channel?.isConnected()) {
        return console.log("[chat] флаш отложенных: нет соединения — повторю на коннекте");
      }
      const { conversationId } = listed;
      const peerUserId = state.conversation(conversationId)?.peerUserId;
      if (!peerUserId) skipped.add(conversationId);
      if (skipped.has(conversationId)) continue;
      const row = await stillQueued(context, db, listed);
      if (!row) continue;
      const next = await sendQueued(context, { conversationId, peerUserId, epoch }, row);
      if (next === "end-run") return;
      if (next === "skip-conversation") skipped.add(conversationId);
    }
  } catch (error) {
    console.warn("[chat] флаш очереди не удался:", error);
  }
}

/** The row as it is now: while earlier ones were being sent, the user may have edited or cancelled it. */
async function stillQueued({ cancelledSends }: ProtocolContext, db: ChatDb, listed: ChatMessage) {
  const { conversationId, senderId, msgId } = listed;
  const row = await db.getMessageByAddress(conversationId, senderId, msgId).catch(() => listed);
  return row?.status === "queued" && !row.deleted && !cancelledSends.has(msgId) ? row : undefined;
}

async function sendQueued(context: ProtocolContext, route: Route, row: ChatMessage): Promise<NextStep> {
  const { msgId } = row;
  const isOver = () => route.epoch !== context.epoch;
  try {
    const plaintext = await encodeExistingEnvelope(row, context.hooks.liveLocation.keyFor);
    const correction = await correctionOf(context, row);
    if (isOver()) return "end-run";
    if (!plaintext) {
      console.warn(`[chat] отложенное ${msgId}: конверт не собрать (нет ключа трансляции)`);
      await markStatus(context, msgId, "failed");
      return "next-row";
    }
    const answer = await sendUnlessCancelled(context, route, { msgId, plaintext, correction });
    if (isOver()) return "end-run";
    if (!answer) return "next-row";
    await markSent(context, msgId, answer);
    console.log(`[chat] отложенное ${msgId} отправлено ${route.peerUserId}`);
    return "next-row";
  } catch (error) {
    return isOver() ? "end-run" : settleFailure(context, msgId, error);
  }
}

async function settleFailure(context: ProtocolContext, msgId: string, error: unknown): Promise<NextStep> {
  if (isPeerNotEnabled(error)) return "skip-conversation";
  if (isHubDisconnected(error)) {
    console.log(`[chat] флаш отложенных: соединение пропало на ${msgId} — повторю на коннекте`);
    return "end-run";
  }
  console.warn(`[chat] флаш отложенного ${msgId} не удался:`, error);
  await markStatus(context, msgId, "failed");
  return "next-row";
}
