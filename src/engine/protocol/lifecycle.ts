/*
 * Sets a period running on a channel: old bookkeeping is pruned, sends left over from an earlier
 * run are marked failed, and self-heal is wired to the period. The database work is started
 * without being awaited, so `start` returns at once and the jobs may overlap. Only the order of
 * the synchronous steps counts: the channel comes first, and self-heal is configured before its
 * first tick.
 */
import { quietly } from "../../foundation/async/quietly";
import { SIGN_IN_LIFE_MS } from "../../wire/constants";
import type { ProtocolChannel } from "./deps";
import { RESEND_WINDOW_MS } from "./heal/healRules";
import { markPlaceholdersUnavailable } from "./heal/placeholders";
import { reparseUnsupported } from "./heal/reparse";
import { memberIdsOf, type Period } from "./period";
import { markStatus } from "./send/status";
import { sendHealRequest } from "./send/toDevice";

/** As long as the server keeps an envelope that it could deliver again. */
export const INGESTED_RETENTION_MS = SIGN_IN_LIFE_MS;

/** Neither connects nor waits for a connection. */
export function start(period: Period, channel: ProtocolChannel): void {
  const { db, heal, state, e2ee } = period;
  // Until this call the period's hub methods throw and `isConnected` is false.
  period.connectTo(channel);
  void reparseUnsupported(period);
  const outdated = period.now() - INGESTED_RETENTION_MS;
  void quietly(db.pruneIngested(outdated));
  void quietly(db.pruneHeldChanges(outdated));
  void quietly(db.pruneHealRequests(outdated));
  // Sent commands have a cut-off of their own, the resend window.
  void quietly(db.pruneSentCommands(period.now() - RESEND_WINDOW_MS));
  void quietly(db.pruneMegolmIndexes());
  void failOrphanedSending(period);
  heal.configureSelfHeal({
    isConnected: period.isConnected,
    myUserId: () => state.myUserId(),
    myDeviceId: () => state.myDeviceId(),
    devicesOf: (userId, force) => e2ee.devicesOf(userId, { force }),
    // An unknown conversation gives an empty list, not an error.
    participants: (conversationId) => memberIdsOf(period, conversationId),
    sendAddressed: (conversationId, userId, deviceId, plaintext) =>
      sendHealRequest(period, conversationId, { userId, deviceId }, plaintext),
    onGivenUp: (request) => markPlaceholdersUnavailable(period, request),
  });
  void heal.tick("start");
  void heal.logHealSummary();
}

/** Rows that an earlier run left "sending" are marked failed, since nobody waits for their answer any more. */
async function failOrphanedSending(period: Period): Promise<void> {
  const { db, state, retries, outbox } = period;
  try {
    for (const msgId of await db.staleSendingTextMessageIds(state.myUserId())) {
      // A message whose sending has begun in this period can be "sending" too, and must not be
      // failed here.
      if (!outbox.begun.has(msgId)) await markStatus(period, msgId, "failed");
    }
  } catch (error) {
    console.warn("[chat] сверка зависших отправок не удалась:", error);
    // Once the period is over, `later` would throw, and nobody would catch that.
    if (!period.isOver()) retries.later("orphans", () => void failOrphanedSending(period));
  }
}
