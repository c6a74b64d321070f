/*
 * Ends whichever call the store holds as active. A call between two is only reported to the runner
 * as hung up, while a group call is left on the server and cleared from the store here.
 */
import { groupCallApi } from "../api/groupCallApi";
import { warnRequestFailed } from "../api/warnRequestFailed";
import { hideOngoingCall } from "../oneToOne/ongoingCall";
import { reportCall } from "../signalling/runner";
import { useCallStore } from "./callStore";

/** Ends the active call without its screen, for when that screen cannot be loaded. */
export function abandonCall(): void {
  const { activeCall, leaveGroupCall } = useCallStore.getState();
  if (!activeCall) return;
  const { id: callId, type } = activeCall;
  hideOngoingCall();
  if (type !== "groupCall") {
    reportCall({ type: "hungUp", callId });
    return;
  }
  groupCallApi
    .leave(callId)
    .catch((error) => warnRequestFailed(`[call] не удалось завершить звонок ${callId} на сервере:`, error));
  // Not chained to the request, so a slow or failed leave still frees this device at once.
  leaveGroupCall(callId);
}
