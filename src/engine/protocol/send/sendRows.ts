import { draftPeerOf } from "../../../chatdata/conversations/draftConversation";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { quietly } from "../../../foundation/async/quietly";
import { pauseUnlessBack } from "../../../foundation/async/retries";
import { t } from "../../../foundation/i18n/translate";
import { askBeforeLeaving } from "../../../platform/unsavedWork";
import { isRefused } from "../../../session/transport/untilAnswered";
import type { SendMessageResult } from "../../../wire/hub";
import { HubDisconnectedError } from "../../hub/hubErrors";
import { isGroup, type Period } from "../period";
import {
  ChatDeletedError,
  isChatDeleted,
  isChatNotFound,
  isContactSevered,
  isPeerNotEnabled,
  isRestricted,
} from "../refusals";
import { inTurn } from "./inTurn";
import { inLine } from "./line";
import type { PreparedRow, Route } from "./outbox";
import { sendQueued } from "./queued";
import { markSent, markStatus } from "./status";
import { transmitRow } from "./transmit";

/** For so long after Send, a message that got no answer goes out again. */
export const ANSWER_WAIT_MS = 60_000;

const PAUSE_MS = 2000;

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

export const deliver = (period: Period, route: Route, item: PreparedRow) => sendSeries(period, route, [item]);

/**
 * Strictly one after another, behind what was sent before. A failure takes the rest with it, so that no part overtakes
 * an earlier one.
 */
export async function sendSeries(period: Period, route: Route, items: readonly PreparedRow[]): Promise<void> {
  const until = period.now() + ANSWER_WAIT_MS;
  for (const { msgId } of items) period.outbox.begun.add(msgId);
  // The next message need not wait until the storage has taken these.
  const sent: Promise<void>[] = [];
  const letGo = period.keepConnected();
  try {
    const sending = inLine(period.outbox.sending, route.conversationId, async () => {
      for (const [index, item] of items.entries()) {
        try {
          const answer = await sendRow(period, route, item, until);
          if (answer) sent.push(settleSent(period, route, item.msgId, answer));
        } catch (error) {
          await failAll(period, items.slice(index + 1));
          throw error;
        }
      }
    });
    await askBeforeLeaving(sending);
  } finally {
    letGo?.();
    await askBeforeLeaving(Promise.all(sent));
  }
}

/**
 * Every row that is "sending" gets its outcome from here. This completes without an answer for a row that ends
 * "queued", or "failed" because the peer is no longer a contact: the thread itself tells the user of those.
 * First messages to a new contact wait as "queued" until their chat exists.
 */
async function sendRow(period: Period, route: Route, item: PreparedRow, until: number) {
  if (draftPeerOf(route.conversationId)) return void (await markStatus(period, item.msgId, "queued"));
  try {
    period.requireRunning();
    return await repeatUntil(until, period, () =>
      inTurn(period, route.conversationId, () => sendBehindQueued(period, route, item)),
    );
  } catch (error) {
    return void (await settleFailure(period, route, item.msgId, error));
  }
}

async function settleSent(period: Period, route: Route, msgId: string, answer: SendMessageResult) {
  await markSent(period, msgId, answer);
  period.hooks.outgoingSent(route.conversationId);
  releaseFollowers(period, msgId);
}

/**
 * No answer is no refusal: the message may have arrived. Between the attempts edits and deletions have their turn, but
 * no later message.
 */
async function repeatUntil<Answer>(until: number, period: Period, attempt: () => Promise<Answer>) {
  const isTimeUp = () => period.now() >= until;
  for (;;) {
    // The time of a message that has waited behind others may be up before it is tried at all.
    if (isTimeUp() && !period.isConnected()) throw new HubDisconnectedError();
    try {
      return await attempt();
    } catch (error) {
      if (isTimeUp() || isRefused(error) || isChatDeleted(error) || period.isOver()) throw error;
      console.log("[chat] ответа на отправку нет — повторю:", error);
    }
    await pauseUnlessBack(PAUSE_MS);
  }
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
  else await failAll(period, await followers.items);
}

function releaseFollowers(period: Period, msgId: string): void {
  const { captionFollowers } = period.outbox;
  const followers = captionFollowers.get(msgId);
  if (!followers) return;
  captionFollowers.delete(msgId);
  const { conversationId, items } = followers;
  const route = { conversationId, peerUserId: period.state.conversation(conversationId)?.peerUserId };
  bestEffort(
    items.then((rest) => sendSeries(period, route, rest)),
    "[chat] продолжение подписи не ушло:",
  );
}
