import type { Backend, Caller } from "../backend";
import { refuse } from "../core/refusal";
import type { Conversation } from "../state/conversation";
import type { GroupCall, Participant } from "../state/groupCall";

interface CallInGroup {
  call: GroupCall;
  group: Conversation;
}

/** A call, running or ended, of a group that the caller is a member of. */
export function callInGroup({ backend: { state }, account }: Caller, callId: string): CallInGroup {
  const call = state.groupCalls.get(callId) ?? refuse("GROUP_CALL_NOT_FOUND", {}, 404);
  const group = state.conversations.get(call.conversationId);
  return group?.members.has(account.id) ? { call, group } : refuse("CHAT_NOT_PARTICIPANT");
}

export function runningCall(caller: Caller, callId: string): CallInGroup {
  const found = callInGroup(caller, callId);
  return found.call.endedAt === undefined ? found : refuse("GROUP_CALL_ENDED");
}

/** The caller takes part, and on this very device. */
export function ownSeat({ account, device }: Caller, call: GroupCall): Participant {
  const seat = call.participants.get(account.id) ?? refuse("GROUP_CALL_NOT_JOINED");
  return seat.deviceId === device.id ? seat : refuse("GROUP_CALL_DEVICE_REPLACED");
}

/** Whoever started the call moderates it, and so do the group's admins. */
export function isModerator({ state }: Backend, call: GroupCall, userId: string): boolean {
  const member = state.conversations.get(call.conversationId)?.members.get(userId);
  return member !== undefined && (userId === call.creatorId || member.role === "admin");
}

export function requireModerator({ backend, account }: Caller, call: GroupCall): void {
  if (!isModerator(backend, call, account.id)) refuse("GROUP_CALL_NOT_MODERATOR");
}
