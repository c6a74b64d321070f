import { alertError, alertFailure } from "../../foundation/errors/alertFailure";
import { updateRequired } from "../../foundation/errors/unknownVariant";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import type { PhoneCall, PhoneCallOf } from "../../wire/phone";
import { phoneApi } from "../api/phoneApi";
import { warnRequestFailed } from "../api/warnRequestFailed";
import { useCallHistoryStore } from "../state/callHistoryStore";
import { useCallStore } from "../state/callStore";
import { ensureCallPermissions } from "./callPermissions";
import { beginOngoingCall, releaseOngoingCallIfIdle } from "./ongoingCall";

/** A second press would find the callee busy with the first, and say so over the call that is ringing. */
let isStarting = false;

/** Resolves when the call is active, or when an alert has told the user why it is not. */
export async function startOutgoingCall(userId: string, displayName: string, video: boolean): Promise<void> {
  if (isStarting) return;
  isStarting = true;
  try {
    if (!(await ensureCallPermissions(video))) return;
    const name = displayName || t("call.noName");
    beginOngoingCall(name, video);
    await actOn(await phoneApi.requestCall(userId, video), userId, name);
  } catch (error) {
    alertFailure(error, t("call.startFailed"));
  } finally {
    isStarting = false;
    releaseOngoingCallIfIdle();
  }
}

async function actOn(call: PhoneCall, userId: string, peerName: string): Promise<void> {
  switch (call.type) {
    case "phoneCallWaiting":
      return enter(call, peerName);
    case "phoneCallDiscarded":
      // The two have called each other at once, and the ring says better than an alert that the other is there.
      if (useCallStore.getState().incomingCall?.callerId === userId) return;
      return Alert.alert(t("call.notHappenedTitle"), t("call.peerUnavailable"));
    case "phoneCallRequested":
    case "phoneCallAccepted":
    case "phoneCall":
      return abandon(call, t("call.startFailed"));
    default:
      return abandon(call, updateRequired(call satisfies never, "phone.requestCall").message);
  }
}

function enter(call: PhoneCallOf<"phoneCallWaiting">, peerName: string): void {
  const { id: callId, participantId: peerUserId, video } = call;
  useCallHistoryStore
    .getState()
    .upsertRinging({ callId, peerUserId, peerDisplayName: peerName, direction: "outgoing", video });
  useCallStore.getState().setActiveCall({ ...call, peerName, peerUserId });
}

/** The callee's phone must not ring for a call that this one cannot show. */
async function abandon({ id }: { id?: unknown }, message: string): Promise<void> {
  try {
    if (id && typeof id === "string") await phoneApi.discardCall(id);
  } catch (error) {
    warnRequestFailed("[call] не удалось отбить звонок, который эта сборка не умеет показать:", error);
  }
  alertError(message);
}
