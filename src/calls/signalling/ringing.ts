import type { PhoneCallOf } from "../../wire/phone";
import type { IncomingCallRecord } from "../state/callStore";
import {
  amend,
  type CallEntries,
  type CallHistoryEntry,
  type FinalCallStatus,
  findEntry,
  putInOrder,
} from "../state/historyEntries";
import { isStillRinging, LATE_GRACE_MS } from "../state/ringTime";
import {
  type CallEffect,
  type CallEndPush,
  type CallEvent,
  type DirectCalls,
  type RingSource,
  type Step,
  to,
} from "./machine";
import { leaveEnded, runningCall } from "./running";

/** A call that nobody takes or ends rings no longer than this. */
export const RING_LIMIT_MS = 60_000;

export function ring(calls: DirectCalls, call: IncomingCallRecord, by: RingSource, at: number): Step {
  const { callId } = call;
  const entry = findEntry(calls.entries, callId);
  const isSettled = entry !== undefined && entry.status !== "ringing";
  const rings = !isSettled && isStillRinging(call.expiresAt, at);
  if (by === "press" && !rings) return to(calls, { type: "openHistory" }, { type: "stopRinging", callId });
  if (isSettled) return to(calls);

  const heard = { ...calls, entries: withRing(calls.entries, call, by, at) };
  const effects: CallEffect[] = [];
  if (rings) {
    heard.incomingCall = newerRing(calls.incomingCall, call, at);
    effects.push({ type: "wait", callId, until: ringsUntil(call, at) });
  }
  if (by === "press") effects.push({ type: "stopRinging", callId });
  if (by === "push" || by === "hiddenPush")
    effects.push({ type: "acknowledge", call, showNotification: by === "hiddenPush" });
  return to(heard, ...effects);
}

const ringsUntil = ({ expiresAt }: IncomingCallRecord, at: number) =>
  Math.min(expiresAt ? expiresAt * 1000 : Number.POSITIVE_INFINITY, at + RING_LIMIT_MS);

/** The log may bring a call again that has been over since before the present one rang. */
function newerRing(
  held: IncomingCallRecord | null,
  call: IncomingCallRecord,
  at: number,
): IncomingCallRecord {
  const heard = { ...call, expiresAt: call.expiresAt ?? ringsUntil(call, at) / 1000 };
  if (held?.callId === call.callId) {
    // An update knows neither the avatar nor always the name.
    const { callerName, callerAvatarId, isBeingAnswered, isTaken } = held;
    return {
      ...heard,
      callerName: call.callerName || callerName,
      callerAvatarId: call.callerAvatarId ?? callerAvatarId,
      isBeingAnswered,
      isTaken,
    };
  }
  return held?.expiresAt && held.expiresAt > heard.expiresAt ? held : heard;
}

function withRing(entries: CallEntries, call: IncomingCallRecord, by: RingSource, at: number): CallEntries {
  const { callId, callerId, callerName, callerAvatarId, video, expiresAt, requestedAt = at } = call;
  const old = findEntry(entries, callId);
  const isLate = by === "update" && !isStillRinging(expiresAt, at - LATE_GRACE_MS);
  return putInOrder(entries, {
    ...old,
    callId,
    peerUserId: callerId,
    peerDisplayName: callerName || (old?.peerDisplayName ?? ""),
    peerAvatarId: callerAvatarId ?? old?.peerAvatarId,
    direction: "incoming",
    video,
    status: "ringing",
    startedAt: old?.startedAt ?? (isLate ? requestedAt : at),
    ...(isLate && !old && { heardLate: true }),
  });
}

export function accept(calls: DirectCalls, callId: string, at: number): Step {
  const call = calls.incomingCall;
  if (call?.callId !== callId || call.isBeingAnswered || calls.activeCall) return to(calls);
  const entries = amend(calls.entries, callId, { answeredAt: at });
  return to(
    // Whoever accepts a call while another is being placed wants that one no more.
    { ...calls, entries, dialling: null, incomingCall: { ...call, isBeingAnswered: true } },
    { type: "answer", call },
  );
}

export function enter(
  calls: DirectCalls,
  call: PhoneCallOf<"phoneCall">,
  peerName: string,
  at: number,
): Step {
  const { id: callId, adminId: peerUserId } = call;
  // It has ended, or another has begun, while the server was asked for it.
  if (calls.incomingCall?.callId !== callId || calls.activeCall)
    return to(silence(calls, callId), { type: "hangUp", callId });
  return to(
    {
      ...calls,
      incomingCall: null,
      activeCall: { ...call, peerName, peerUserId },
      entries: amend(calls.entries, callId, { status: "answered", answeredAt: at }),
    },
    { type: "stopRinging", callId },
  );
}

