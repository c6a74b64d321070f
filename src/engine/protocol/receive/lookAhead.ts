import type { Period } from "../period";
import { isDeduped } from "./acknowledge";
import { INCOMING_BATCH_MAX } from "./batch";
import type { Arrival } from "./inbox";

/**
 * Prepares a backlog a batch at a time: one trip to the disk tells the duplicates and the deleted chats, and one write
 * stores what olm has opened. Singly, these trips are most of what a message costs. Never fails: an envelope that is not
 * prepared does it all itself when its turn comes.
 */
export async function lookAhead(period: Period, current: Arrival): Promise<void> {
  if (period.inbox.upcoming[0] === current) await checkAhead(period);
  if (current.olmAhead) await period.e2ee.decryptAhead(current.olmAhead).catch(warnUnprepared);
}

/**
 * Finds out which of the next unchecked envelopes are new, and leaves their decryption to `lookAhead`. It must
 * be awaited on the chain: an envelope that was handled during the query would still count as new.
 */
export async function checkAhead({ db, inbox }: Period): Promise<void> {
  const arrivals = inbox.upcoming.splice(0, INCOMING_BATCH_MAX);
  const envelopes = arrivals.map(({ envelope }) => envelope).filter(({ id }) => !inbox.batch.ids.has(id));
  const [first] = arrivals;
  if (!first || envelopes.length < 2) return;

  try {
    const [unseenIds, deletions] = await Promise.all([
      db.unseenServerIds(envelopes.map(({ id }) => id)),
      db.deletionsOf(arrivals.map(({ envelope }) => envelope.conversationId)),
    ]);
    for (const arrival of arrivals) {
      const deletion = deletions.find(({ id }) => id === arrival.envelope.conversationId);
      arrival.chatDeletedAt = deletion?.deletedAt ?? 0;
    }
    const unseen = new Set(unseenIds);
    const fresh = envelopes.filter(({ id }) => unseen.has(id));
    for (const { id } of fresh.filter(isDeduped)) inbox.knownNew.add(id);

    // Key traffic too: it shares its sessions with the messages, and olm keeps only a few skipped keys.
    const olm = fresh.filter(({ envelopeKind: kind }) => kind === "olm_message" || kind === "olm_room_key");
    if (olm.length > 0) first.olmAhead = olm;
  } catch (error) {
    warnUnprepared(error);
  }
}

function warnUnprepared(error: unknown): void {
  console.warn("[chat] очередь не подготовлена — конверты пойдут по одному:", error);
}
