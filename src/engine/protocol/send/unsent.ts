import type { ChatMessage } from "../../../chatdata/model/message";
import { MAX_MESSAGE_LENGTH, splitForSend } from "../../../content/richText";
import { quietly } from "../../../foundation/async/quietly";
import { uuid } from "../../../platform/random";
import type { ProtocolContext, Route, TextSeriesItem } from "../context";
import { correctionOf, forgetCorrection } from "./corrections";
import { encodeExistingEnvelope } from "./encodeExisting";
import { appendTextSeries } from "./messages";
import { deliver, sendSeries } from "./outcome";
import { markStatus } from "./status";

/** A send that fails again shows in the row's status; the caller hears only of what kept it from starting. */
export async function retrySendMessage(
  context: ProtocolContext,
  conversationId: string,
  msgId: string,
): Promise<void> {
  const { epoch, state, hooks } = context;
  // A cancelled row whose removal has failed is still there to be retried.
  context.cancelledSends.delete(msgId);
  const row = await (await context.db()).getMessageByAddress(conversationId, state.myUserId(), msgId);
  if (epoch !== context.epoch) return;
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
  const route = { conversationId, peerUserId, epoch };
  if (row.kind === "text" && row.body.length > MAX_MESSAGE_LENGTH) return retryInParts(context, route, row);
  await retryWithRest(context, route, row).catch((error) =>
    console.warn(`[chat] повтор ${msgId} не удался:`, error),
  );
}

/** A send that is already in flight is not stopped; its status write then finds no row. */
export async function cancelUnsent(
  context: ProtocolContext,
  conversationId: string,
  message: ChatMessage,
  abort?: (msgId: string) => Promise<unknown>,
): Promise<string[]> {
  const rows = [message, ...(await unsentSeriesAfter(context, conversationId, message))];
  // All parts are cancelled at once, because a running series could reach a later part while an earlier one is
  // being removed.
  for (const { msgId } of rows) context.cancelledSends.add(msgId);
  for (const { senderId, msgId } of rows) {
    if (abort) await quietly(abort(msgId));
    await quietly(context.writer.removeMessage({ conversationId, senderId, msgId }));
    await quietly(forgetCorrection(context, msgId));
  }
  return rows.map(({ msgId }) => msgId);
}

/** The caller takes these rows over: from now on the outcome of a media message no longer sends them. */
export async function unsentSeriesAfter(
  context: ProtocolContext,
  conversationId: string,
  { groupId, senderId, msgId }: ChatMessage,
): Promise<ChatMessage[]> {
  if (!groupId || senderId !== context.state.myUserId()) return [];
  const series = await (await context.db()).getGroupMessages(conversationId, senderId, groupId);
  const position = series.findIndex((row) => row.msgId === msgId);
  if (position < 0) return [];
  const rest = series.slice(position + 1).filter(isUnsentText);
  const taken = new Set(rest.map((row) => row.msgId));
  for (const [mediaMsgId, { items }] of context.captionFollowers) {
    if (mediaMsgId === msgId || items.some((item) => taken.has(item.msgId))) {
      context.captionFollowers.delete(mediaMsgId);
    }
  }
  return rest;
}

function isUnsentText({ kind, status }: ChatMessage): boolean {
  return kind === "text" && status !== "sent" && status !== "received";
}

async function retryInParts(context: ProtocolContext, route: Route, row: ChatMessage): Promise<void> {
  const { conversationId, senderId, msgId, body, entities, groupId = uuid(), replyTo, forwardedFrom } = row;
  const parts = splitForSend({ body, entities });
  // The old row goes last: it holds the only copy of the text until the parts are stored.
  const items = await appendTextSeries(context, route, parts, { groupId, replyTo, forwardedFrom });
  if (route.epoch !== context.epoch) return;
  await quietly(context.writer.removeMessage({ conversationId, senderId, msgId }));
  await sendSeries(context, route, items).catch((error) =>
    console.warn(`[chat] повтор ${msgId} частями не удался:`, error),
  );
}

async function retryWithRest(context: ProtocolContext, route: Route, row: ChatMessage): Promise<void> {
  const item = await rearm(context, route, row);
  if (route.epoch !== context.epoch) return;
  if (!item) {
    console.warn(`[chat] повтор ${row.msgId}: конверт не собрать (нет ключа трансляции)`);
    return markStatus(context, row.msgId, "failed");
  }
  await deliver(context, route, item);
  if (row.kind !== "text" || route.epoch !== context.epoch) return;
  const rest = await failedRestAfter(context, route, row);
  await sendSeries(context, route, rest);
}

async function failedRestAfter(context: ProtocolContext, route: Route, row: ChatMessage) {
  const items: TextSeriesItem[] = [];
  for (const part of await unsentSeriesAfter(context, route.conversationId, row)) {
    const item = part.status === "failed" && (await rearm(context, route, part));
    if (item) items.push(item);
  }
  return items;
}

/** Makes the row "sending" again, provided that there is something to send. */
async function rearm(
  context: ProtocolContext,
  route: Route,
  row: ChatMessage,
): Promise<TextSeriesItem | undefined> {
  const plaintext = await encodeExistingEnvelope(row, context.hooks.liveLocation.keyFor);
  const correction = await correctionOf(context, row);
  if (!plaintext || route.epoch !== context.epoch) return undefined;
  await markStatus(context, row.msgId, "sending");
  return { msgId: row.msgId, plaintext, correction };
}
