import type { PendingCounts } from "../../../chatdata/writer/sink";
import { setTimer } from "../../../platform/clock";
import type { TransportEnvelope } from "../../../wire/hub";

/** While a backlog streams in, the chat list is redrawn no more often than this. */
export const PENDING_PUBLISH_DELAY_MS = 100;

export type PendingIncoming = ReturnType<typeof createPendingIncoming>;

/** Whether the envelope is going to be an unread message. */
export function countsAsIncoming(envelope: TransportEnvelope, myUserId: string): boolean {
  return envelope.envelopeKind !== "olm_room_key" && !envelope.service && envelope.senderId !== myUserId;
}

/** Counts, by conversation, the envelopes that have arrived and are not written yet. */
export function createPendingIncoming(publish: (counts: PendingCounts) => void) {
  const counts = new Map<string, number>();
  let cancelTimer: (() => void) | undefined;

  const byConversation = (): PendingCounts => Object.fromEntries(counts);

  function cancelPublish() {
    cancelTimer?.();
    cancelTimer = undefined;
  }

  function publishNow() {
    cancelPublish();
    publish(byConversation());
  }

  return {
    byConversation,
    cancelPublish,
    publishNow,

    publishSoon() {
      cancelTimer ??= setTimer(publishNow, PENDING_PUBLISH_DELAY_MS);
    },

    noteArrived(conversationId: string) {
      counts.set(conversationId, (counts.get(conversationId) ?? 0) + 1);
    },

    noteDone(conversationId: string, n = 1) {
      const left = (counts.get(conversationId) ?? 0) - n;
      if (left > 0) counts.set(conversationId, left);
      else counts.delete(conversationId);
    },

    reset: () => counts.clear(),
  };
}
