import { isUndecryptablePlaceholder } from "../../../chatdata/model/message";
import type { IncomingMessage } from "../../../chatdata/writer/inputs";
import type { CommittedIncoming } from "../../../chatdata/writer/sink";
import { type Arrival, type DeferredAppend, type ProtocolContext, sessionOver } from "../context";
import { isUnconfirmedGroup, refreshGroup } from "../conversations";
import { recordSeenIndexes } from "../heal/megolm";
import { ackCommitted } from "./acknowledge";
import { countsAsIncoming } from "./pendingIncoming";

export const INCOMING_BATCH_MAX = 50;

/** Looked at only when an envelope has been handled: the batch has no timer. */
export const INCOMING_BATCH_MAX_AGE_MS = 1000;

export function deferAppend(context: ProtocolContext, arrival: Arrival, input: IncomingMessage): void {
  if (context.deferredAppends.length === 0) context.deferredSince = context.now();
  arrival.deferred = true;
  context.deferredAppends.push({ ...arrival, input });
  context.deferredIds.add(arrival.envelope.id);
}

export function isBatchDue({ incomingDepth, deferredAppends, deferredSince, now }: ProtocolContext): boolean {
  return (
    incomingDepth === 0 ||
    deferredAppends.length >= INCOMING_BATCH_MAX ||
    now() - deferredSince >= INCOMING_BATCH_MAX_AGE_MS
  );
}

/**
 * Completes when all that has been deferred so far is written or has failed, also the batch that is being
 * written in the background. Never fails; the result is what the last batch has newly stored.
 */
export async function commitDeferredAppends(context: ProtocolContext): Promise<readonly CommittedIncoming[]> {
  await context.backgroundCommit;
  return commitBatch(context);
}

/** The next envelopes are opened while this batch is written. The batch before it must have ended. */
export function commitInBackground(context: ProtocolContext): void {
  context.backgroundCommit = commitBatch(context)
    // The batch has published the pending counts as they were when its write began.
    .then(context.pending.publishSoon)
    .catch((error) => console.warn("[chat] handleIncoming failed:", error));
}

/** One transaction, then the ACKs. */
async function commitBatch(context: ProtocolContext): Promise<readonly CommittedIncoming[]> {
  const { epoch, deferredIds } = context;
  recordSeenIndexes(context);
  const taken = context.deferredAppends.splice(0);
  const items = taken.filter((item) => item.epoch === epoch);
  if (items.length < taken.length) {
    const stale = taken.length - items.length;
    console.warn(`[chat] ${stale} конв. прошлой сессии — без записи и ACK, ждём редоставку`);
  }
  const committed = items.length > 0 ? await writeBatch(context, items) : undefined;
  for (const { envelope } of taken) deferredIds.delete(envelope.id);
  if (!committed || sessionOver(context, epoch, `пачка из ${items.length}`)) return [];
  afterCommit(context, items, committed);
  return committed;
}

/** `committed` are those of the items that were not stored before. */
export function afterCommit(
  context: ProtocolContext,
  items: readonly DeferredAppend[],
  committed: readonly CommittedIncoming[],
): void {
  for (const { envelope } of items) ackCommitted(context, envelope);
  nudgeSenders(context, committed);
  // A message makes its group's row if there is none, even if the user was removed while it was being opened.
  for (const id of new Set(committed.map(({ message }) => message.conversationId))) {
    if (isUnconfirmedGroup(context, context.state.conversation(id))) void refreshGroup(context, id);
  }
}

/** Who has written is online, so this is the moment to ask again for what is missing of theirs. */
function nudgeSenders({ heal }: ProtocolContext, committed: readonly CommittedIncoming[]): void {
  const readable = committed.filter(({ message, own }) => !own && !isUndecryptablePlaceholder(message));
  const bySender = new Map(
    readable.map(({ message }) => [`${message.conversationId}:${message.senderId}`, message]),
  );
  for (const { conversationId, senderId } of bySender.values()) {
    heal
      .nudgeOwner(conversationId, senderId)
      .catch((error) => console.warn("[heal] подтолкнуть запросы не удалось:", error));
  }
}

/** The pending counts travel with the messages, so that the unread badge does not flicker between the two. */
async function writeBatch({ pending, state, writer }: ProtocolContext, items: readonly DeferredAppend[]) {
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
    pending.publishNow();
    return undefined;
  }
}
