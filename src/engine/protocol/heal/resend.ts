import { type ChatMessage, isUndecryptablePlaceholder } from "../../../chatdata/model/message";
import { encodeDeleteEnvelope, encodeResentEnvelope } from "../../../content/envelope/encode";
import type { ResendRequestEnvelope, ResentEnvelope } from "../../../content/envelope/envelope";
import type { ResentItem } from "../../../content/envelope/payloads";
import { utf8Length } from "../../../foundation/utf8Length";
import type { TransportEnvelope } from "../../../wire/hub";
import { deviceAddress } from "../../e2ee/deviceAddress";
import type { Period } from "../period";
import { encodeExistingEnvelope } from "../send/encodeExisting";
import { sendToDevice } from "../send/toDevice";
import { chunkResends, RESEND_MAX_MESSAGES, resendable } from "./healRules";
import { applyRetroEnvelope } from "./retro";
import { encodeSentCommand } from "./sentCommands";

/** At most one answer for a conversation to a device in this time. */
export const RESEND_ANSWER_INTERVAL_MS = 60_000;

/**
 * Sends the user's direct messages, and what was changed in them, once more to a device of the peer or of the user that
 * could not open them.
 */
export async function answerResendRequest(
  period: Period,
  envelope: TransportEnvelope,
  request: ResendRequestEnvelope,
): Promise<void> {
  const { conversationId, senderId: userId, senderDeviceId: deviceId } = envelope;
  if (!mayAskForResend(period, conversationId, userId)) {
    return console.warn(
      `[heal] «пришли ещё раз» от ${userId} не по своему личному чату ${conversationId} — отказ`,
    );
  }
  if (!period.isRunning()) return;
  if (!takeAnswerTurn(period, `${conversationId}:${deviceAddress(userId, deviceId)}`)) return;

  let sent = 0;
  for (const chunk of chunkResends(await resendItems(period, request))) {
    const items = chunk.map(({ sentAt, envelope }) => ({ sentAt, envelope }));
    const plaintext = encodeResentEnvelope(conversationId, items);
    if (!(await sendToDevice(period, conversationId, { userId, deviceId }, plaintext))) {
      return console.warn(
        `[heal] устройство ${deviceId} просившего ${userId} не найдено — повтор не отправлен`,
      );
    }
    sent += items.length;
  }
  console.log(`[heal] повтор ${sent} из ${request.sentAt.length} сообщений → ${userId}:${deviceId}`);
}

/** An item only fills a placeholder of the same sender and the same server time; it never adds a row. */
export async function applyResent(
  period: Period,
  { conversationId, senderId }: TransportEnvelope,
  { items }: ResentEnvelope,
): Promise<void> {
  const { db } = period;
  await period.state.ensureThreadLoaded(conversationId);
  let restored = 0;
  for (const item of items.slice(0, RESEND_MAX_MESSAGES)) {
    const placeholder = await db.findUndecryptableDirectAt(conversationId, senderId, item.sentAt);
    if (!placeholder) continue;
    await applyRetroEnvelope(period, placeholder, item.envelope);
    await db.deleteUndecryptable(placeholder.serverId);
    restored += 1;
  }
  console.log(`[heal] повтор от ${senderId}: восстановлено ${restored} из ${items.length}`);
  void period.heal.recordHealStat("healedByResend", restored);
  await period.heal.resolveIfDone({ conversationId, match: { senderId } });
  if (restored > 0) await period.heal.askForRest({ conversationId, senderId });
}

function mayAskForResend({ state }: Period, conversationId: string, userId: string): boolean {
  const conversation = state.conversation(conversationId);
  return (
    conversation?.type === "direct" && (userId === state.myUserId() || userId === conversation.peerUserId)
  );
}

function takeAnswerTurn({ heal: { lastResendAnswerAt }, now }: Period, asker: string): boolean {
  const answeredAt = lastResendAnswerAt.get(asker);
  if (answeredAt !== undefined && now() - answeredAt < RESEND_ANSWER_INTERVAL_MS) return false;
  lastResendAnswerAt.set(asker, now());
  return true;
}

async function resendItems(period: Period, { conversationId, sentAt: times }: ResendRequestEnvelope) {
  const { db, state, now } = period;
  const asked = times.slice(0, RESEND_MAX_MESSAGES).filter((sentAt) => resendable(sentAt, now()));
  const items: (ResentItem & { bytes: number })[] = [];
  const add = (sentAt: number, envelope?: string) =>
    envelope && items.push({ sentAt, envelope, bytes: utf8Length(envelope) });

  for (const message of await db.getMessagesBySentAt(conversationId, state.myUserId(), asked)) {
    add(message.sentAt, await encodeSentMessage(period, message));
  }
  for (const command of await db.getSentCommands(conversationId, asked)) {
    add(command.sentAt, await encodeSentCommand(period, conversationId, command));
  }
  return items;
}

async function encodeSentMessage({ hooks }: Period, message: ChatMessage): Promise<string | undefined> {
  // The asker chooses the times, and could name a message that was never sent.
  if (message.status !== "sent") return undefined;
  // Its placeholder would wait for a message that nobody has any more.
  if (message.deleted) return encodeDeleteEnvelope(message.conversationId, message.msgId);
  // A message from another of the user's devices may be a placeholder here too, and a placeholder's text must
  // not be sent as the message.
  if (isUndecryptablePlaceholder(message)) return undefined;
  return encodeExistingEnvelope(message, hooks.liveLocation.keyFor);
}
