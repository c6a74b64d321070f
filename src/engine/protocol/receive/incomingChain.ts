import { yieldIfBusy } from "../../../foundation/async/yieldIfBusy";
import type { TransportEnvelope } from "../../../wire/hub";
import type { Arrival, ProtocolContext } from "../context";
import { recordSeenIndexes } from "../heal/megolm";
import { commitDeferredAppends, commitInBackground, isBatchDue } from "./batch";
import { handleIncoming } from "./handleIncoming";
import { retryHeldBack } from "./heldBack";
import { type IncomingResult, SKIPPED } from "./incomingResult";
import { checkAhead, lookAhead } from "./lookAhead";
import { countsAsIncoming } from "./pendingIncoming";

/** Returns at once; envelopes are handled strictly one after another. */
export function enqueueIncoming(context: ProtocolContext, envelope: TransportEnvelope): void {
  const { pending, state } = context;
  const arrival: Arrival = { envelope, source: "socket", epoch: context.epoch, arrivedAt: context.now() };
  const counted = countsAsIncoming(envelope, state.myUserId());
  context.incomingDepth += 1;
  context.upcoming.push(arrival);
  if (counted) {
    pending.noteArrived(envelope.conversationId);
    pending.publishSoon();
  }

  enqueueStep(context, async () => {
    // Only a backlog can hold the page for long, so a lone envelope does not wait for a pause.
    if (context.incomingDepth > 1) await yieldIfBusy();
    context.incomingDepth -= 1;
    if (arrival.epoch === context.epoch) context.heldBack.set(envelope.id, envelope);
    try {
      await lookAhead(context, arrival);
      reportIngested(context, envelope, await handleIncoming(context, arrival));
    } finally {
      // A stop has reset the counts, and those of the next epoch are not this envelope's to lower.
      if (counted && !arrival.deferred && arrival.epoch === context.epoch) {
        pending.noteDone(envelope.conversationId);
        pending.publishSoon();
      }
      if (isBatchDue(context)) await closeBatch(context);
      if (context.incomingDepth === 0) retryHeldBack(context, (held) => enqueueIncoming(context, held));
    }
  });
}

/** The server has delivered its whole backlog. */
export function onDrainComplete(context: ProtocolContext): void {
  enqueueStep(context, async () => {
    await commitDeferredAppends(context);
    void context.acks.flushAcks();
  });
}

/**
 * Completes when the envelopes that have arrived so far have had their turn and their write. The result is
 * false when there were none, or when the protocol has been stopped meanwhile.
 */
export async function finishArrived(context: ProtocolContext): Promise<boolean> {
  const { epoch, incomingDepth, heldBack } = context;
  if (incomingDepth === 0 && heldBack.size === 0) return false;
  await context.incomingChain(() => commitDeferredAppends(context));
  return epoch === context.epoch;
}

/** Works without a channel too, and never fails. The ACK is out before it completes: the process may end. */
export async function ingestFromPush(
  context: ProtocolContext,
  envelope: TransportEnvelope,
): Promise<IncomingResult> {
  const arrival: Arrival = { envelope, source: "push", epoch: context.epoch, arrivedAt: context.now() };
  try {
    return await context.incomingChain(async () => {
      await commitDeferredAppends(context);
      await context.state.ensureHydrated();
      const result = await handleIncoming(context, arrival);
      recordSeenIndexes(context);
      await context.acks.flushAcks();
      return result;
    });
  } catch (error) {
    console.warn("[chat] приём конверта из пуша не удался:", error);
    return SKIPPED;
  }
}

async function closeBatch(context: ProtocolContext): Promise<void> {
  if (context.incomingDepth === 0) return void (await commitDeferredAppends(context));
  if (context.deferredAppends.length === 0) return recordSeenIndexes(context);
  await context.backgroundCommit;
  // The next envelopes are checked first, because the database answers no query while it writes the batch.
  await checkAhead(context);
  commitInBackground(context);
}

function enqueueStep({ incomingChain }: ProtocolContext, step: () => Promise<void>): void {
  incomingChain(step).catch((error) => console.warn("[chat] handleIncoming failed:", error));
}

function reportIngested(
  { hooks }: ProtocolContext,
  envelope: TransportEnvelope,
  result: IncomingResult,
): void {
  const { id, conversationId, senderId } = envelope;
  try {
    hooks.incomingIngested?.({ id, conversationId, senderId }, result);
  } catch (error) {
    console.warn("[chat] incomingIngested бросил:", error);
  }
}
