import type { Envelope, KeyEnvelope } from "../../../content/envelope/envelope";
import { parseEnvelope } from "../../../content/envelope/parse";
import { bestEffort } from "../../../foundation/async/bestEffort";
import type { TransportEnvelope } from "../../../wire/hub";
import { isFinalFailure } from "../../e2ee/errors";
import { acceptGroupKey, answerGroupKeyRequest } from "../heal/groupKeys";
import { answerResendRequest, applyResent } from "../heal/resend";
import type { Period } from "../period";
import { inLine } from "../send/line";
import { ackCommitted } from "./acknowledge";
import { isCommandEnvelope, isMessageEnvelope } from "./envelopeContent";

/**
 * Key traffic is acknowledged whether it was used or refused, and never marked as received. It is held back
 * only when the storage kept it from being opened or its content from being kept.
 */
export async function handleIncomingRoomKey(period: Period, envelope: TransportEnvelope): Promise<void> {
  const { id, conversationId, senderId, senderDeviceId, encryptedPayload } = envelope;
  try {
    const plaintext = await period.e2ee.decryptFrom(senderId, senderDeviceId, encryptedPayload, id);
    const inner = parseEnvelope(plaintext);
    if (!inner || !isKeyEnvelope(inner)) {
      console.warn(`[chat] olm_room_key ${id} без ключевого конверта внутри — отброшен`);
    } else if (inner.conversationId !== conversationId) {
      console.warn(`[chat] ${inner.kind}: conversationId конверта не совпал с транспортным — отброшен`);
    } else if (inner.kind.endsWith("_request")) {
      return answerInLine(period, envelope, inner);
    } else {
      await route(period, envelope, inner);
    }
  } catch (error) {
    console.warn(`[chat] room key ${id} не обработан:`, error);
    if (!isFinalFailure(error)) return;
  }
  ackCommitted(period, envelope);
}

/**
 * An answer takes several calls to the server. Neither the messages behind the request wait for them, nor do others who
 * ask. Who asks will ask again, so an answer that cannot be given holds nothing back.
 */
function answerInLine(period: Period, envelope: TransportEnvelope, request: KeyEnvelope): void {
  const { heal, inbox } = period;
  inbox.heldBack.delete(envelope.id);
  const answer = inLine(heal.answers, envelope.senderId, () => route(period, envelope, request));
  // Until then it counts as unread, and of those the server keeps only so many. So nobody's line grows long.
  const done = answer.finally(() => ackCommitted(period, envelope));
  bestEffort(done, `[chat] room key ${envelope.id} не обработан:`);
}

function isKeyEnvelope(inner: Envelope): inner is KeyEnvelope {
  return !isMessageEnvelope(inner) && !isCommandEnvelope(inner);
}

async function route(period: Period, envelope: TransportEnvelope, inner: KeyEnvelope): Promise<unknown> {
  const { conversationId, conversationType, senderId, senderDeviceId } = envelope;
  const { liveLocation } = period.hooks;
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
        ? applyResent(period, envelope, inner)
        : answerResendRequest(period, envelope, inner);
    case "megolm_key_request":
    case "megolm_key":
      if (!inGroup) return console.warn(`[chat] ${inner.kind} в личном чате ${conversationId} — отброшен`);
      return inner.kind === "megolm_key"
        ? acceptGroupKey(period, envelope, inner)
        : answerGroupKeyRequest(period, envelope, inner);
  }
}
