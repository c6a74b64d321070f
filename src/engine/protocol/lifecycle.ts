import { quietly } from "../../foundation/async/quietly";
import { memberIdsOf, type ProtocolContext } from "./context";
import type { ProtocolChannel } from "./deps";
import { markPlaceholdersUnavailable } from "./heal/placeholders";
import { reparseUnsupported } from "./heal/reparse";
import { dropReactionDrafts } from "./send/reactions";
import { sendHealRequest } from "./send/toDevice";

/** As long as the server keeps an envelope that it could deliver again. */
export const INGESTED_RETENTION_MS = 30 * 24 * 60 * 60 * 1000;

/** Neither connects nor waits for a connection. */
export function start(context: ProtocolContext, channel: ProtocolChannel): void {
  const { heal, state, e2ee, epoch } = context;
  context.channel = channel;
  void reparseUnsupported(context);
  const outdated = context.now() - INGESTED_RETENTION_MS;
  void quietly(context.db().then((db) => db.pruneIngested(outdated)));
  void quietly(context.db().then((db) => db.pruneHeldChanges(outdated)));
  void quietly(context.db().then((db) => db.pruneMegolmIndexes()));
  void failOrphanedSending(context);
  heal.configureSelfHeal({
    myUserId: () => state.myUserId(),
    myDeviceId: () => state.myDeviceId(),
    devicesOf: (userId, force) => e2ee.devicesOf(userId, { force }),
    participants: (conversationId) => memberIdsOf(context, conversationId),
    sendAddressed: (conversationId, userId, deviceId, plaintext) =>
      sendHealRequest(context, { conversationId, epoch }, { userId, deviceId }, plaintext),
    onGivenUp: (request) => markPlaceholdersUnavailable(context, request, epoch),
  });
  void heal.tick("start");
  void heal.logHealSummary();
}

/** Waits for nothing. Envelopes that were not written yet stay unacknowledged, and so come again. */
export function stop(context: ProtocolContext): void {
  context.epoch += 1;
  context.skipNextMerge = false;
  // The flush runs after this function has returned, when the channel is gone: it goes by REST.
  void context.acks.flushAcks();
  context.channel = undefined;
  context.heal.stopSelfHeal();
  context.lastResendAnswerAt.clear();
  context.sink.placeholder({ op: "clear" });
  context.foreignConversations.clear();
  context.upcoming = [];
  context.knownNew.clear();
  context.seenIndexes = [];
  context.deferredAppends = [];
  context.deferredIds.clear();
  // A batch that is being written gets no ACK now. The next epoch waits for it, to know its envelopes as duplicates.
  void context.incomingChain(() => context.backgroundCommit);
  context.heldBack.clear();
  context.retries.forgetAll();
  context.latestSends.clear();
  dropReactionDrafts(context);
  context.pending.reset();
  context.pending.publishNow();
}

/** Rows that an earlier run left "sending" are marked failed, since nobody waits for their answer any more. */
async function failOrphanedSending(context: ProtocolContext): Promise<void> {
  const { epoch, state, writer } = context;
  try {
    for (const msgId of await (await context.db()).staleSendingTextMessageIds(state.myUserId())) {
      if (epoch !== context.epoch) return;
      await writer.setStatus({ msgId, status: "failed" });
    }
  } catch (error) {
    console.warn("[chat] сверка зависших отправок не удалась:", error);
  }
}
