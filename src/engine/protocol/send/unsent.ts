import { draftPeerOf } from "../../../chatdata/conversations/draftConversation";
import type { ChatMessage } from "../../../chatdata/model/message";
import { MAX_MESSAGE_LENGTH, splitForSend } from "../../../content/richText";
import { quietly } from "../../../foundation/async/quietly";
import { uuid } from "../../../platform/random";
import type { Period } from "../period";
import { correctionOf, forgetCorrection } from "./corrections";
import { encodeExistingEnvelope } from "./encodeExisting";
import { inTurn } from "./inTurn";
import { appendTextSeries } from "./messages";
import type { PreparedRow, Route } from "./outbox";
import { debtOf } from "./owedDeletions";
import { deliver, sendSeries } from "./sendRows";
import { markStatus } from "./status";

/** A send that fails again shows in the row's status; the caller hears only of what kept it from starting. */
export async function retrySendMessage(period: Period, conversationId: string, msgId: string): Promise<void> {
  const { db, state, hooks, outbox } = period;
  // A cancelled row whose removal has failed is still there to be retried.
  outbox.cancelledSends.delete(msgId);
  const row = await db.getMessageByAddress(conversationId, state.myUserId(), msgId);
  if (!row) return console.warn(`[chat] повтор ${msgId}: сообщения нет в базе`);
  const { type, peerUserId } = state.conversation(conversationId) ?? {};
  if (type !== "group" && !peerUserId) {
    return console.warn(`[chat] повтор ${msgId}: чат ${conversationId} не найден`);
  }
  if (row.kind === "media") {
    if (await hooks.retryMedia(msgId)) return;
    if (!row.media) {
      return console.warn(`[chat] повтор ${msgId}: медиа без меты и вне очереди — перезаливать нечего`);
    }
  }
  const route = { conversationId, peerUserId };
  if (row.kind === "text" && row.body.length > MAX_MESSAGE_LENGTH) return retryInParts(period, route, row);
  await retryWithRest(period, route, row).catch((error) =>
    console.warn(`[chat] повтор ${msgId} не удался:`, error),
  );
}

/**
 * A send that is already in flight is not stopped; its status write then finds no row. The others may have the message
 * all the same, so its deletion is owed to them.
 */
export async function cancelUnsent(
  period: Period,
  conversationId: string,
  message: ChatMessage,
  abort?: (msgId: string) => Promise<unknown>,
): Promise<string[]> {
  const rows = [message, ...(await unsentSeriesAfter(period, conversationId, message))];
  // All parts are cancelled at once, because a running series could reach a later part while an earlier one is
  // being removed.
  for (const { msgId } of rows) period.outbox.cancelledSends.add(msgId);
  const arrived = rows.filter((row) => mayHaveArrived(period, row));
  if (abort) for (const { msgId } of rows) await quietly(abort(msgId));
  if (arrived.length > 0) void period.outbox.owedDeletions.owe(arrived.map(debtOf));
  for (const { senderId, msgId } of rows) {
    await quietly(period.writer.removeMessage({ conversationId, senderId, msgId }));
    await quietly(forgetCorrection(period, msgId));
  }
  return rows.map(({ msgId }) => msgId);
}

/** The caller takes these rows over: from now on the outcome of a media message no longer sends them. */
export async function unsentSeriesAfter(
  period: Period,
  conversationId: string,
  { groupId, senderId, msgId, kind }: ChatMessage,
): Promise<ChatMessage[]> {
  if (!groupId || senderId !== period.state.myUserId()) return [];
  // The rest of its caption may still be being stored.
  await period.outbox.captionFollowers.get(msgId)?.items;
  const series = await period.db.getGroupMessages(conversationId, senderId, groupId);
  const position = series.findIndex((row) => row.msgId === msgId);
  if (position < 0) return [];
  // The rest of an album's caption stays with its other photos.
  if (kind === "media" && series.some((row) => row.kind === "media" && row.msgId !== msgId)) return [];
  const rest = series.slice(position + 1).filter(isUnsentText);
  const taken = new Set(rest.map((row) => row.msgId));
  for (const [mediaMsgId, { items }] of period.outbox.captionFollowers) {
    if (mediaMsgId === msgId || (await items).some((item) => taken.has(item.msgId))) {
      period.outbox.captionFollowers.delete(mediaMsgId);
    }
  }
  return rest;
}

/** Nobody knows what became of a message that an earlier run has tried to send. */
function mayHaveArrived({ outbox }: Period, { conversationId, msgId, kind, media }: ChatMessage): boolean {
  const isReady = !draftPeerOf(conversationId) && (kind !== "media" || media !== undefined);
  return isReady && (outbox.tried.has(msgId) || !outbox.begun.has(msgId));
}

function isUnsentText({ kind, status }: ChatMessage): boolean {
  return kind === "text" && status !== "sent" && status !== "received";
}

async function retryInParts(period: Period, route: Route, row: ChatMessage): Promise<void> {
  const { conversationId, senderId, msgId, body, entities, groupId = uuid(), replyTo, forwardedFrom } = row;
  const parts = splitForSend({ body, entities });
  // The old row goes last: it holds the only copy of the text until the parts are stored.
  const items = await appendTextSeries(period, route, parts, { groupId, replyTo, forwardedFrom });
  await quietly(period.writer.removeMessage({ conversationId, senderId, msgId }));
  await sendSeries(period, route, items).catch((error) =>
    console.warn(`[chat] повтор ${msgId} частями не удался:`, error),
  );
}

async function retryWithRest(period: Period, route: Route, row: ChatMessage): Promise<void> {
  const item = await rearm(period, row);
  if (!item) return;
  await deliver(period, route, item);
  if (row.kind !== "text") return;
  const rest = await failedRestAfter(period, route, row);
  await sendSeries(period, route, rest);
}

async function failedRestAfter(period: Period, route: Route, row: ChatMessage) {
  const items: PreparedRow[] = [];
  for (const part of await unsentSeriesAfter(period, route.conversationId, row)) {
    const item = part.status === "failed" && (await rearm(period, part));
    if (item) items.push(item);
  }
  return items;
}

/**
 * Makes the row "sending" again, provided that there is something to send. An edit that still found it failed has its
 * turn before the row is read.
 */
async function rearm(period: Period, { conversationId, senderId, msgId }: ChatMessage) {
  period.outbox.begun.add(msgId);
  await markStatus(period, msgId, "sending");

  async function prepare(): Promise<PreparedRow | undefined> {
    const row = await period.db.getMessageByAddress(conversationId, senderId, msgId);
    if (!row) return undefined;
    const plaintext = await encodeExistingEnvelope(row, period.hooks.liveLocation.keyFor);
    if (plaintext) return { msgId, plaintext, correction: await correctionOf(period, row) };
    console.warn(`[chat] повтор ${msgId}: конверт не собрать (нет ключа трансляции)`);
    await markStatus(period, msgId, "failed");
    return undefined;
  }
  try {
    return await inTurn(period, conversationId, prepare, { offlineToo: true });
  } catch (error) {
    await markStatus(period, msgId, "failed");
    throw error;
  }
}
