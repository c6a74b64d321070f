/*
 * Turns an envelope into a hub request: it is franked, encrypted for a peer or a group, checked
 * for size and sent. sendEnvelope takes a turn of the conversation itself, while transmitRow
 * relies on the turn its caller holds; both end in transmit, which picks the direct or the group
 * path. Either path repeats once when the hub reports a stale device list. The route's epoch goes
 * along, and requireHub checks it again after waits, as the session may have ended meanwhile.
 */
import { quietly } from "../../../foundation/async/quietly";
import type { SendMessageRequest, SendMessageResult } from "../../../wire/hub";
import { deviceAddress } from "../../e2ee/deviceAddress";
import { parseMegolmPayload } from "../../e2ee/payloads";
import {
  isGroup,
  memberIdsOf,
  type ProtocolContext,
  type Route,
  requireHub,
  serverTimeOf,
  type TextSeriesItem,
} from "../context";
import { noteMegolmIndex, recordSeenIndexes } from "../heal/megolm";
import { ChatDeletedError, deviceListStaleOf, isDeviceListStale } from "../refusals";
import { forgetCorrection } from "./corrections";
import { inTurn } from "./inTurn";
import { assertHubRequestFits } from "./sizeGuard";

export type ServiceFields = Pick<SendMessageRequest, "service" | "pushTo" | "pushPriority">;

/**
 * Also used for a correction, which goes just before its message: the message itself is left to do
 * the notifying.
 */
export const WAKES_NOBODY: ServiceFields = { service: true, pushTo: [] };

/**
 * An envelope is franked only once, so a repeat after a stale device list carries the same plaintext and
 * commitment.
 */
interface Franked {
  /**
   * What frankEnvelope returned, not the envelope given to it; this is the text that gets
   * encrypted.
   */
  plaintext: string;
  /**
   * These go into the request beside the encrypted payload, not inside it.
   */
  fields: ServiceFields & { frankingCommitment: string };
}

/** Only a group has no peer, so an unknown conversation without one is a group that has been removed. */
export function requireChat({ state }: ProtocolContext, { conversationId, peerUserId }: Route): void {
  // A route with a peer passes even when its conversation is not known here.
  if (!peerUserId && !state.conversation(conversationId)) throw new ChatDeletedError();
}

/** Franks, encrypts and hands to the hub. It touches no row. */
export async function sendEnvelope(
  context: ProtocolContext,
  route: Route,
  envelope: string,
  extra?: ServiceFields,
): Promise<SendMessageResult> {
  // Asked before the turn as well, so that a call without a hub fails at once instead of after a
  // wait.
  requireHub(context, route.epoch);
  return inTurn(context, route.conversationId, () => transmit(context, route, envelope, extra));
}

/**
 * The same for the envelope of a row, within a turn that the caller has taken. Completes with nothing when the user
 * has cancelled it before.
 */
export async function transmitRow(
  context: ProtocolContext,
  route: Route,
  { msgId, plaintext, correction }: TextSeriesItem,
): Promise<SendMessageResult | undefined> {
  // The delete both tests the mark and uses it up. It runs once the turn has come, so a
  // cancellation made during the wait still counts; one made after this line no longer stops the
  // send.
  if (context.cancelledSends.delete(msgId)) return undefined;
  if (correction) {
    // If this fails, the message is not sent either and the correction is not forgotten, so that
    // the message cannot go out ahead of its edit.
    await transmit(context, route, correction, WAKES_NOBODY);
    await quietly(forgetCorrection(context, msgId));
  }
  return transmit(context, route, plaintext);
}

async function transmit(context: ProtocolContext, route: Route, envelope: string, extra?: ServiceFields) {
  // Checked within the turn, because the chat may have been removed while this send waited.
  requireChat(context, route);
  const { plaintext, commitment } = await context.e2ee.frankEnvelope(envelope);
  const franked = { plaintext, fields: { ...extra, frankingCommitment: commitment } };
  const send = isGroup(context, route.conversationId) ? sendGroupEnvelope : sendDirectEnvelope;
  return send(context, route, franked);
}

