// This folder runs the calls of groups: who is in one, who is being rung, and when it is over.
// The sound itself never comes here; the members meet in the call's room.

import { randomUUID } from "node:crypto";
import type { DeviceAddress } from "../../src/wire/records";
import { limitsOf } from "../accounts/configuration";
import type { Backend, Caller } from "../backend";
import { memberAccounts, tellMembers } from "../chats/conversations";
import { connectionsOf } from "../contacts/presence";
import { SECOND_MS } from "../core/time";
import { pushToDevice } from "../push/pushes";
import { closeRoom, isInRoom, occupantsOf, putOut } from "../rooms/rooms";
import { findDevice, isAdmitted } from "../sessions/devices";
import type { Conversation } from "../state/conversation";
import type { GroupCall } from "../state/groupCall";
import { stopRinging } from "./invites";
import { participantsOf } from "./views";

/** A participant pings once a minute, so this is two missed pings and some slack. */
const SILENCE_LIMIT_MS = 150 * SECOND_MS;
/** A closed page and a lost network send no goodbye. An app that is only reconnecting is back well before this. */
const ABSENCE_LIMIT_MS = 15 * SECOND_MS;

function tellWatchers(backend: Backend, call: GroupCall): void {
  const { conversationId, id: callId } = call;
  const group = backend.state.conversations.get(conversationId);
  const ended = call.endedAt === undefined ? undefined : true;
  const connections = group
    ? memberAccounts(backend, group).flatMap((member) => connectionsOf(backend, member))
    : [];
  const participants = participantsOf(call);
  for (const connection of connections) {
    if (connection.watchedConversationId !== conversationId) continue;
    connection.emit("realtimeEvent", {
      type: "groupCallParticipants",
      conversationId,
      callId,
      participants,
      ended,
    });
  }
}

/** A draft is not stored until `beginCall`, so a refusal in between leaves nothing behind. */
export function draftCall(
  { backend, account, device }: Caller,
  group: Conversation,
  randomId: string,
): GroupCall {
  return {
    id: randomUUID(),
    conversationId: group.id,
    creatorId: account.id,
    randomId,
    startedAt: backend.now(),
    participants: new Map([[account.id, { deviceId: device.id, seenAt: backend.now() }]]),
    everJoined: new Set([account.id]),
    invites: new Map(),
    ringUsed: 0,
    ringMax: limitsOf(account).groupCallRingMax,
  };
}

export function beginCall(backend: Backend, call: GroupCall, group: Conversation): void {
  backend.state.groupCalls.set(call.id, call);
  backend.state.runningGroupCalls.set(group.id, call);
  tellMembers(backend, group, { type: "updateGroupCall", conversationId: group.id });
  tellWatchers(backend, call);
}

/** This device takes the place of any other of the user's. */
export function joinCall(backend: Backend, call: GroupCall, { userId, deviceId }: DeviceAddress): void {
  call.participants.set(userId, { deviceId, seenAt: backend.now() });
  call.everJoined.add(userId);
  stopRinging(backend, call, userId, "declined");
  call.invites.delete(userId);
  tellWatchers(backend, call);
}

/** The device has entered the call's room or left it. Who was given up and is back takes part again. */
export function noteAttendance(backend: Backend, call: GroupCall, device: DeviceAddress): void {
  const isThere = isInRoom(backend, call.id, device.userId);
  const participant = call.participants.get(device.userId);
  if (participant)
    Object.assign(participant, { seenAt: backend.now(), leftRoomAt: isThere ? undefined : backend.now() });
  else if (isThere) joinCall(backend, call, device);
}

/** A restart has emptied every room, and everybody gets the time to come back. */
export function awaitParticipants({ state, now }: Backend): void {
  for (const { participants } of state.runningGroupCalls.values()) {
    for (const participant of participants.values()) participant.leftRoomAt = now();
  }
}

/** The last one out ends the call. */
export function dropParticipant(backend: Backend, call: GroupCall, userId: string, at = backend.now()): void {
  if (!call.participants.delete(userId)) return;
  if (call.participants.size === 0) endCall(backend, call, at);
  else tellWatchers(backend, call);
}

export function endCall(backend: Backend, call: GroupCall, at = backend.now()): void {
  if (call.endedAt !== undefined) return;
  const { conversationId } = call;
  call.endedAt = at;
  backend.state.runningGroupCalls.delete(conversationId);

  const group = backend.state.conversations.get(conversationId);
  if (group) tellMembers(backend, group, { type: "updateGroupCall", conversationId });
  for (const userId of call.invites.keys()) stopRinging(backend, call, userId, "missed");
  for (const [userId, { deviceId }] of call.participants) {
    const device = findDevice(backend, { userId, deviceId });
    if (device) pushToDevice(backend, device, { type: "group_call_ended", callId: call.id });
  }
  call.participants.clear();
  call.invites.clear();
  tellWatchers(backend, call);
  closeRoom(backend, call.id);
}

/** Lets the rings of a group's call run out, and drops who has fallen silent, left the group or lost their session. */
export function settleGroupCall(backend: Backend, groupId: string): void {
  const call = backend.state.runningGroupCalls.get(groupId);
  if (!call) return;
  const group = backend.state.conversations.get(groupId);
  if (!group || group.closed) {
    endCall(backend, call);
    return;
  }

  const now = backend.now();
  for (const [userId, { ringsUntil }] of call.invites) {
    if (ringsUntil <= now || !group.members.has(userId)) stopRinging(backend, call, userId, "missed");
  }
  for (const { userId } of occupantsOf(backend, call.id)) {
    if (!group.members.has(userId)) putOut(backend, call.id, userId);
  }
  for (const [userId, { deviceId, seenAt, leftRoomAt }] of call.participants) {
    const device = findDevice(backend, { userId, deviceId });
    const silentAt = seenAt + SILENCE_LIMIT_MS;
    // Nobody could ping while the server was away, so who was in the room then is awaited there.
    const isAwaited = now < (leftRoomAt === undefined ? silentAt : leftRoomAt + ABSENCE_LIMIT_MS);
    // Whoever can hear the others is shown to them, even if their app has ceased to ping.
    const takesPart = isInRoom(backend, call.id, userId) || isAwaited;
    const isThere = takesPart && group.members.has(userId) && device && isAdmitted(device);
    if (!isThere) dropParticipant(backend, call, userId, Math.min(leftRoomAt ?? now, silentAt));
  }
}
