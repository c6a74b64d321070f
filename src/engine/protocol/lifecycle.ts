import type { ChatMessage } from "../../chatdata/model/message";
import { quietly } from "../../foundation/async/quietly";
import type { ProtocolChannel } from "./deps";
import { RESEND_WINDOW_MS } from "./heal/healRules";
import { markPlaceholdersUnavailable } from "./heal/placeholders";
import { reparseUnsupported } from "./heal/reparse";
import { memberIdsOf, type Period } from "./period";
import { ANSWER_WAIT_MS } from "./send/sendRows";
import { markStatus } from "./send/status";
import { sendHealRequest } from "./send/toDevice";
import { retrySendMessage } from "./send/unsent";

/** As long as the server keeps an envelope that it could deliver again. */
export const INGESTED_RETENTION_MS = 30 * 24 * 60 * 60 * 1000;

/** Neither connects nor waits for a connection. */
export function start(period: Period, channel: ProtocolChannel): void {
  const { db, heal, state, e2ee } = period;
  period.connectTo(channel);
  void reparseUnsupported(period);
  const outdated = period.now() - INGESTED_RETENTION_MS;
  void quietly(db.pruneIngested(outdated));
  void quietly(db.pruneHeldChanges(outdated));
  void quietly(db.pruneSentCommands(period.now() - RESEND_WINDOW_MS));
  void quietly(db.pruneMegolmIndexes());
  void resumeSending(period);
  heal.configureSelfHeal({
    isConnected: period.isConnected,
    myUserId: () => state.myUserId(),
    myDeviceId: () => state.myDeviceId(),
    devicesOf: (userId, force) => e2ee.devicesOf(userId, { force }),
    participants: (conversationId) => memberIdsOf(period, conversationId),
    sendAddressed: (conversationId, userId, deviceId, plaintext) =>
      sendHealRequest(period, conversationId, { userId, deviceId }, plaintext),
    onGivenUp: (request) => markPlaceholdersUnavailable(period, request),
  });
  void heal.tick("start");
  void heal.logHealSummary();
}

/** The media queue sends such a text once its photo is out. */
async function followsMedia({ db }: Period, { conversationId, senderId, groupId }: ChatMessage) {
  const group = groupId ? await db.getGroupMessages(conversationId, senderId, groupId) : [];
  return group.some(({ kind, status }) => kind === "media" && status === "sending");
}

/**
 * An earlier run has left these "sending", and may have been closed right after Send. Whoever comes back later finds
 * them failed, and decides anew.
 */
async function resumeSending(period: Period): Promise<void> {
  const { db, state, retries, outbox } = period;
  try {
    const left = await db.staleSendingTextMessageIds(state.myUserId());
    if (left.length > 0) await state.ensureHydrated();
    for (const msgId of left) {
      const row = outbox.begun.has(msgId) ? null : await db.getOwnMessageByMsgId(msgId);
      if (!row) continue;
      const isRecent = period.now() - row.sentAt < ANSWER_WAIT_MS;
      if (isRecent && !(await followsMedia(period, row)))
        void quietly(retrySendMessage(period, row.conversationId, msgId));
      else await markStatus(period, msgId, "failed");
    }
  } catch (error) {
    console.warn("[chat] сверка зависших отправок не удалась:", error);
    if (!period.isOver()) retries.later("orphans", () => void resumeSending(period));
  }
}
