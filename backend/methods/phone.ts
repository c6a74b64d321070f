/*
 * Carries a direct call through its stages: requested, received, accepted, discarded. Each method
 * finds the call, lets the call helpers change it, and wraps a description of it together with
 * withPts. Both sides get their room through roomFor with the same call id, the caller when the
 * call is placed and the callee on accepting.
 */
import { randomUUID } from "node:crypto";
import type { PhoneCall, PhoneCallMethods } from "../../src/wire/phone";
import type { Caller } from "../backend";
import {
  acceptCall,
  callToMe,
  describeCall,
  discarded,
  hangUp,
  ownCall,
  placeCall,
} from "../calls/directCalls";
import { flag, id, inputUser, integer, nullable, object, oneOf } from "../core/checks";
import { refuse } from "../core/refusal";
import { roomFor } from "../rooms/roomToken";
import { withPts } from "../updates/log";
import type { Service } from "./method";

const answer = (caller: Caller, phoneCall: PhoneCall) => ({ phoneCall, ...withPts(caller) });

export const phoneMethods: Service<keyof PhoneCallMethods> = {
  "phone.requestCall": {
    verb: "POST",
    input: object({ userId: inputUser, randomId: id, video: flag }),
    run(caller, { userId: peer, ...request }) {
      // This is false for another type of peer and undefined when the lookup finds nobody; both
      // end in the refusal on the next line.
      const callee = peer.type === "inputUser" && caller.backend.state.accounts.get(peer.userId);
      const call = placeCall(caller, callee || refuse("CALL_PEER_INVALID"), request);
      // A string in place of a call means that none was placed. The client then gets an ordinary
      // answer with a discarded call under a fresh id, not an error.
      if (typeof call === "string") return answer(caller, discarded(randomUUID(), call));
      const { calleeId: participantId, video } = call;
      return answer(caller, {
        type: "phoneCallWaiting",
        id: call.id,
        participantId,
        video,
        ...roomFor(caller, call.id),
      });
    },
  },
  "phone.receivedCall": {
    verb: "POST",
    input: object({ callId: id }),
    run: (caller, { callId }) => answer(caller, describeCall(callToMe(caller, callId))),
  },
  "phone.acceptCall": {
    verb: "POST",
    input: object({ callId: id }),
    run(caller, { callId }) {
      const call = callToMe(caller, callId);
      // Accepting comes before roomFor, so if it throws the device gets no room.
      acceptCall(caller, call);
      const { callerId: adminId, video } = call;
      return answer(caller, { type: "phoneCall", id: callId, adminId, video, ...roomFor(caller, callId) });
    },
  },
  "phone.discardCall": {
    verb: "POST",
    input: object({
      callId: id,
      reason: object({ type: oneOf("hangup", "missed", "busy") }),
      duration: nullable(integer),
    }),
    // The reason that both histories get follows from who hangs up and when.
    run(caller, { callId }) {
      const { backend, account, device } = caller;
      const call = ownCall(caller, callId);
      // A tablet that declines a moment too late must not end the talk on the phone.
      const isTakenElsewhere =
        account.id === call.calleeId && (call.calleeDeviceId ?? device.id) !== device.id;
      // If the callee's phone took the call, their tablet leaves it running. While no device has
      // taken it, calleeDeviceId falls back to the asking device, so any device of the callee can
      // decline. For the caller the condition always holds.
      if (!isTakenElsewhere) hangUp(backend, call, account.id, device.id);
      return answer(caller, describeCall(call));
    },
  },
};
