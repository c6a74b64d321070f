// This folder runs calls between two: ringing, the answer, and the end. Each step goes out twice,
// as an update for an app that is open and as a push for one that is not.

import { randomUUID } from "node:crypto";
import type { DiscardReason, PhoneCallOf } from "../../src/wire/phone";
import { ringTimeoutMs } from "../accounts/configuration";
import type { Backend, Caller } from "../backend";
import { hasTryLeft } from "../core/flood";
import { refuse } from "../core/refusal";
import { DAY_MS, iso, SECOND_MS } from "../core/time";
import { pushToAccount, pushToDevice, withdrawPushes } from "../push/pushes";
import { closeRoom, isInAnyRoom, isInRoom } from "../rooms/rooms";
import { isAdmitted } from "../sessions/devices";
import type { Account, Device } from "../state/account";
import type { DirectCall } from "../state/directCall";
import { appendUpdate } from "../updates/log";

/** A closed tab sends no goodbye, so without this limit both sides would stay busy for ever. */
const APART_LIMIT_MS = 30 * SECOND_MS;
/** An ended call is kept this long, so that a late device hears that it is over and not that it is unknown. */
const KEEP_ENDED_MS = DAY_MS;

export function requested({
  id,
  callerId,
  video,
  requestedAt,
}: DirectCall): PhoneCallOf<"phoneCallRequested"> {
  return { type: "phoneCallRequested", id, adminId: callerId, video, date: iso(requestedAt) };
}

export function discarded(id: string, reason: DiscardReason["type"]): PhoneCallOf<"phoneCallDiscarded"> {
  return { type: "phoneCallDiscarded", id, reason: { type: reason } };
}

export function describeCall(call: DirectCall) {
  if (call.endReason) return discarded(call.id, call.endReason);
  return call.calleeDeviceId ? ({ type: "phoneCallAccepted", id: call.id } as const) : requested(call);
}

/** To anybody but its two sides, a call does not exist. */
export function ownCall({ backend, account }: Caller, callId: string): DirectCall {
  const call = backend.state.directCalls.get(callId);
  if (!call || (account.id !== call.callerId && account.id !== call.calleeId)) refuse("CALL_NOT_FOUND");
  settle(backend, call);
  return call;
}

export function callToMe(caller: Caller, callId: string): DirectCall {
  const call = ownCall(caller, callId);
  return call.calleeId === caller.account.id ? call : refuse("CALL_NOT_FOUND");
}

export function partiesOf({ state }: Backend, { callerId, calleeId }: DirectCall): Account[] {
  return [callerId, calleeId].flatMap((userId) => state.accounts.get(userId) ?? []);
}

function announce(backend: Backend, call: DirectCall): void {
  for (const account of partiesOf(backend, call)) {
    appendUpdate(backend, account, { type: "updatePhoneCall", phoneCall: describeCall(call) });
    withdrawPushes(backend, account, "incoming_call", call.id);
  }
}

/** A user in the room of a group call is busy too. */
const isBusy = (backend: Backend, { id }: Account) =>
  backend.state.runningDirectCalls.has(id) || isInAnyRoom(backend, id);

const canBeRung = (backend: Backend, account: Account) =>
  [...account.devices.values()].some(
    (device) => isAdmitted(device) && (device.session?.registration?.push || backend.connections.has(device)),
  );

/** Gives the call that now rings, or the reason why none does. */
export function placeCall(
  { backend, account, device }: Caller,
  callee: Account,
  { randomId, video }: { randomId: string; video: boolean },
): DirectCall | DiscardReason["type"] {
  if (callee === account) refuse("CALL_PEER_INVALID");
  const isBlocked = account.blocked.has(callee.id) || callee.blocked.has(account.id);
  if (isBlocked || !account.contacts.has(callee.id)) refuse("CALL_NOT_ALLOWED");

  // The caller has not heard the first answer. Meanwhile the callee may have declined.
  const repeated = [...backend.state.directCalls.values()].find(
    (call) => call.randomId === randomId && call.callerId === account.id && call.calleeId === callee.id,
  );
  if (repeated) return repeated.endReason ?? repeated;
  // An app dials only while it is in no call, so this device has lost its earlier one, as by a reload.
  hangUpFor(backend, device);
  if (isBusy(backend, account) || isBusy(backend, callee)) return "busy";
  if (!canBeRung(backend, callee)) return "missed";
  // Each ring leaves a line in the history of the callee, whom nobody else can reach meanwhile.
  if (!hasTryLeft(backend, "callRing", `${account.id}:${callee.id}`)) return "busy";

  const call: DirectCall = {
    id: randomUUID(),
    randomId,
    video,
    callerId: account.id,
    callerDeviceId: device.id,
    calleeId: callee.id,
    requestedAt: backend.now(),
    ringsUntil: backend.now() + ringTimeoutMs(backend),
    expiresAt: Number.MAX_SAFE_INTEGER,
  };
  backend.state.directCalls.set(call.id, call);
  for (const { id } of [account, callee]) backend.state.runningDirectCalls.set(id, call);

  appendUpdate(backend, callee, { type: "updatePhoneCall", phoneCall: requested(call) });
  pushToAccount(backend, callee, {
    type: "incoming_call",
    callId: call.id,
    callerId: account.id,
    callerName: account.displayName,
    callerAvatarId: account.avatarId ?? "",
    expiresAt: String(Math.floor(call.ringsUntil / SECOND_MS)),
    video: video ? "1" : "0",
  });
  return call;
}

