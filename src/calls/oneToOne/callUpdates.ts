import type { UpdatesPorts } from "../../engine/updates/ports";
import { isCallSettled, useCallHistoryStore } from "../state/callHistoryStore";
import { useCallStore } from "../state/callStore";
import { isBeingAccepted } from "./answerCall";
import { dismissCall, endCallLocally } from "./endCall";
import { noteRequestedViaUpdate } from "./lateCalls";

const history = () => useCallHistoryStore.getState();

/** What the update log does to calls between two. The pushes of a call may have come before its updates. */
export const callUpdates: UpdatesPorts["calls"] = {
  isBusy() {
    const { activeCall, incomingCall } = useCallStore.getState();
    return activeCall !== null || incomingCall !== null;
  },
  noteRequestedViaUpdate,
  setIncomingCall(call) {
    history().restoreRinging(call.callId);
    if (!isCallSettled(call.callId)) useCallStore.getState().setIncomingCall(call);
  },
  upsertRinging: (entry) => history().upsertRinging(entry),
  markAnswered(callId) {
    history().restoreRinging(callId);
    history().markAnswered(callId);
    const ringsHere = useCallStore.getState().incomingCall?.callId === callId;
    if (ringsHere && !isBeingAccepted(callId)) dismissCall(callId, "приняли на другом устройстве");
  },
  endCallLocally,
};
