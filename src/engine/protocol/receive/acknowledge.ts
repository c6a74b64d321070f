import type { TransportEnvelope } from "../../../wire/hub";
import type { Period } from "../period";

// An envelope is acknowledged only after what it brought has been committed. One that is not acknowledged
// is delivered again, so every path that must not lose a message simply leaves the ACK out.

/** The envelopes whose ids are remembered, so that a second delivery is recognised. */
export function isDeduped({ envelopeKind }: TransportEnvelope): boolean {
  return envelopeKind === "olm_message" || envelopeKind === "megolm_message";
}

export function ackCommitted({ acks, inbox }: Period, { id }: TransportEnvelope): void {
  inbox.heldBack.delete(id);
  acks.queueAck(id, { clearJournal: true });
}

/** For a message that leaves no row: without a mark, its second delivery would look undecryptable. */
export async function ackAfterIngested(period: Period, envelope: TransportEnvelope): Promise<void> {
  try {
    await period.writer.markIngested([envelope.id]);
  } catch (error) {
    return console.warn(`[chat] отметка принятого ${envelope.id} не записана — ждём редоставку:`, error);
  }
  ackCommitted(period, envelope);
}

export async function wasReceived({ db, inbox }: Period, { id }: TransportEnvelope): Promise<boolean> {
  if (inbox.knownNew.delete(id)) return false;
  try {
    return (await db.unseenServerIds([id])).length === 0;
  } catch (error) {
    console.warn(`[chat] проверка дубля ${id} не удалась:`, error);
    return false;
  }
}
