import { bestEffort } from "../../../foundation/async/bestEffort";
import { yieldIfBusy } from "../../../foundation/async/yieldIfBusy";
import type { TransportEnvelope } from "../../../wire/hub";
import { recordSeenIndexes } from "../heal/megolm";
import type { Period } from "../period";
import { commitDeferredAppends, commitInBackground, isBatchDue } from "./batch";
import { handleIncoming } from "./handleIncoming";
import { retryHeldBack } from "./heldBack";
import type { Arrival } from "./inbox";
import { type IncomingResult, SKIPPED } from "./incomingResult";
import { checkAhead, lookAhead } from "./lookAhead";
import { countsAsIncoming } from "./pendingIncoming";

/** Returns at once; envelopes are handled strictly one after another. */
export function enqueueIncoming(period: Period, envelope: TransportEnvelope): void {
  const { inbox, state } = period;
  const { pending } = inbox;
  const arrival: Arrival = { envelope, source: "socket", arrivedAt: period.now() };
  const counted = countsAsIncoming(envelope, state.myUserId());
  inbox.depth += 1;
  inbox.upcoming.push(arrival);
  if (counted) {
    pending.noteArrived(envelope.conversationId);
    pending.publishSoon();
  }

  enqueueStep(period, async () => {
    // Only a backlog can hold the page for long, so a lone envelope does not wait for a pause.
    if (inbox.depth > 1) await yieldIfBusy();
    inbox.depth -= 1;
    inbox.heldBack.set(envelope.id, envelope);
    try {
      await lookAhead(period, arrival);
      reportIngested(period, envelope, await handleIncoming(period, arrival));
    } finally {
      if (counted && !arrival.deferred) {
        pending.noteDone(envelope.conversationId);
        pending.publishSoon();
      }
      if (isBatchDue(period)) await closeBatch(period);
      if (inbox.depth === 0) retryHeldBack(period, (held) => enqueueIncoming(period, held));
    }
  });
}

/** The server has delivered its whole backlog. */
export function onDrainComplete(period: Period): void {
  enqueueStep(period, async () => {
    await commitDeferredAppends(period);
    void period.acks.flushAcks();
  });
}

/**
 * Completes when the envelopes that have arrived so far, by the hub and by pushes, have had their turn and their write.
 * The result is false when the protocol has been stopped meanwhile.
 */
export async function finishArrived(period: Period): Promise<boolean> {
  await period.inbox.chain(() => commitDeferredAppends(period));
  return !period.isOver();
}

/** Works without a channel too, and never fails. The ACK is out before it completes: the process may end. */
export async function ingestFromPush(period: Period, envelope: TransportEnvelope): Promise<IncomingResult> {
  const arrival: Arrival = { envelope, source: "push", arrivedAt: period.now() };
  try {
    const result = await period.inbox.chain(async () => {
      await commitDeferredAppends(period);
      await period.state.ensureHydrated();
      const handled = await handleIncoming(period, arrival);
      recordSeenIndexes(period);
      return handled;
    });
    // Not on the chain, where all that has arrived behind it would wait for the server's answer.
    await period.acks.flushAcks();
    return result;
  } catch (error) {
    console.warn("[chat] приём конверта из пуша не удался:", error);
    return SKIPPED;
  }
}

async function closeBatch(period: Period): Promise<void> {
  const { depth, batch } = period.inbox;
  if (depth === 0) return void (await commitDeferredAppends(period));
  if (batch.items.length === 0) return recordSeenIndexes(period);
  await batch.previousWrite;
  // The next envelopes are checked first, because the database answers no query while it writes the batch.
  await checkAhead(period);
  commitInBackground(period);
}

/** What was still waiting for its turn at a stop does not get it. */
function enqueueStep(period: Period, step: () => Promise<void>): void {
  bestEffort(
    period.inbox.chain(async () => {
      if (!period.isOver()) await step();
    }),
    "[chat] handleIncoming failed:",
  );
}

function reportIngested({ hooks }: Period, envelope: TransportEnvelope, result: IncomingResult): void {
  const { id, conversationId, senderId } = envelope;
  try {
    hooks.incomingIngested({ id, conversationId, senderId }, result);
  } catch (error) {
    console.warn("[chat] incomingIngested бросил:", error);
  }
}
