import type { TransportEnvelope } from "../../../wire/hub";
import { fetchOrForget, isFromBeforeJoining } from "../conversations";
import { type Period, serverTimeOf } from "../period";
import { ackAfterIngested, ackCommitted, isDeduped, wasReceived } from "./acknowledge";
import { commitDeferredAppends } from "./batch";
import { applyIncomingCommand } from "./commands";
import type { Arrival } from "./inbox";
import { type IncomingResult, SKIPPED } from "./incomingResult";
import { handleIncomingRoomKey } from "./keyTraffic";
import { openEnvelope } from "./openEnvelope";
import { storeMessage, storeUndecryptable } from "./storeMessage";

const DUPLICATE: IncomingResult = { kind: "duplicate" };

/** Decides what an envelope is: a duplicate, key traffic, a command or a message. */
export async function handleIncoming(period: Period, arrival: Arrival): Promise<IncomingResult> {
  const { envelope } = arrival;
  const { id, conversationId, senderId, envelopeKind } = envelope;
  period.sink.typingClearFrom(conversationId, senderId);

  // Its first copy waits in the batch, whose write acknowledges it.
  if (period.inbox.batch.ids.has(id)) return DUPLICATE;
  if (isDeduped(envelope) && (await wasReceived(period, envelope))) {
    console.log(`[chat] конверт ${id} уже принят — только ACK`);
    ackCommitted(period, envelope);
    return DUPLICATE;
  }

  const isForDeletedChat = await belongsToDeletedChat(period, arrival);
  if (!isForDeletedChat) await fetchUnknownConversation(period, arrival);
  const isUnwanted = isForDeletedChat || (envelopeKind === "megolm_message" && isForeign(period, arrival));
  if (isDeduped(envelope) && isUnwanted) {
    await ackAfterIngested(period, envelope);
    return SKIPPED;
  }

  if (envelopeKind === "olm_room_key") {
    // The key may open a placeholder that still waits in the batch.
    await commitDeferredAppends(period);
    await handleIncomingRoomKey(period, envelope);
    return SKIPPED;
  }
  if (!isDeduped(envelope)) {
    console.warn(`[chat] незнакомый envelopeKind ${envelopeKind} — ACK и пропуск`);
    period.inbox.heldBack.delete(id);
    period.acks.queueAck(id);
    return SKIPPED;
  }
  return handleMessageEnvelope(period, arrival);
}

async function handleMessageEnvelope(period: Period, arrival: Arrival): Promise<IncomingResult> {
  const { envelope } = arrival;
  const opened = await openEnvelope(period, envelope);
  switch (opened.is) {
    case "readable":
      // The server lets these through where it holds messages back, and cannot look inside.
      if (envelope.service) return drop(period, envelope, `в служебном конверте ${envelope.id} не команда`);
      return storeMessage(period, arrival, opened);
    case "command":
      // Its target may still wait in the batch.
      await commitDeferredAppends(period);
      return applyIncomingCommand(period, envelope, opened);
    case "undecryptable":
      if (arrival.source === "socket" && (await isFromBeforeJoining(period, envelope)))
        return drop(period, envelope, `нечитаемый ${envelope.id} старше вступления в группу`);
      return storeUndecryptable(period, arrival);
    case "postponed":
      return SKIPPED;
    case "unfranked":
      return drop(period, envelope, `отпечаток конверта ${envelope.id} не сошёлся с текстом`);
    case "forged":
      return drop(period, envelope, `конверт ${envelope.id} зашифрован не его отправителем`);
  }
}

async function drop(period: Period, envelope: TransportEnvelope, reason: string): Promise<IncomingResult> {
  console.warn(`[chat] ${reason} — сообщение отброшено`);
  await ackAfterIngested(period, envelope);
  return SKIPPED;
}

/** The chat may have come back since, but what was written before its deletion does not. */
async function belongsToDeletedChat(period: Period, arrival: Arrival): Promise<boolean> {
  const { conversationId, envelopeKind, service } = arrival.envelope;
  await period.state.ensureHydrated();
  const deletedAt = arrival.chatDeletedAt ?? (await period.db.deletedAt(conversationId));
  if (!deletedAt) return false;
  if (serverTimeOf(period, arrival.envelope) <= deletedAt) return true;
  // Only a message brings the chat back.
  return (service || envelopeKind === "olm_room_key") && !period.state.conversation(conversationId);
}

async function fetchUnknownConversation(period: Period, arrival: Arrival) {
  const { conversationId, conversationType, envelopeKind, service } = arrival.envelope;
  // Key traffic needs no contact, so with it a stranger could put a direct chat into the user's list. A change of an old
  // message would bring back one that the user has deleted; should its history still come, the change is kept for that.
  if (conversationType === "direct" && (service || envelopeKind === "olm_room_key")) return;
  if (period.state.conversation(conversationId) || isForeign(period, arrival)) return;
  await fetchOrForget(period, conversationId).catch((error) =>
    console.warn(`[chat] не удалось дотянуть мету чата ${conversationId}:`, error),
  );
}

/**
 * The server's "no" holds for what had arrived by then. A later envelope may mean that the user has been added
 * again, and be here before the update that says so.
 */
function isForeign({ conversations, state }: Period, { envelope, arrivedAt }: Arrival): boolean {
  const refusedAt = conversations.refusedAt.get(envelope.conversationId);
  return refusedAt !== undefined && arrivedAt <= refusedAt && !state.conversation(envelope.conversationId);
}