export function acceptCall({ backend, device: answering }: Caller, call: DirectCall): void {
  if (call.endReason) refuse("CALL_ALREADY_DISCARDED");
  // It asks again when the answer was lost.
  if (call.calleeDeviceId === answering.id) return;
  if (call.calleeDeviceId) refuse("CALL_ALREADY_ACCEPTED");
  call.calleeDeviceId = answering.id;
  announce(backend, call);

  for (const device of partiesOf(backend, call).flatMap(({ devices }) => [...devices.values()])) {
    if (device !== answering) pushToDevice(backend, device, { type: "call_accepted", callId: call.id });
  }
  // The first push has told them that nothing was missed.
  stopOtherRings(backend, call, answering.id, "hangup");
}

/** The log brings the news only to an app that is open. */
function stopOtherRings(
  backend: Backend,
  { id: callId, calleeId }: DirectCall,
  ownDeviceId: string | undefined,
  reason: DiscardReason["type"],
): void {
  for (const device of backend.state.accounts.get(calleeId)?.devices.values() ?? []) {
    if (device.id !== ownDeviceId) pushToDevice(backend, device, { type: "call_cancelled", callId, reason });
  }
}

/** Both sides hang up, so the second finds the call over. */
export function hangUp(backend: Backend, call: DirectCall, userId: string, deviceId?: string): void {
  const isCaller = userId === call.callerId;
  const other = [isCaller ? call.calleeId : call.callerId];
  if (call.calleeDeviceId) end(backend, call, "hangup", "call_ended", other);
  else if (isCaller) end(backend, call, "hangup", "call_cancelled", other);
  else {
    end(backend, call, "busy", "call_rejected", other);
    stopOtherRings(backend, call, deviceId, "busy");
  }
}

/** Ends the call of a device that can no longer hang up itself, or the other side would talk on to nobody. */
export function hangUpFor(backend: Backend, { userId, id }: Device): void {
  const call = backend.state.runningDirectCalls.get(userId);
  if (call && id === (userId === call.callerId ? call.callerDeviceId : call.calleeDeviceId))
    hangUp(backend, call, userId);
}

export function hangUpBetween(backend: Backend, self: Account, other: Account): void {
  const call = backend.state.runningDirectCalls.get(self.id);
  if (call && call === backend.state.runningDirectCalls.get(other.id)) hangUp(backend, call, self.id);
}

function end(
  backend: Backend,
  call: DirectCall,
  reason: DiscardReason["type"],
  push: string,
  pushTo: string[],
): void {
  if (call.endReason) return;
  call.endReason = reason;
  call.expiresAt = backend.now() + KEEP_ENDED_MS;
  for (const userId of [call.callerId, call.calleeId]) backend.state.runningDirectCalls.delete(userId);
  announce(backend, call);
  for (const account of partiesOf(backend, call)) {
    if (pushTo.includes(account.id)) pushToAccount(backend, account, { type: push, callId: call.id, reason });
  }
  closeRoom(backend, call.id);
}

/** Ends a call that has rung out, or that one side has left without a word. */
export function settle(backend: Backend, call: DirectCall): void {
  if (call.endReason) return;
  const now = backend.now();
  const both = [call.callerId, call.calleeId];
  const isRinging = !call.calleeDeviceId;
  const awaited = isRinging ? [call.callerId] : both;
  const apartSince = awaited.every((userId) => isInRoom(backend, call.id, userId))
    ? undefined
    : (call.apartSince ?? now);
  if (apartSince !== call.apartSince) call.apartSince = apartSince;

  const isLeft = apartSince !== undefined && now - apartSince >= APART_LIMIT_MS;
  if (isRinging && now >= call.ringsUntil) end(backend, call, "missed", "call_cancelled", both);
  else if (isRinging && isLeft) hangUp(backend, call, call.callerId);
  else if (isLeft) end(backend, call, "hangup", "call_ended", both);
}

/** A restart has emptied every room, and both sides get the time to come back, however long the server was away. */
export function awaitBothSides({ state }: Backend): void {
  for (const call of state.runningDirectCalls.values()) call.apartSince = undefined;
}

export function settleDirectCalls(backend: Backend): void {
  for (const call of backend.state.runningDirectCalls.values()) settle(backend, call);
}
