import { t } from "../../foundation/i18n/translate";
import { generalNotification } from "../../notifications/notification";
import { notificationAvatarUrl } from "../../notifications/notificationAvatar";
import { Notifications } from "../../platform/notifications";
import { historyEntryOf, useCallHistoryStore } from "../state/callHistoryStore";
import { useCallStore } from "../state/callStore";
import { startCallWork } from "../state/callWork";
import type { CallHistoryEntry, FinalCallStatus } from "../state/historyEntries";
import { missedCallNotificationId } from "../state/missedCallNotifications";
import { setCallScreenMode } from "./callScreenMode";
import { noteCallEnded } from "./lateCalls";

export type CallEndPush = "call_cancelled" | "call_ended" | "call_rejected";

export interface CallEnding {
  /** The server's: "missed", "busy", "hangup". */
  reason?: string;
  pushType?: CallEndPush;
  /** Tells the log where the news came from. */
  source: string;
}

/**
 * Ends every trace of a call that the server has ended. The news comes twice, as an update and as a push,
 * and the second changes nothing. `whenCallWorkDone` waits for what this sets off.
 */
export function endCallLocally(callId: string, { reason, pushType, source }: CallEnding): void {
  const history = useCallHistoryStore.getState();
  finalizeCallHistory(callId, reason, pushType);
  history.confirmEnded(callId);
  dismissCall(callId, reason ? `${source} (${reason})` : source);
  for (const missedId of history.takeBecameMissed()) {
    startCallWork(
      showMissedCallNotification(missedId),
      `[call] не удалось показать уведомление о пропущенном ${missedId}:`,
    );
  }
  startCallWork(noteCallEnded(callId, reason));
}

export function finalizeCallHistory(callId: string, reason?: string, pushType?: CallEndPush): void {
  const history = useCallHistoryStore.getState();
  const entry = historyEntryOf(callId);
  if (entry?.status === "answered") history.finalizeAnswered(callId);
  if (entry?.status === "ringing") history.markFinal(callId, unansweredStatus(entry, reason, pushType));
}

/** The first rule that fits decides. */
function unansweredStatus(entry: CallHistoryEntry, reason?: string, pushType?: CallEndPush): FinalCallStatus {
  if (reason === "missed") return "missed";
  if (reason === "busy" || pushType === "call_rejected") return "rejected";
  return pushType === "call_cancelled" || entry.direction === "incoming" ? "missed" : "cancelled";
}

/** A running call with another id is left alone. */
export function dismissCall(callId: string, logReason: string): void {
  startCallWork(dismissCallNotification(callId, logReason));
  startCallWork(setCallScreenMode(false));
  const calls = useCallStore.getState();
  if (calls.activeCall?.id === callId) calls.requestEndActiveCall();
  else if (calls.incomingCall?.callId === callId) calls.setIncomingCall(null);
}

/** Stops the ring. Never rejects. */
export async function dismissCallNotification(callId: string, logReason: string): Promise<void> {
  console.info(`[call] снимаю уведомление ${callId} — ${logReason}`);
  try {
    await Notifications.cancel(callId);
  } catch (error) {
    console.warn("cancelNotification failed:", error);
  }
}

async function showMissedCallNotification(callId: string): Promise<void> {
  const entry = historyEntryOf(callId);
  const name = entry?.peerDisplayName.trim();
  await Notifications.display(
    generalNotification({
      id: missedCallNotificationId(callId),
      title: t("notif.missedCallTitle"),
      body: name ? t("notif.missedCallBody", { name }) : t("notif.missedCallBodyNoName"),
      data: { type: "missed_call", callId },
      avatar: await notificationAvatarUrl(entry?.peerUserId, entry?.peerAvatarId),
    }),
  );
}