async function sendDirectEnvelope(context: ProtocolContext, route: Route, { plaintext, fields }: Franked) {
  const { conversationId, peerUserId = "", epoch } = route;

  // Builds a new request for each attempt: the payloads are encrypted again, while plaintext and
  // fields stay the same.
  async function encrypted(refresh?: string[]): Promise<SendMessageRequest> {
    requireHub(context, epoch);
    const payloads = await context.e2ee.encryptTo(peerUserId, plaintext, { refresh });
    return { conversationId, envelopeKind: "olm_message", payloads, ...fields };
  }

  // Outside the try, so that only an error from the hub can lead to the repeat.
  const request = await encrypted();
  try {
    return await submit(context, epoch, request);
  } catch (error) {
    if (!isDeviceListStale(error)) throw error;
    // The check does not say whose list was stale, so both the peer's and the user's own are
    // refreshed. A second refusal goes to the caller.
    return submit(context, epoch, await encrypted([peerUserId, context.state.myUserId()]));
  }
}

async function sendGroupEnvelope(context: ProtocolContext, route: Route, franked: Franked) {
  try {
    return await sendGroupOnce(context, route, franked);
  } catch (error) {
    const stale = deviceListStaleOf(error);
    if (!stale) throw error;
    console.warn(
      `[chat] ключ группы ${route.conversationId} роздан не всем (${stale.devices.length} устр.) — дораздаю и повторяю`,
    );
    // Here the hub names the culprits: with two devices of one member missing the key, that
    // member's list is refreshed and the key goes again to those two. They may already be marked
    // as holders, hence the explicit list.
    return sendGroupOnce(context, route, franked, { refresh: stale.userIds, reshare: stale.devices });
  }
}

async function sendGroupOnce(
  context: ProtocolContext,
  { conversationId, epoch }: Route,
  { plaintext, fields }: Franked,
  options?: { refresh: string[]; reshare: string[] },
) {
  const { e2ee } = context;
  requireHub(context, epoch);
  // Read anew for each attempt, so a repeat goes by the members known at that moment.
  const memberIds = memberIdsOf(context, conversationId);
  const encrypted = await e2ee.encryptGroupMessage(conversationId, memberIds, plaintext, options);
  const { payload, sessionId, messageIndex, roomKeys } = encrypted;

  // A device counts as holding the key only once the hub has it: marked earlier, it might never get one.
  if (roomKeys.length > 0) {
    assertHubRequestFits({ keys: roomKeys });
    // The keys go ahead of the message, so that its receivers can decrypt it.
    await requireHub(context, epoch).sendRoomKeys(conversationId, roomKeys, sessionId);
    // The session may have ended while the keys were on their way; then no holder is marked.
    requireHub(context, epoch);
    const holders = roomKeys.map(({ userId, deviceId }) => deviceAddress(userId, deviceId));
    await e2ee.markRoomKeysShared(conversationId, sessionId, holders);
  }

  const answer = await submit(context, epoch, {
    conversationId,
    envelopeKind: "megolm_message",
    encryptedPayload: payload,
    megolmSessionId: sessionId,
    ...fields,
  });
  // Noted only after the hub has taken the message, since the time comes from its answer; a failed
  // attempt leaves no index here.
  noteMegolmIndex(context, epoch, {
    conversationId,
    senderKey: parseMegolmPayload(payload).senderKey,
    sessionId,
    index: messageIndex,
    sentAt: serverTimeOf(context, answer),
  });
  recordSeenIndexes(context);
  return answer;
}

function submit(context: ProtocolContext, epoch: number, request: SendMessageRequest) {
  // The size is checked before the request reaches the hub. Room keys do not pass here and are
  // checked where they are sent.
  assertHubRequestFits(request);
  return requireHub(context, epoch).send(request);
}
