// This folder runs calls between two. `step` alone decides what an event means for them. `runner.ts` carries out
// what follows from it, and is the only one that writes the call store and the history.

import {
  amend,
  CALL_HISTORY_MAX,
  type CallEntries,
  type CallHistoryEntry,
  findEntry,
} from "../state/historyEntries";
import { isStillRinging } from "../state/ringTime";
import { type CallEffect, type CallEvent, type DirectCalls, type Step, to } from "./machine";
import { accept, decline, end, enter, miss, RING_LIMIT_MS, ring, stayOut, take } from "./ringing";
import { leave, leaveEnded, runningCall, runPlaced } from "./running";

/** A call that was left ringing longer ago than this is no news any more. */
const NEWS_MS = 600_000;

export function step(calls: DirectCalls, event: CallEvent, at: number): Step {
  switch (event.type) {
    case "dialled":
      if (calls.dialling || calls.activeCall) return to(calls);
      return to({ ...calls, dialling: event.call }, { type: "place", call: event.call });
    case "takenBack":
      return to(calls.dialling?.id === event.diallingId ? { ...calls, dialling: null } : calls);
    case "placed":
      return runPlaced(calls, event, at);
    case "notPlaced": {
      const { diallingId, unavailableUserId } = event;
      if (calls.dialling?.id !== diallingId) return to(calls);
      const idle = { ...calls, dialling: null };
      // The two may have called each other at once, and the ring says better than an alert that the other is there.
      const isSilent = !unavailableUserId || calls.incomingCall?.callerId === unavailableUserId;
      return isSilent ? to(idle) : to(idle, { type: "say", text: "peerUnavailable" });
    }
    case "rang":
      return ring(calls, event.call, event.by, at);
    case "accepted":
      return accept(calls, event.callId, at);
    case "entered":
      return enter(calls, event.call, event.peerName, at);
    case "notEntered":
      return stayOut(calls, event.callId, event.because, at);
    case "declined":
      return decline(calls, event.callId, at);
    case "taken":
      return take(calls, event.callId, at);
    case "ended":
      return end(calls, event, at);
    case "hungUp":
      return leave(calls, event.callId, "cancelled", true, at);
    case "peerCame": {
      const call = runningCall(calls, event.callId);
      if (!call || call.talkStartedAt !== undefined) return to(calls);
      return to({ ...take(calls, call.id, at).calls, activeCall: { ...call, talkStartedAt: at } });
    }
    case "lineUp":
    case "lineDown": {
      const call = runningCall(calls, event.callId);
      const apartSince = event.type === "lineDown" ? at : undefined;
      return to(call ? { ...calls, activeCall: { ...call, apartSince } } : calls);
    }
    case "roomClosed":
      return leaveEnded(calls, event.callId, "cancelled", true, at);
    case "timeUp":
      return giveUp(calls, event.callId, at);
    case "closed":
      return to(runningCall(calls, event.callId) ? { ...calls, activeCall: null } : calls);
    case "restarted":
      return restart(calls, event.left, at);
  }
}

/** The server ends a call that nobody answers. Without a network its word never comes, and the ring would not stop. */
function giveUp(calls: DirectCalls, callId: string, at: number): Step {
  if (calls.incomingCall?.callId === callId) return miss(calls, callId, at);
  const isUnanswered = findEntry(calls.entries, callId)?.status === "ringing";
  return isUnanswered ? leave(calls, callId, "cancelled", true, at) : to(calls);
}

const isOpen = ({ status, endedAt }: CallHistoryEntry) =>
  status === "ringing" || (status === "answered" && endedAt === undefined);

/** Takes over the history, and deals with what the end of the app's last run has left open. */
function restart(calls: DirectCalls, left: CallEntries, at: number): Step {
  const effects: CallEffect[] = [];
  let entries: CallEntries = left.filter(({ callId }) => !findEntry(calls.entries, callId));
  for (const entry of entries.filter(isOpen)) {
    const { callId, status, direction, startedAt } = entry;
    const call = ringOf(entry);
    if (status === "answered" || direction === "outgoing") {
      // The other side would ring or wait on. How long it was talked cannot be known.
      effects.push({ type: "hangUp", callId });
      entries = amend(entries, callId, { status: status === "answered" ? status : "cancelled", endedAt: at });
    } else if (isStillRinging(call.expiresAt, at)) {
      effects.push({ type: "acknowledge", call, showNotification: false });
    } else {
      if (at - startedAt <= NEWS_MS) effects.push({ type: "announceMissed", entry, isOld: true });
      entries = amend(entries, callId, { status: "missed", endedAt: at });
    }
  }
  entries = [...calls.entries, ...entries].slice(0, CALL_HISTORY_MAX);
  return to({ ...calls, entries }, ...effects);
}

function ringOf({ callId, peerUserId, peerDisplayName, peerAvatarId, video, startedAt }: CallHistoryEntry) {
  return {
    callId,
    callerId: peerUserId,
    callerName: peerDisplayName,
    callerAvatarId: peerAvatarId,
    video: video === true,
    expiresAt: (startedAt + RING_LIMIT_MS) / 1000,
  };
}
