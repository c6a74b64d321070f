import { setTimer } from "../../../platform/clock";
import type { TransportEnvelope } from "../../../wire/hub";

export const HELD_BACK_FIRST_PAUSE_MS = 1000;
export const HELD_BACK_MAX_PAUSE_MS = 60_000;

export type HeldBack = ReturnType<typeof createHeldBack>;

/**
 * The envelopes whose turn has come and that have not been acknowledged, mostly because the storage failed.
 * Every envelope is entered and only its ACK takes it out, so no path that leaves the ACK out can forget it.
 * The server has them still, but would repeat them only on the next connection.
 */
export function createHeldBack() {
  const envelopes = new Map<string, TransportEnvelope>();
  let pauseMs = HELD_BACK_FIRST_PAUSE_MS;
  let cancelRetry: (() => void) | undefined;

  function reset() {
    envelopes.clear();
    pauseMs = HELD_BACK_FIRST_PAUSE_MS;
    cancelRetry?.();
    cancelRetry = undefined;
  }

  return {
    reset,
    enter: (envelope: TransportEnvelope) => void envelopes.set(envelope.id, envelope),
    settle: (id: string) => void envelopes.delete(id),

    /** The batch must have been written: what waits there is not acknowledged either. */
    hasEarlier: ({ id, conversationId, createdAt }: TransportEnvelope) =>
      [...envelopes.values()].some(
        (other) =>
          other.id !== id &&
          other.conversationId === conversationId &&
          sentAt(other) <= Date.parse(createdAt),
      ),

    /** This is called when the incoming chain has run dry. Each round waits twice as long as the last. */
    retryLater(deliver: (envelope: TransportEnvelope) => void): void {
      if (envelopes.size === 0) reset();
      else
        cancelRetry ??= setTimer(() => {
          cancelRetry = undefined;
          pauseMs = Math.min(2 * pauseMs, HELD_BACK_MAX_PAUSE_MS);
          for (const envelope of [...envelopes.values()].sort((a, b) => sentAt(a) - sentAt(b)))
            deliver(envelope);
        }, pauseMs);
    },
  };
}

const sentAt = ({ createdAt }: TransportEnvelope) => Date.parse(createdAt);
