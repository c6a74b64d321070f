import type { Arrival, ProtocolContext } from "../context";
import { isDeduped } from "./acknowledge";
import { INCOMING_BATCH_MAX } from "./batch";

/**
 * Prepares a backlog a batch at a time: one query tells the duplicates, and one write stores what olm has
 * opened. Singly, these two trips to the disk are most of what a message costs. Never fails: an envelope that
 * is not prepared does both itself when its turn comes.
 */
export async function lookAhead(context: ProtocolContext, current: Arrival): Promise<void> {
  if (context.upcoming[0] !== current) return;
  const envelopes = context.upcoming
    .splice(0, INCOMING_BATCH_MAX)
    .map(({ envelope }) => envelope)
    .filter(({ id }) => !context.deferredIds.has(id));
  if (envelopes.length < 2) return;

  try {
    const unseen = new Set(await (await context.db()).unseenServerIds(envelopes.map(({ id }) => id)));
    if (current.epoch !== context.epoch) return;
    const fresh = envelopes.filter(({ id }) => unseen.has(id));
    for (const { id } of fresh.filter(isDeduped)) context.knownNew.add(id);

    // Key traffic too: it shares its sessions with the messages, and olm keeps only a few skipped keys.
    const olm = fresh.filter(({ envelopeKind: kind }) => kind === "olm_message" || kind === "olm_room_key");
    if (olm.length > 0) await context.e2ee.decryptAhead(olm);
  } catch (error) {
    console.warn("[chat] очередь не подготовлена — конверты пойдут по одному:", error);
  }
}
