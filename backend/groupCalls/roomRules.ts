import type { Backend } from "../backend";
import type { RoomRules } from "../rooms/roomSocket";
import { isModerator } from "./access";
import { endCall, noteAttendance } from "./lifecycle";

export function groupCallRules(backend: Backend, callId: string): RoomRules | undefined {
  const call = backend.state.groupCalls.get(callId);
  if (!call || call.endedAt !== undefined) return undefined;
  return {
    // Somebody who was dropped for silence may come back. A device that was replaced would push its successor out.
    admits: ({ userId, deviceId }) =>
      backend.state.conversations.get(call.conversationId)?.members.has(userId) === true &&
      (call.participants.get(userId)?.deviceId ?? deviceId) === deviceId,
    askToEnd(userId) {
      if (isModerator(backend, call, userId)) endCall(backend, call);
    },
    onAttendance: (device) => noteAttendance(backend, call, device),
  };
}
