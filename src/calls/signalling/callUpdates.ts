/*
 * Translates the phone call updates of the server into events for the call signalling. It decides
 * nothing about a call's state, only which event an update stands for. A request becomes a ring
 * with the caller's name and, if its date can be read, its end.
 */
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { unknownVariant } from "../../foundation/errors/unknownVariant";
import { appConfig } from "../../session/config/appConfigStore";
import type { PhoneCall, PhoneCallOf } from "../../wire/phone";
import type { IncomingCallRecord } from "../state/callStore";
import { reportCall } from "./runner";

/** What the update log says of calls between two. The pushes of a call may have come before its updates. */
export function applyPhoneCall(call: PhoneCall): void {
  switch (call.type) {
    case "phoneCallRequested":
      reportCall({ type: "rang", call: ringOf(call), by: "update" });
      break;
    case "phoneCallAccepted":
      reportCall({ type: "taken", callId: call.id });
      break;
    case "phoneCallDiscarded":
      reportCall({ type: "ended", callId: call.id, reason: call.reason.type });
      break;
    case "phoneCallWaiting":
    case "phoneCall":
      // Logged and otherwise left alone: neither type reports an event, so the state of a call
      // here stays as it is.
      console.info(`[updates] ${call.type} с другого устройства — игнорирую`);
      break;
    default:
      unknownVariant(call satisfies never, "updates.phoneCall", undefined);
  }
}

/**
 * A caller who is not in the directory gets an empty name, which answerCall replaces with a
 * general one.
 */
function ringOf({ id, adminId, video, date }: PhoneCallOf<"phoneCallRequested">): IncomingCallRecord {
  // Milliseconds, while expiresAt is in seconds. With a timeout of 60, a request at
  // 1,800,000,000,000 expires at 1,800,000,060. An unreadable date gives NaN, and then both fields
  // are left out.
  const requestedAt = Date.parse(date);
  return {
    callId: id,
    callerId: adminId,
    callerName: useUserDirectoryStore.getState().byId[adminId]?.displayName ?? "",
    video,
    ...(Number.isFinite(requestedAt) && {
      requestedAt,
      expiresAt: requestedAt / 1000 + appConfig().callRingTimeoutSec,
    }),
  };
}
