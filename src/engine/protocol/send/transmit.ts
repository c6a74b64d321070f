import { parseEnvelope } from "../../../content/envelope/parse";
import type { FrankedEnvelope } from "../../../content/franking/franking";
import { quietly } from "../../../foundation/async/quietly";
import type { SendMessageRequest, SendMessageResult } from "../../../wire/hub";
import { deviceAddress } from "../../e2ee/deviceAddress";
import { parseMegolmPayload } from "../../e2ee/payloads";
import { noteMegolmIndex, recordSeenIndexes } from "../heal/megolm";
import { noteSentCommand } from "../heal/sentCommands";
import { isGroup, memberIdsOf, type Period, serverTimeOf } from "../period";
import { isCommandEnvelope } from "../receive/envelopeContent";
import { ChatDeletedError, deviceListStaleOf, isDeviceListStale, type StaleDeviceList } from "../refusals";
import { forgetCorrection } from "./corrections";
import { frankingSecret } from "./frankingSecret";
import { inTurn } from "./inTurn";
import type { PreparedRow, Route } from "./outbox";
import { assertHubRequestFits } from "./sizeGuard";

export type ServiceFields = Pick<SendMessageRequest, "service" | "pushTo" | "pushPriority">;

export const WAKES_NOBODY: ServiceFields = { service: true, pushTo: [] };

/**
 * An envelope is franked only once, so a repeat after a stale device list carries the same plaintext and
 * commitment.
 */
interface Franked {
  plaintext: string;
  fields: ServiceFields & { frankingCommitment: string };
}

/** Only a group has no peer, so an unknown conversation without one is a group that has been removed. */
export function requireChat({ state }: Period, { conversationId, peerUserId }: Route): void {
  if (!peerUserId && !state.conversation(conversationId)) throw new ChatDeletedError();
}

/** Sends an edit, a deletion or a reaction. It touches no row. */
export async function sendCommand(
  period: Period,
  route: Route,
  envelope: string,
  extra: ServiceFields,
): Promise<SendMessageResult> {
  return inTurn(period, route.conversationId, () => transmitCommand(period, route, envelope, extra));
}

/** Like `sendCommand`, within a turn that the caller has taken. */
export async function transmitCommand(
  period: Period,
  route: Route,
  envelope: string,
  extra: ServiceFields,
): Promise<SendMessageResult> {
  period.requireRunning();
  const answer = await transmit(period, route, await period.e2ee.frankEnvelope(envelope), extra);
  const command = parseEnvelope(envelope);
  if (command && isCommandEnvelope(command)) {
    await noteSentCommand(period, command, serverTimeOf(period, answer));
  }
  return answer;
}

/**
 * Sends the envelope of a row, within a turn that the caller has taken. Completes with nothing when the user has
 * cancelled it before.
 */
export async function transmitRow(
  period: Period,
  route: Route,
  { msgId, plaintext, correction }: PreparedRow,
): Promise<SendMessageResult | undefined> {
  if (period.outbox.cancelledSends.delete(msgId)) return undefined;
  if (correction) {
    await transmitCommand(period, route, correction, WAKES_NOBODY);
    await quietly(forgetCorrection(period, msgId));
  }
  period.outbox.tried.add(msgId);
  return transmit(period, route, await period.e2ee.frankEnvelope(plaintext, await frankingSecret(period)));
}

/** Encrypts and hands to the hub. */
async function transmit(
  period: Period,
  route: Route,
  { plaintext, commitment }: FrankedEnvelope,
  extra?: ServiceFields,
) {
  requireChat(period, route);
  // A first message needs its readers' keys from the server, so the wait cannot be left to the sending itself.
  await period.hub.whenConnected({ service: extra?.service });
  const franked = { plaintext, fields: { ...extra, frankingCommitment: commitment } };
  const send = isGroup(period, route.conversationId) ? sendGroupEnvelope : sendDirectEnvelope;
  return send(period, route, franked);
}

async function sendDirectEnvelope(period: Period, route: Route, { plaintext, fields }: Franked) {
  const { conversationId, peerUserId = "" } = route;

  async function encrypted(refresh?: string[]): Promise<SendMessageRequest> {
    const payloads = await period.e2ee.encryptTo(peerUserId, plaintext, { refresh });
    return { conversationId, envelopeKind: "olm_message", payloads, ...fields };
  }

  const request = await encrypted();
  try {
    return await submit(period, request);
  } catch (error) {
    if (!isDeviceListStale(error)) throw error;
    return submit(period, await encrypted([peerUserId, period.state.myUserId()]));
  }
}

/**
 * Others may join while those who have just joined are given the key. So the message goes out again until the server
 * names nobody new.
 */
async function sendGroupEnvelope(period: Period, route: Route, franked: Franked, given?: StaleDeviceList) {
  try {
    return await sendGroupOnce(period, route, franked, given);
  } catch (error) {
    const stale = deviceListStaleOf(error);
    if (!stale || (given && stale.devices.every((device) => given.devices.includes(device)))) throw error;
    console.warn(
      `[chat] ключ группы ${route.conversationId} роздан не всем (${stale.devices.length} устр.) — дораздаю и повторяю`,
    );
    return sendGroupEnvelope(period, route, franked, stale);
  }
}

async function sendGroupOnce(
  period: Period,
  { conversationId }: Route,
  { plaintext, fields }: Franked,
  stale?: StaleDeviceList,
) {
  const { e2ee } = period;
  const memberIds = memberIdsOf(period, conversationId);
  const lacking = stale && { refresh: stale.userIds, reshare: stale.devices };
  const encrypted = await e2ee.encryptGroupMessage(conversationId, memberIds, plaintext, lacking);
  const { payload, sessionId, messageIndex, roomKeys } = encrypted;

  // A device counts as holding the key only once the hub has it: marked earlier, it might never get one.
  if (roomKeys.length > 0) {
    assertHubRequestFits({ keys: roomKeys });
    await period.hub.sendRoomKeys(conversationId, roomKeys, sessionId);
    const holders = roomKeys.map(({ userId, deviceId }) => deviceAddress(userId, deviceId));
    await e2ee.markRoomKeysShared(conversationId, sessionId, holders);
  }

  let sentAt = period.now();
  try {
    const answer = await submit(period, {
      conversationId,
      envelopeKind: "megolm_message",
      encryptedPayload: payload,
      megolmSessionId: sessionId,
      ...fields,
    });
    sentAt = serverTimeOf(period, answer);
    return answer;
  } finally {
    // Without an answer, this may be the copy that the others have.
    const { senderKey } = parseMegolmPayload(payload);
    noteMegolmIndex(period, { conversationId, senderKey, sessionId, index: messageIndex, sentAt });
    recordSeenIndexes(period);
  }
}

function submit({ hub }: Period, request: SendMessageRequest) {
  assertHubRequestFits(request);
  return hub.send(request);
}
