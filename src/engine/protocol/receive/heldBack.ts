import type { TransportEnvelope } from "../../../wire/hub";
import type { Period } from "../period";

// An envelope is held back when its turn has come and it has not been acknowledged, mostly because the storage
// failed. Every envelope is entered in `heldBack` and only its ACK takes it out, so no path can forget one.

const RETRY_KEY = "heldBack";

const sentAt = ({ createdAt }: TransportEnvelope) => Date.parse(createdAt);

/**
 * An edit or a deletion that went ahead would find no target, which would then come as it was first written.
 * The batch must have been written: what waits there is not acknowledged either.
 */
export function waitsForEarlier({ inbox }: Period, envelope: TransportEnvelope): boolean {
  const { id, conversationId } = envelope;
  const waits = [...inbox.heldBack.values()].some(
    (other) =>
      other.id !== id && other.conversationId === conversationId && sentAt(other) <= sentAt(envelope),
  );
  if (waits) console.warn(`[chat] команда ${id}: более ранний конверт не записан — ждём редоставку`);
  return waits;
}

/** The server has these envelopes still, but would repeat them only on the next connection. */
export function retryHeldBack(
  { inbox: { heldBack }, retries, sink }: Period,
  deliver: (envelope: TransportEnvelope) => void,
): void {
  const inOrder = () => [...heldBack.values()].sort((a, b) => sentAt(a) - sentAt(b));
  if (heldBack.size > 0) {
    retries.later(RETRY_KEY, () => inOrder().forEach(deliver));
  } else {
    retries.forget(RETRY_KEY);
    sink.storageAdvice(undefined);
  }
}
