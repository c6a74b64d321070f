import type { TransportEnvelope } from "../../../wire/hub";
import type { Arrival, ProtocolContext } from "../context";

// An envelope is acknowledged only after what it brought has been committed. One that is not acknowledged
// is delivered again, so every path that must not lose a message simply leaves the ACK out.

/** The envelopes whose ids are remembered, so that a second delivery is recognised. */
export function isDeduped({ envelopeKind }: TransportEnvelope): boolean {
  return envelopeKind === "olm_message" || envelopeKind === "megolm_message";
}

export function ackCommitted({ acks, heldBack }: ProtocolContext, { id }: TransportEnvelope): void {
  heldBack.delete(id);
  acks.queueAck(id, { clearJournal: true });
}

/** For a message that leaves no row: without a mark, its second delivery would look undecryptable. */
export async function ackAfterIngested(
  context: ProtocolContext,
  { envelope, epoch }: Arrival,
): Promise<void> {
  if (epoch !== context.epoch) return;
  try {
    await context.writer.markIngested([envelope.id]);
  } catch (error) {
    return console.warn(`[chat] отметка принятого ${envelope.id} не записана — ждём редоставку:`, error);
  }
  if (epoch === context.epoch) ackCommitted(context, envelope);
}

export async function wasReceived(context: ProtocolContext, { id }: TransportEnvelope): Promise<boolean> {
  if (context.knownNew.delete(id)) return false;
  try {
    const db = await context.db();
    return (await Promise.all([db.hasMessage(id), db.hasIngested(id)])).includes(true);
  } catch (error) {
    console.warn(`[chat] проверка дубля ${id} не удалась:`, error);
    return false;
  }
}
