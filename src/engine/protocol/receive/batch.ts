import { isUndecryptablePlaceholder } from "../../../chatdata/model/message";
import type { IncomingMessage } from "../../../chatdata/writer/inputs";
import type { CommittedIncoming } from "../../../chatdata/writer/sink";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { storageAdviceFor } from "../../../foundation/errors/storageFailure";
import { isUnconfirmedGroup, refreshGroup } from "../conversations";
import { recordSeenIndexes } from "../heal/megolm";
import type { Period } from "../period";
import { ackCommitted } from "./acknowledge";
import type { Arrival, DeferredAppend } from "./inbox";
import { countsAsIncoming } from "./pendingIncoming";

export const INCOMING_BATCH_MAX = 50;

/** Looked at only when an envelope has been handled: the batch has no timer. */
export const INCOMING_BATCH_MAX_AGE_MS = 1000;

export function deferAppend({ inbox, now }: Period, arrival: Arrival, input: IncomingMessage): void {
  const { batch } = inbox;
  if (batch.items.length === 0) batch.openedAt = now();
  arrival.deferred = true;
  batch.items.push({ ...arrival, input });
  batch.ids.add(arrival.envelope.id);
}

export function isBatchDue({ inbox: { depth, batch }, now }: Period): boolean {
  return (
    depth === 0 ||
    batch.items.length >= INCOMING_BATCH_MAX ||
    now() - batch.openedAt >= INCOMING_BATCH_MAX_AGE_MS
  );
}

/**
 * Completes when all that has been deferred so far is written or has failed, also the batch that is being
 * written in the background. The result is what the last batch has newly stored.
 */
export async function commitDeferredAppends(period: Period): Promise<readonly CommittedIncoming[]> {
  await period.inbox.batch.previousWrite;
  return commitBatch(period);
}

/** The next envelopes are opened while this batch is written. The batch before it must have ended. */
export function commitInBackground(period: Period): void {
  const { batch, pending } = period.inbox;
  batch.previousWrite = commitBatch(period)
    // The batch has published the pending counts as they were when its write began.
    .then(pending.publishSoon)
    .catch((error) => console.warn("[chat] handleIncoming failed:", error));
}

/** One transaction, then the ACKs. */
async function commitBatch(period: Period): Promise<readonly CommittedIncoming[]> {
  const { batch } = period.inbox;
  recordSeenIndexes(period);
  const items = batch.items.splice(0);
  if (items.length === 0) return [];
  const committed = await writeBatch(period, items);
  for (const { envelope } of items) batch.ids.delete(envelope.id);
  if (!committed) return [];
  afterCommit(period, items, committed);
  return committed;
}

/** `committed` are those of the items that were not stored before. */
export function afterCommit(
  period: Period,
  items: readonly Pick<DeferredAppend, "envelope">[],
  committed: readonly CommittedIncoming[],
): void {
  for (const { envelope } of items) ackCommitted(period, envelope);
  nudgeSenders(period, committed);
  // A message makes its group's row if there is none, even if the user was removed while it was being opened.
  for (const id of new Set(committed.map(({ message }) => message.conversationId))) {
    if (isUnconfirmedGroup(period, period.state.conversation(id))) void refreshGroup(period, id);
  }
}

/** Who has written is online, so this is the moment to ask again for what is missing of theirs. */
function nudgeSenders({ heal }: Period, committed: readonly CommittedIncoming[]): void {
  const readable = committed.filter(({ message, own }) => !own && !isUndecryptablePlaceholder(message));
  const bySender = new Map(
    readable.map(({ message }) => [`${message.conversationId}:${message.senderId}`, message]),
  );
  for (const { conversationId, senderId } of bySender.values()) {
    bestEffort(heal.nudgeOwner(conversationId, senderId), "[heal] подтолкнуть запросы не удалось:");
  }
}

/** The pending counts travel with the messages, so that the unread badge does not flicker between the two. */
async function writeBatch({ inbox, sink, state, writer }: Period, items: readonly DeferredAppend[]) {
  const { pending } = inbox;
  for (const { envelope } of items) {
    if (countsAsIncoming(envelope, state.myUserId())) pending.noteDone(envelope.conversationId);
  }
  pending.cancelPublish();
  try {
    return await writer.appendIncoming(
      items.map(({ input }) => input),
      { ingested: items.map(({ envelope }) => envelope.id), pending: pending.byConversation() },
    );
  } catch (error) {
    console.warn(`[chat] пачка из ${items.length} не записана — ACK нет, ждём редоставку:`, error);
    const advice = storageAdviceFor(error);
    if (advice) sink.storageAdvice(advice);
    pending.publishNow();
    return undefined;
  }
}
