import { quietly } from "../../foundation/async/quietly";
import { alertError } from "../../foundation/errors/alertFailure";
import { getErrorCode } from "../../foundation/errors/apiError";
import { t } from "../../foundation/i18n/translate";
import { toast } from "../../uikit/modals/toast";
import { phoneApi } from "../api/phoneApi";
import { warnRequestFailed } from "../api/warnRequestFailed";
import { useCallHistoryStore } from "../state/callHistoryStore";
import { type IncomingCallRecord, useCallStore } from "../state/callStore";
import { startCallWork } from "../state/callWork";
import { ensureCallPermissions } from "./callPermissions";
import { dismissCallNotification } from "./endCall";
import { beginOngoingCall, releaseOngoingCallIfIdle } from "./ongoingCall";

/** The news that a call was accepted may overtake the answer to this device's own request. */
const accepting = new Set<string>();

export const isBeingAccepted = (callId: string) => accepting.has(callId);

const isRinging = (callId: string) => useCallStore.getState().incomingCall?.callId === callId;
const stopRing = (callId: string, logReason: string) =>
  startCallWork(dismissCallNotification(callId, logReason));

/** False when a permission was refused: the call then goes on ringing. Never rejects. */
export async function acceptIncomingCall({
  callId,
  callerName,
  video,
}: IncomingCallRecord): Promise<boolean> {
  try {
    if (!(await ensureCallPermissions(video))) return false;
    const peerName = callerName || t("call.noName");
    beginOngoingCall(peerName, video);
    accepting.add(callId);
    await enter(callId, peerName);
  } catch (error) {
    warnRequestFailed(`[call] не удалось принять звонок ${callId}:`, error);
    stopRing(callId, "accept не удался");
    if (isRinging(callId)) giveUpAccepting(error);
  } finally {
    accepting.delete(callId);
    releaseOngoingCallIfIdle();
  }
  return true;
}

async function enter(callId: string, peerName: string): Promise<void> {
  const call = await phoneApi.acceptCall(callId);
  if (call.type !== "phoneCall") throw new Error(`acceptCall вернул ${call.type} вместо phoneCall`);
  if (!isRinging(callId)) {
    console.info(`[call] звонок ${callId} завершился, пока принимали, — в комнату не вхожу`);
    void quietly(phoneApi.discardCall(callId));
    return;
  }
  stopRing(callId, "приняли с экрана звонка");
  useCallStore.getState().setActiveCall({ ...call, peerName, peerUserId: call.adminId });
  useCallHistoryStore.getState().markAnswered(callId);
}

function giveUpAccepting(error: unknown): void {
  const code = getErrorCode(error);
  if (code === "CALL_ALREADY_DISCARDED" || code === "CALL_ALREADY_ACCEPTED")
    toast(t("call.endedBeforeAccept"));
  else alertError(t("call.acceptFailed"));
  useCallStore.getState().setIncomingCall(null);
}

export function declineIncomingCall(callId: string): void {
  endRinging(callId, "rejected", "отклонили с экрана звонка");
  phoneApi
    .discardCall(callId)
    .catch((error) => warnRequestFailed(`[call] не удалось отклонить звонок ${callId}:`, error));
}

/** The server has a timer of its own, so it is not told. */
export function missIncomingCall(callId: string): void {
  endRinging(callId, "missed", "дозвенел (таймаут входящего)");
}

/** The screen may linger under a call that has begun since, and must not end that one. */
function endRinging(callId: string, status: "rejected" | "missed", logReason: string): void {
  stopRing(callId, logReason);
  if (isRinging(callId)) useCallStore.getState().setIncomingCall(null);
  useCallHistoryStore.getState().markFinal(callId, status);
}
