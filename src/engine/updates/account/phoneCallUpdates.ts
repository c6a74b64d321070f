/*
 * Passes updates about phone calls to the calls port. A request rings unless the user is busy, an
 * accepted or discarded call is reported by its id, and the two remaining states are logged and
 * ignored.
 */
import { useUserDirectoryStore } from "../../../chatdata/directory/userDirectoryStore";
import { unknownVariant } from "../../../foundation/errors/unknownVariant";
import type { PhoneCall } from "../../../wire/phone";
import { type RequestedCall, updatesPorts } from "../ports";

export function applyPhoneCall(call: PhoneCall): void {
  const { calls } = updatesPorts;
  switch (call.type) {
    case "phoneCallRequested":
      if (!calls.isBusy()) ring(call);
      break;
    case "phoneCallAccepted":
      calls.markAnswered(call.id);
      break;
    case "phoneCallDiscarded":
      calls.endCallLocally(call.id, { reason: call.reason.type, source: "апдейт phoneCallDiscarded" });
      break;
    case "phoneCallWaiting":
    case "phoneCall":
      console.info(`[updates] ${call.type} с другого устройства — игнорирую`);
      break;
    default:
      unknownVariant(call satisfies never, "updates.phoneCall", undefined);
  }
}

function ring(call: RequestedCall): void {
  const { calls } = updatesPorts;
  const { id: callId, adminId: callerId, video } = call;
  // A caller missing from the directory gets an empty name.
  const callerName = useUserDirectoryStore.getState().byId[callerId]?.displayName ?? "";
  // A request that comes too late sets no incoming call, yet the ringing entry below is written
  // either way.
  const isTooLate = calls.noteRequestedViaUpdate(call);
  if (!isTooLate) calls.setIncomingCall({ callId, callerId, callerName, video });
  calls.upsertRinging({
    callId,
    peerUserId: callerId,
    peerDisplayName: callerName,
    direction: "incoming",
    video,
  });
}