export function stayOut(
  calls: DirectCalls,
  callId: string,
  because: (CallEvent & { type: "notEntered" })["because"],
  at: number,
): Step {
  const call = calls.incomingCall;
  if (call?.callId !== callId) return to(calls);
  const asBefore = {
    ...calls,
    incomingCall: { ...call, isBeingAnswered: undefined },
    entries: amend(calls.entries, callId, { answeredAt: undefined }),
  };
  if (because === "noPermission") {
    // Under the question for it, another device may have taken the call, or its time may have run out.
    if (call.isTaken) return take(asBefore, callId, at);
    return isStillRinging(call.expiresAt, at) ? to(asBefore) : miss(asBefore, callId, at);
  }
  const stopRinging: CallEffect = { type: "stopRinging", callId };
  if (because === "failure") {
    const status = call.isTaken ? "answered" : "missed";
    const settled = settle(calls, callId, { status, answeredAt: at, endedAt: at });
    // The caller would ring on, or talk to nobody if only the answer was lost.
    return to(settled, stopRinging, { type: "hangUp", callId }, { type: "say", text: "acceptFailed" });
  }
  const informed = because === "taken" ? take(asBefore, callId, at).calls : calls;
  return to(silence(informed, callId), stopRinging, { type: "say", text: "endedBeforeAccept" });
}

const silence = (calls: DirectCalls, callId: string): DirectCalls =>
  calls.incomingCall?.callId === callId ? { ...calls, incomingCall: null } : calls;

/** Closes a call that is not talked on this device. */
function settle(calls: DirectCalls, callId: string, changes: Partial<CallHistoryEntry>): DirectCalls {
  return { ...silence(calls, callId), entries: amend(calls.entries, callId, changes) };
}

export function decline(calls: DirectCalls, callId: string, at: number): Step {
  const entry = findEntry(calls.entries, callId);
  if (entry && entry.status !== "ringing") return to(calls, { type: "stopRinging", callId });
  const declined = settle(calls, callId, { status: "rejected", endedAt: at });
  return to(declined, { type: "stopRinging", callId }, { type: "hangUp", callId });
}

export function miss(calls: DirectCalls, callId: string, at: number): Step {
  return calls.incomingCall?.isBeingAnswered
    ? to(calls)
    : end(calls, { type: "ended", callId, reason: "missed" }, at);
}

/** The callee has accepted, on whichever device. */
export function take(calls: DirectCalls, callId: string, at: number): Step {
  const entry = findEntry(calls.entries, callId);
  if (!entry) return to(calls);
  if (runningCall(calls, callId)) {
    if (entry.status !== "ringing") return to(calls);
    return to({ ...calls, entries: amend(calls.entries, callId, { status: "answered", answeredAt: at }) });
  }
  // "Missed" may have been a guess, made when no news had come.
  const isOpen = entry.status === "ringing" || entry.status === "missed";
  if (entry.direction === "outgoing" || !isOpen) return to(calls);
  const call = calls.incomingCall;
  // The news may overtake the answer to this device's own request, which tells whether the call runs here.
  if (call?.callId === callId && call.isBeingAnswered)
    return to({ ...calls, incomingCall: { ...call, isTaken: true } });

  const effects: CallEffect[] = [
    { type: "stopRinging", callId },
    { type: "withdrawMissed", callId },
  ];
  // This device had accepted when the app ended. The server lets a talk on another device go on.
  if (entry.answeredAt !== undefined) effects.push({ type: "hangUp", callId });
  return to(settle(calls, callId, { status: "answered", answeredAt: at, endedAt: at }), ...effects);
}

export function end(calls: DirectCalls, event: CallEvent & { type: "ended" }, at: number): Step {
  const { callId, reason } = event;
  const entry = findEntry(calls.entries, callId);
  const status = unansweredStatus(event, entry?.direction);
  const running = runningCall(calls, callId);
  if (running && !running.isEnding) return leaveEnded(calls, callId, status, false, at);
  // The user has accepted here too, but the other device was faster.
  if (calls.incomingCall?.callId === callId && calls.incomingCall.isTaken)
    return take(silence(calls, callId), callId, at);

  const effects: CallEffect[] = [{ type: "stopRinging", callId }];
  if (entry && correctsGuess(status, entry))
    return to(settle(calls, callId, { status }), ...effects, { type: "withdrawMissed", callId });
  if (entry?.status !== "ringing") return to(silence(calls, callId), ...effects);

  const settled = settle(calls, callId, { status, endedAt: at });
  if (status === "missed" && entry.direction === "incoming")
    effects.push({ type: "announceMissed", entry, isOld: entry.heardLate === true });
  if (reason === "missed" && entry.heardLate)
    effects.push({ type: "offerBackgroundSetup", callerId: entry.peerUserId });
  return to(settled, ...effects);
}

/** The callee has declined on another device, or the caller's room has closed a moment before the reason came. */
function correctsGuess(told: FinalCallStatus, { status, answeredAt }: CallHistoryEntry): boolean {
  if (status === "missed") return told === "rejected" && answeredAt === undefined;
  return status === "cancelled" && told !== "cancelled";
}

/** The first rule that fits decides. */
function unansweredStatus(
  { reason, push }: { reason?: string; push?: CallEndPush },
  direction: CallHistoryEntry["direction"] | undefined,
): FinalCallStatus {
  if (reason === "missed") return "missed";
  if (reason === "busy" || push === "call_rejected") return "rejected";
  return push === "call_cancelled" || direction === "incoming" ? "missed" : "cancelled";
}
