import { draftPeerOf } from "../../../chatdata/conversations/draftConversation";
import { quietly } from "../../../foundation/async/quietly";
import { t } from "../../../foundation/i18n/translate";
import { untilAnswered } from "../../../session/transport/untilAnswered";
import type { SendMessageResult } from "../../../wire/hub";
import { isGroup, type Period } from "../period";
import {
  ChatDeletedError,
  isChatNotFound,
  isContactSevered,
  isPeerNotEnabled,
  isRestricted,
} from "../refusals";
import { inTurn } from "./inTurn";
import type { PreparedRow, Route } from "./outbox";
import { sendQueued } from "./queued";
import { markSent, markStatus } from "./status";
import { transmitRow } from "./transmit";

/** For a row that its caller has appended: media from the send queue, and forwards. */
export function sendPreparedEnvelope(
  period: Period,
  conversationId: string,
  peerUserId: string | undefined,
  msgId: string,
  plaintext: string,
): Promise<void> {
  return deliver(period, { conversationId, peerUserId }, { msgId, plaintext });
}

/**
 * The one place where a row that is "sending" gets its outcome. It also completes for a row that ends
 * "queued", or "failed" because the peer is no longer a contact: the thread itself tells the user of those.
 * First messages to a new contact wait as "queued" until their chat exists. One that `repeats` goes out once more when
 * no answer comes.
 */
export async function deliver(
  period: Period,
  route: Route,
  item: PreparedRow,
  { repeats = false } = {},
): Promise<void> {
  const { msgId } = item;
  period.outbox.begun.add(msgId);
  if (draftPeerOf(route.conversationId)) return markStatus(period, msgId, "queued");
  let answer: SendMessageResult | undefined;
  try {
    period.requireRunning();
    const send = () => sendBehindQueued(period, route, item);
    answer = await inTurn(period, route.conversationId, () => (repeats ? untilAnswered(send) : send()));
  } catch (error) {
    return settleFailure(period, route, msgId, error);
  }
  if (!answer) return;
  await markSent(period, msgId, answer);
  period.hooks.outgoingSent(route.conversationId);
  releaseFollowers(period, msgId);
}

/** A message that waits for the peer's keys is marked before its turn is over, or the next could overtake it. */
async function sendBehindQueued(period: Period, route: Route, item: PreparedRow) {
  if (isGroup(period, route.conversationId)) return transmitRow(period, route, item);
  try {
    await sendQueued(period, route);
    return await transmitRow(period, route, item);
  } catch (error) {
    if (isPeerNotEnabled(error)) {
      console.log(`[chat] у ${route.peerUserId} ещё нет ключей — сообщение ${item.msgId} в очередь`);
      await markStatus(period, item.msgId, "queued");
    }
    throw error;
  }
}

/** Strictly one after another. A failure takes the rest with it, so that no part overtakes an earlier one. */
export async function sendSeries(period: Period, route: Route, items: readonly PreparedRow[]): Promise<void> {
  for (const [index, item] of items.entries()) {
    try {
      await deliver(period, route, item);
    } catch (error) {
      await failAll(period, items.slice(index + 1));
      throw error;
    }
  }
}

export async function failAll(period: Period, items: readonly PreparedRow[]): Promise<void> {
  for (const { msgId } of items) await markStatus(period, msgId, "failed");
}

async function settleFailure(period: Period, route: Route, msgId: string, error: unknown) {
  const { conversationId } = route;
  const { writer, state } = period;
  if (isPeerNotEnabled(error) && !isGroup(period, conversationId)) return releaseFollowers(period, msgId);

  console.warn("[chat] отправка не удалась:", error);
  await markStatus(period, msgId, "failed");
  if (isRestricted(error)) period.hooks.restricted();
  if (isContactSevered(error)) {
    await quietly(writer.appendSystemOnce(conversationId, t("chats.sendNotContact"), state.myUserId()));
    return passCaptionRest(period, msgId);
  }
  if (!isChatNotFound(error)) throw error;
  void quietly(writer.removeConversation(conversationId));
  throw new ChatDeletedError();
}

/**
 * For a media message that will not be sent: the rest of its caption then follows another message of the album, or
 * fails. A send that fails does not mean this yet, because the send queue tries again.
 */
export async function passCaptionRest(period: Period, msgId: string, heirMsgId?: string): Promise<void> {
  const { captionFollowers } = period.outbox;
  const followers = captionFollowers.get(msgId);
  if (!followers) return;
  captionFollowers.delete(msgId);
  if (heirMsgId) captionFollowers.set(heirMsgId, followers);
  else await failAll(period, followers.items);
}

function releaseFollowers(period: Period, msgId: string): void {
  const { captionFollowers } = period.outbox;
  const followers = captionFollowers.get(msgId);
  if (!followers) return;
  captionFollowers.delete(msgId);
  const { conversationId, items } = followers;
  const route = { conversationId, peerUserId: period.state.conversation(conversationId)?.peerUserId };
  sendSeries(period, route, items).catch((error) =>
    console.warn("[chat] продолжение подписи не ушло:", error),
  );
}
