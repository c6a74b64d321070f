import { phoneApi } from "../../calls/api/phoneApi";
import { warnRequestFailed } from "../../calls/api/warnRequestFailed";
import { setCallScreenMode } from "../../calls/oneToOne/callScreenMode";
import { dismissCall, dismissCallNotification, endCallLocally } from "../../calls/oneToOne/endCall";
import { isCallSettled, reviveRingingCall, useCallHistoryStore } from "../../calls/state/callHistoryStore";
import { type IncomingCallRecord, useCallStore } from "../../calls/state/callStore";
import { isStillRinging } from "../../calls/state/ringTime";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { withDeadline } from "../../foundation/async/withDeadline";
import { unknownVariant } from "../../foundation/errors/unknownVariant";
import { now as currentTime } from "../../platform/clock";
import type { PhoneCall } from "../../wire/phone";
import { displayIncomingCallNotification } from "../incomingCallNotification";
import { type PushPayload, positiveNumber } from "./payload";

/** A call that the server has closed should not ring, but a slow server must not hold back the ring for long. */
export const INCOMING_ACK_WAIT_MS = 2000;

/** Reads a push or the data of its notification, and tells the directory the caller's avatar. */
export function parseIncomingCall(data: PushPayload | undefined): IncomingCallRecord | null {
  if (data?.type !== "incoming_call" || !data.callId) return null;
  const { callId, callerName = "", callerId = "" } = data;
  const callerAvatarId = data.callerAvatarId || undefined;
  if (callerId) useUserDirectoryStore.getState().remember(callerId, callerAvatarId);
  const expiresAt = positiveNumber(data.expiresAt);
  return { callId, callerName, callerId, expiresAt, callerAvatarId, video: data.video === "1" };
}

export function isCallStillRinging({ expiresAt }: IncomingCallRecord, now = currentTime()): boolean {
  return isStillRinging(expiresAt, now);
}

export async function handleIncomingCallPush(push: PushPayload, background: boolean): Promise<void> {
  const record = parseIncomingCall(push);
  if (!record) return console.warn("[call] пуш incoming_call без callId — игнорирую");
  const displaced = useCallStore.getState().incomingCall;
  useCallStore.getState().setIncomingCall(record);
  void setCallScreenMode(true);

  await recordRinging(record);
  if (isCallSettled(record.callId)) return dropLateCall(record.callId, displaced);

  const acknowledgement = acknowledgeIncomingCall(record);
  const isOpen = await withDeadline(acknowledgement, INCOMING_ACK_WAIT_MS, true);
  try {
    if (isOpen && background) await presentIncomingCall(record);
  } finally {
    // A late answer may still have to stop the ring, so a background run must last until it comes.
    await acknowledgement;
  }
}

async function recordRinging(record: IncomingCallRecord): Promise<void> {
  const { callId, callerId, callerName, callerAvatarId, video } = record;
  const history = useCallHistoryStore.getState();
  await (isCallStillRinging(record) ? reviveRingingCall(callId) : history.hydrate());
  history.upsertRinging({
    callId,
    peerUserId: callerId,
    peerDisplayName: callerName,
    peerAvatarId: callerAvatarId,
    direction: "incoming",
    video,
  });
}

/** The push has come after its call was taken or ended. Another call that it has displaced rings on. */
function dropLateCall(callId: string, displaced: IncomingCallRecord | null): void {
  const { incomingCall, incomingGroupCall, activeCall, setIncomingCall } = useCallStore.getState();
  if (incomingCall?.callId !== callId) return;
  const ringsOn = displaced && !isCallSettled(displaced.callId) ? displaced : null;
  setIncomingCall(ringsOn);
  if (!ringsOn && !activeCall && !incomingGroupCall) void setCallScreenMode(false);
}

/** Tells the server that the call has arrived. False only when the server has closed it already. */
export async function acknowledgeIncomingCall({ callId }: IncomingCallRecord): Promise<boolean> {
  let call: PhoneCall;
  try {
    call = await phoneApi.receivedCall(callId);
  } catch (error) {
    warnRequestFailed(`[call] receivedCall для ${callId} не прошёл (уведомление всё равно покажу):`, error);
    return true;
  }

  switch (call.type) {
    case "phoneCallRequested":
    case "phoneCallWaiting":
    case "phoneCallAccepted":
    case "phoneCall":
      return true;
    case "phoneCallDiscarded": {
      const reason = call.reason.type;
      console.log(`[call] входящий ${callId} закрыт сервером на ack: ${reason}`);
      // The news of the end may have overtaken this answer, and it knows better how the call ended.
      if (!isCallSettled(callId)) {
        useCallHistoryStore.getState().markFinal(callId, reason === "missed" ? "missed" : "rejected");
      }
      dismissCall(callId, `receivedCall → ${reason}`);
      return false;
    }
    default:
      return unknownVariant(call, "phone.receivedCall", true);
  }
}

export async function presentIncomingCall(record: IncomingCallRecord): Promise<void> {
  const { callId } = record;
  if (isCallSettled(callId)) return console.log(`[call] входящий ${callId} завершился до показа — не звоню`);
  await displayIncomingCallNotification(record);
  if (isCallSettled(callId))
    await dismissCallNotification(callId, "звонок завершился, пока показывалось уведомление");
}

/** A closing push follows at once on a device that did not take the call, so nothing may wait between the two changes. */
export async function handleCallAccepted(callId: string): Promise<void> {
  const history = useCallHistoryStore.getState();
  await history.hydrate();
  history.restoreRinging(callId);
  history.markAnswered(callId);
}

export async function handleCallClosed(
  callId: string,
  pushType: "call_cancelled" | "call_ended" | "call_rejected",
  reason: string | undefined,
): Promise<void> {
  await useCallHistoryStore.getState().hydrate();
  endCallLocally(callId, { reason, pushType, source: `пуш ${pushType}` });
}
