import type { Envelope, KeyEnvelope } from "../../../content/envelope/envelope";
import { parseEnvelope } from "../../../content/envelope/parse";
import { isFinalFailure } from "../../e2ee/errors";
import { type Arrival, type ProtocolContext, sessionOver } from "../context";
import { acceptGroupKey, answerGroupKeyRequest } from "../heal/groupKeys";
import { answerResendRequest, applyResent } from "../heal/resend";
import { ackCommitted } from "./acknowledge";
import { isCommandEnvelope, isMessageEnvelope } from "./envelopeContent";

/**
 * Key traffic is acknowledged whether it was used or refused, and never marked as received. It is held back
 * only when the storage kept it from being opened or its content from being kept.
 */
export async function handleIncomingRoomKey(context: ProtocolContext, arrival: Arrival): Promise<void> {
  const { envelope, epoch } = arrival;
  const { id, conversationId, senderId, senderDeviceId, encryptedPayload } = envelope;
  const label = `room key ${id}`;
  let isRequest = false;
  try {
    const plaintext = await context.e2ee.decryptFrom(senderId, senderDeviceId, encryptedPayload, id);
    if (sessionOver(context, epoch, label)) return;
    const inner = parseEnvelope(plaintext);
    if (!inner || !isKeyEnvelope(inner)) {
      console.warn(`[chat] olm_room_key ${id} без ключевого конверта внутри — отброшен`);
    } else if (inner.conversationId !== conversationId) {
      console.warn(`[chat] ${inner.kind}: conversationId конверта не совпал с транспортным — отброшен`);
    } else {
      // Who asks will ask again, so an answer that cannot be given holds nothing back.
      isRequest = inner.kind.endsWith("_request");
      await route(context, arrival, inner);
    }
  } catch (error) {
    console.warn(`[chat] room key ${id} не обработан:`, error);
    if (!isRequest && !isFinalFailure(error)) return;
  }
  if (!sessionOver(context, epoch, label)) ackCommitted(context, envelope);
}

function isKeyEnvelope(inner: Envelope): inner is KeyEnvelope {
  return !isMessageEnvelope(inner) && !isCommandEnvelope(inner);
}

async function route(context: ProtocolContext, arrival: Arrival, inner: KeyEnvelope): Promise<unknown> {
  const { conversationId, conversationType, senderId, senderDeviceId } = arrival.envelope;
  const { liveLocation } = context.hooks;
  const inGroup = conversationType === "group";
  switch (inner.kind) {
    case "live_location_key":
      return liveLocation.acceptRequestedKey(conversationId, inner.sessionId, inner.key);
    case "live_location_key_request":
      return liveLocation.answerKeyRequest(conversationId, inner.sessionId, senderId, senderDeviceId);
    case "resend_request":
    case "resent":
      if (inGroup) return console.warn(`[heal] ${inner.kind} в группе ${conversationId} — отброшен`);
      return inner.kind === "resent"
        ? applyResent(context, arrival, inner)
        : answerResendRequest(context, arrival, inner);
    case "megolm_key_request":
    case "megolm_key":
      if (!inGroup) return console.warn(`[chat] ${inner.kind} в личном чате ${conversationId} — отброшен`);
      return inner.kind === "megolm_key"
        ? acceptGroupKey(context, arrival, inner)
        : answerGroupKeyRequest(context, arrival, inner);
  }
}
