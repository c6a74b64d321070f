import { parseIsoTime } from "../../../chatdata/model/serverTimes";
import { encodeForwardedRoomKeyEnvelope } from "../../../content/envelope/encode";
import type { RoomKeyEnvelope, RoomKeyRequestEnvelope } from "../../../content/envelope/envelope";
import type { TransportEnvelope } from "../../../wire/hub";
import { parseOlmPayload } from "../../e2ee/payloads";
import { type Period, serverTimeOf } from "../period";
import { sendToDevice } from "../send/toDevice";
import { DAY_MS, KEYS_PER_SENDER_AND_DAY, KEYS_TRIED_PER_SESSION } from "./healRules";
import { retryUndecryptable } from "./retro";

/**
 * A device's own key is filed under that device, so it opens nobody else's messages. A forwarded key names
 * its owner itself, and anybody could make one up: it is taken only when this device has asked for it.
 */
export async function acceptGroupKey(
  period: Period,
  envelope: TransportEnvelope,
  key: RoomKeyEnvelope,
): Promise<void> {
  const { e2ee, heal } = period;
  const { conversationId, senderId, senderDeviceId } = envelope;
  const { sessionId } = key;
  const carrier = parseOlmPayload(envelope.encryptedPayload);
  const { senderKey = "" } = key.forwarded ? key : carrier;
  if (key.forwarded) {
    if (!(await heal.isGroupKeyRequested(conversationId, senderKey, sessionId))) {
      return console.warn(`[heal] непрошеный пересланный ключ сессии ${sessionId} от ${senderId} — отброшен`);
    }
    console.log(`[heal] ключ сессии ${sessionId} получен от ${senderId}:${senderDeviceId}`);
  } else if (isSurplus(period, envelope)) {
    return console.warn(
      `[heal] ${senderId} прислал слишком много ключей — ключ сессии ${sessionId} отброшен`,
    );
  }
  await e2ee.handleRoomKey(conversationId, senderKey, { ...key, fromOwner: senderKey === carrier.senderKey });

  // Each is tried on all messages that wait for it, and somebody may have made many that no key opens.
  const tried = keysTriedOf(period, senderId, sessionId);
  if (tried.has(key.sessionKey) || tried.size === KEYS_TRIED_PER_SESSION) return;
  await retryUndecryptable(period, { conversationId, senderKey, sessionId });
  await heal.resolveIfDone({ conversationId, match: { senderKey, sessionId } });
  tried.add(key.sessionKey);
}

function keysTriedOf({ heal: { triedKeys } }: Period, senderId: string, sessionId: string): Set<string> {
  const id = `${senderId}:${sessionId}`;
  const tried = triedKeys.get(id) ?? new Set();
  triedKeys.set(id, tried);
  return tried;
}

/** Keys are kept for good, and nobody sees them. One that was dropped is asked for as soon as a message needs it. */
function isSurplus(period: Period, envelope: TransportEnvelope): boolean {
  const { receivedKeys } = period.heal;
  const day = `${envelope.senderId}:${Math.floor(serverTimeOf(period, envelope) / DAY_MS)}`;
  const count = (receivedKeys.get(day) ?? 0) + 1;
  receivedKeys.set(day, count);
  return count > KEYS_PER_SENDER_AND_DAY;
}

/** Answers for any session that this device holds, its own or a received one. */
export async function answerGroupKeyRequest(
  period: Period,
  envelope: TransportEnvelope,
  request: RoomKeyRequestEnvelope,
): Promise<void> {
  const { conversationId, senderId: userId, senderDeviceId: deviceId } = envelope;
  const { senderKey, sessionId, fromIndex } = request;
  const floor = await firstIndexAllowed(period, userId, request);
  if (floor === undefined) return;
  const key = await period.e2ee.exportGroupKeyAt(
    conversationId,
    senderKey,
    sessionId,
    Math.max(fromIndex, floor),
  );
  if (!key || !period.isRunning()) return;

  const plaintext = encodeForwardedRoomKeyEnvelope(conversationId, key.sessionId, key.sessionKey, senderKey);
  if (await sendToDevice(period, conversationId, { userId, deviceId }, plaintext)) {
    console.log(`[heal] ключ сессии ${sessionId} с индекса ${key.fromIndex} выдан ${userId}:${deviceId}`);
  } else {
    console.warn(`[heal] устройство ${deviceId} просившего ${userId} не найдено — ключ не выдан`);
  }
}

/** Nobody gets to read what was written before they joined. Nothing when the key must be refused. */
async function firstIndexAllowed(
  period: Period,
  requesterId: string,
  { conversationId, senderKey, sessionId }: RoomKeyRequestEnvelope,
): Promise<number | undefined> {
  if (requesterId === period.state.myUserId()) return 0;
  const joinedAt = await participantJoinedAt(period, conversationId, requesterId);
  if (joinedAt === undefined) {
    console.warn(`[heal] запрос ключа от ${requesterId} — не участник ${conversationId} по серверу, отказ`);
    return undefined;
  }
  const index = await period.db.firstMegolmIndexSince(conversationId, senderKey, sessionId, joinedAt);
  if (index !== null) return index;
  console.warn(
    `[heal] запрос ключа сессии ${sessionId} от ${requesterId} — нечем проверить вступление, не отвечаю`,
  );
  return undefined;
}

/** Asks the server: the stored list of members may not have heard of a removal yet. */
async function participantJoinedAt({ api }: Period, conversationId: string, userId: string) {
  try {
    const { data } = await api.getConversation(conversationId);
    const participant = data.participants.find((listed) => listed.userId === userId);
    return participant && (parseIsoTime(participant.joinedAt) ?? 0);
  } catch (error) {
    console.warn(`[heal] состав ${conversationId} не получен для проверки запроса ключа:`, error);
    return undefined;
  }
}
