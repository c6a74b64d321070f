import { quietly } from "../../../foundation/async/quietly";
import { t } from "../../../foundation/i18n/translate";
import type { SendMessageResult } from "../../../wire/hub";
import {
  isGroup,
  type ProtocolContext,
  type Route,
  requireHub,
  routeTo,
  sessionOver,
  type TextSeriesItem,
} from "../context";
import { ChatDeletedError, isChatNotFound, isContactSevered, isPeerNotEnabled } from "../refusals";
import { inTurn } from "./inTurn";
import { sendQueued } from "./queued";
import { transmitRow } from "./sendEnvelope";
import { markSent, markStatus } from "./status";

/** For a row that its caller has appended: media from the send queue, and forwards. */
export function sendPreparedEnvelope(
  context: ProtocolContext,
  conversationId: string,
  peerUserId: string | undefined,
  msgId: string,
  plaintext: string,
): Promise<void> {
  return deliver(context, routeTo(context, conversationId, peerUserId), { msgId, plaintext });
}

/**
 * The one place where a row that is "sending" gets its outcome. It also completes for a row that ends
 * "queued", or "failed" because the peer is no longer a contact: the thread itself tells the user of those.
 */
export async function deliver(context: ProtocolContext, route: Route, item: TextSeriesItem): Promise<void> {
  const { msgId } = item;
  let answer: SendMessageResult | undefined;
  try {
    requireHub(context, route.epoch);
    answer = await inTurn(context, route.conversationId, () => sendBehindQueued(context, route, item));
  } catch (error) {
    return settleFailure(context, route, msgId, error);
  }
  if (!answer) return;
  if (route.epoch !== context.epoch) {
    return console.warn(`[chat] ответ на ${msgId} пришёл после конца сессии — статус не пишу`);
  }
  await markSent(context, msgId, answer);
  context.hooks.outgoingSent(route.conversationId);
  releaseFollowers(context, route, msgId);
}

/** A message that waits for the peer's keys is marked before its turn is over, or the next could overtake it. */
async function sendBehindQueued(context: ProtocolContext, route: Route, item: TextSeriesItem) {
  if (isGroup(context, route.conversationId)) return transmitRow(context, route, item);
  try {
    await sendQueued(context, route);
    return await transmitRow(context, route, item);
  } catch (error) {
    if (isPeerNotEnabled(error) && route.epoch === context.epoch) {
      console.log(`[chat] у ${route.peerUserId} ещё нет ключей — сообщение ${item.msgId} в очередь`);
      await markStatus(context, item.msgId, "queued");
    }
    throw error;
  }
}

/** Strictly one after another. A failure takes the rest with it, so that no part overtakes an earlier one. */
export async function sendSeries(
  context: ProtocolContext,
  route: Route,
  items: readonly TextSeriesItem[],
): Promise<void> {
  for (const [index, item] of items.entries()) {
    try {
      await deliver(context, route, item);
    } catch (error) {
      await failAll(context, route, items.slice(index + 1));
      throw error;
    }
  }
}

export async function failAll(
  context: ProtocolContext,
  { epoch }: Route,
  items: readonly TextSeriesItem[],
): Promise<void> {
  for (const { msgId } of items) {
    if (epoch === context.epoch) await markStatus(context, msgId, "failed");
  }
}

async function settleFailure(context: ProtocolContext, route: Route, msgId: string, error: unknown) {
  const { conversationId, epoch } = route;
  const { writer, state } = context;
  if (epoch !== context.epoch) {
    console.warn(`[chat] отправка ${msgId} оборвалась после конца сессии — статус не пишу:`, error);
    throw error;
  }

  if (isPeerNotEnabled(error) && !isGroup(context, conversationId)) {
    return releaseFollowers(context, route, msgId);
  }

  console.warn("[chat] отправка не удалась:", error);
  await markStatus(context, msgId, "failed");
  if (sessionOver(context, epoch, `отправка ${msgId}`)) throw error;
  if (isContactSevered(error)) {
    await quietly(writer.appendSystemOnce(conversationId, t("chats.sendNotContact"), state.myUserId()));
    return passCaptionRest(context, msgId);
  }
  if (!isChatNotFound(error)) throw error;
  void quietly(writer.removeConversation(conversationId));
  throw new ChatDeletedError();
}

/**
 * For a media message that will not be sent: the rest of its caption then follows another message of the album, or
 * fails. A send that fails does not mean this yet, because the send queue tries again.
 */
export async function passCaptionRest(
  context: ProtocolContext,
  msgId: string,
  heirMsgId?: string,
): Promise<void> {
  const followers = context.captionFollowers.get(msgId);
  if (!followers) return;
  context.captionFollowers.delete(msgId);
  if (heirMsgId) context.captionFollowers.set(heirMsgId, followers);
  else await failAll(context, routeTo(context, followers.conversationId), followers.items);
}

function releaseFollowers(context: ProtocolContext, { epoch }: Route, msgId: string): void {
  const followers = context.captionFollowers.get(msgId);
  if (!followers) return;
  context.captionFollowers.delete(msgId);
  const { conversationId, items } = followers;
  const route = { conversationId, peerUserId: context.state.conversation(conversationId)?.peerUserId, epoch };
  sendSeries(context, route, items).catch((error) =>
    console.warn("[chat] продолжение подписи не ушло:", error),
  );
}
