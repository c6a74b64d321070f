import type { TransportEnvelope } from "../../../wire/hub";
import { type Arrival, type ProtocolContext, serverTimeOf, sessionOver } from "../context";
import { hydrateOrForget } from "../conversations";
import { ackAfterIngested, ackCommitted, isDeduped, wasReceived } from "./acknowledge";
import { commitDeferredAppends } from "./batch";
import { applyIncomingCommand } from "./commands";
import { type IncomingResult, SKIPPED } from "./incomingResult";
import { handleIncomingRoomKey } from "./keyTraffic";
import { openEnvelope } from "./openEnvelope";
import { storeMessage, storeUndecryptable } from "./storeMessage";

const DUPLICATE: IncomingResult = { kind: "duplicate" };

/** Decides what an envelope is: a duplicate, key traffic, a command or a message. */
export async function handleIncoming(context: ProtocolContext, arrival: Arrival): Promise<IncomingResult> {
  const { envelope, epoch } = arrival;
  const { id, conversationId, senderId, envelopeKind } = envelope;
  context.sink.typingClearFrom(conversationId, senderId);

  // Its first copy waits in the batch, whose write acknowledges it.
  if (context.deferredIds.has(id)) return DUPLICATE;
  if (isDeduped(envelope) && (await wasReceived(context, envelope))) {
    console.log(`[chat] конверт ${id} уже принят — только ACK`);
    if (!sessionOver(context, epoch, `дубль ${id}`)) ackCommitted(context, envelope);
    return DUPLICATE;
  }

  const isForDeletedChat = await belongsToDeletedChat(context, envelope);
  if (!isForDeletedChat) await fetchUnknownConversation(context, arrival);
  const isUnwanted = isForDeletedChat || (envelopeKind === "megolm_message" && isForeign(context, arrival));
  if (isDeduped(envelope) && isUnwanted) {
    await ackAfterIngested(context, arrival);
    return SKIPPED;
  }

  if (envelopeKind === "olm_room_key") {
    // The key may open a placeholder that still waits in the batch.
    await commitDeferredAppends(context);
    await handleIncomingRoomKey(context, arrival);
    return SKIPPED;
  }
  if (!isDeduped(envelope)) {
    console.warn(`[chat] незнакомый envelopeKind ${envelopeKind} — ACK и пропуск`);
    context.heldBack.delete(id);
    if (epoch === context.epoch) context.acks.queueAck(id);
    return SKIPPED;
  }
  return handleMessageEnvelope(context, arrival);
}

async function handleMessageEnvelope(context: ProtocolContext, arrival: Arrival): Promise<IncomingResult> {
  const { id, service } = arrival.envelope;
  const opened = await openEnvelope(context, arrival);
  if (sessionOver(context, arrival.epoch, `конверт ${id}`)) return SKIPPED;
  switch (opened.is) {
    case "readable":
      // The server lets these through where it holds messages back, and cannot look inside.
      if (service) return drop(context, arrival, `в служебном конверте ${id} не команда`);
      return storeMessage(context, arrival, opened);
    case "command":
      // Its target may still wait in the batch.
      await commitDeferredAppends(context);
      return applyIncomingCommand(context, arrival, opened.command, opened.franking);
    case "undecryptable":
      return storeUndecryptable(context, arrival);
    case "postponed":
      return SKIPPED;
    case "unfranked":
      return drop(context, arrival, `отпечаток конверта ${id} не сошёлся с текстом`);
    case "forged":
      return drop(context, arrival, `конверт ${id} зашифрован не его отправителем`);
  }
}

async function drop(context: ProtocolContext, arrival: Arrival, reason: string): Promise<IncomingResult> {
  console.warn(`[chat] ${reason} — сообщение отброшено`);
  await ackAfterIngested(context, arrival);
  return SKIPPED;
}

/** Only a message that was written after the deletion brings the chat back. */
async function belongsToDeletedChat(context: ProtocolContext, envelope: TransportEnvelope): Promise<boolean> {
  const { conversationId, envelopeKind, service } = envelope;
  await context.state.ensureHydrated();
  if (context.state.conversation(conversationId)) return false;
  const deletedAt = await (await context.db()).deletedAt(conversationId);
  if (deletedAt === null) return false;
  return service || envelopeKind === "olm_room_key" || serverTimeOf(context, envelope) <= deletedAt;
}

async function fetchUnknownConversation(context: ProtocolContext, arrival: Arrival) {
  const { envelope, epoch } = arrival;
  const { conversationId, conversationType, envelopeKind } = envelope;
  // Key traffic needs no contact, so with it a stranger could put a direct chat into the user's list.
  if (envelopeKind === "olm_room_key" && conversationType === "direct") return;
  const isKnown = context.state.conversation(conversationId) || isForeign(context, arrival);
  if (isKnown || epoch !== context.epoch) return;
  await hydrateOrForget(context, conversationId).catch((error) =>
    console.warn(`[chat] не удалось дотянуть мету чата ${conversationId}:`, error),
  );
}

/**
 * The server's "no" holds for what had arrived by then. A later envelope may mean that the user has been added
 * again, and be here before the update that says so.
 */
function isForeign(
  { foreignConversations, state }: ProtocolContext,
  { envelope, arrivedAt }: Arrival,
): boolean {
  const refusedAt = foreignConversations.get(envelope.conversationId);
  return refusedAt !== undefined && arrivedAt <= refusedAt && !state.conversation(envelope.conversationId);
}
