/*
 * Answers who may enter a call's room and what happens there, looking among direct calls first and
 * group calls second. The returned rules keep hold of the call record, so they act on its present
 * state.
 */
import type { Backend } from "../backend";
import { groupCallRules } from "../groupCalls/roomRules";
import type { RoomRules } from "../rooms/roomSocket";
import { hangUp, settle } from "./directCalls";

/** The rules of the room of whichever call runs under this id. */
export function findRoomRules(backend: Backend, roomId: string): RoomRules | undefined {
  return directCallRules(backend, roomId) ?? groupCallRules(backend, roomId);
}

function directCallRules(backend: Backend, callId: string): RoomRules | undefined {
  const call = backend.state.directCalls.get(callId);
  // An ended direct call counts as absent here.
  if (!call || call.endReason) return undefined;
  return {
    // User and device must match as a pair: the callee's second device is not admitted.
    admits: ({ userId, deviceId }) =>
      (userId === call.callerId && deviceId === call.callerDeviceId) ||
      (userId === call.calleeId && deviceId === call.calleeDeviceId),
    askToEnd: (userId) => hangUp(backend, call, userId),
    onAttendance: () => settle(backend, call),
  };
}
