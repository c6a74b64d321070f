import type { ActiveDirectCall } from "../state/callStore";
import {
  amend,
  type CallHistoryEntry,
  type FinalCallStatus,
  findEntry,
  putInOrder,
} from "../state/historyEntries";
import { type CallEvent, type DirectCalls, type Step, to } from "./machine";

export function runningCall({ activeCall }: DirectCalls, callId: string): ActiveDirectCall | undefined {
  return activeCall && activeCall.type !== "groupCall" && activeCall.id === callId ? activeCall : undefined;
}

export function runPlaced(
  calls: DirectCalls,
  { diallingId, call, peerName }: CallEvent & { type: "placed" },
  at: number,
): Step {
  const { id: callId, participantId: peerUserId, video } = call;
  // The user may have taken it back, and dialled anew since.
  const isWanted = calls.dialling?.id === diallingId;
  const idle = isWanted ? { ...calls, dialling: null } : calls;
  const entry: CallHistoryEntry = {
    callId,
    peerUserId,
    peerDisplayName: peerName,
    direction: "outgoing",
    video,
    status: "ringing",
    startedAt: at,
  };
  if (!isWanted || calls.activeCall) {
    // The callee's phone rings by now, and will count it as missed.
    const entries = putInOrder(calls.entries, { ...entry, status: "cancelled", endedAt: at });
    return to({ ...idle, entries }, { type: "hangUp", callId });
  }
  const entries = putInOrder(calls.entries, entry);
  return to({ ...idle, entries, activeCall: { ...call, peerName, peerUserId } }, { type: "wait", callId });
}

/** The server ends a talk whose sides have been apart for 30 s. A hang-up ends it within a few seconds. */
const LONG_APART_MS = 20_000;

/** Leaves a call that has not been ended here, and says so when the line is to blame. */
export function leaveEnded(...[calls, callId, unanswered, tellServer, at]: Parameters<typeof leave>): Step {
  const left = leave(calls, callId, unanswered, tellServer, at);
  const { apartSince = at } = runningCall(calls, callId) ?? {};
  const { answeredAt = at } = findEntry(calls.entries, callId) ?? {};
  const isLineLost = left.effects.length > 0 && at - Math.max(apartSince, answeredAt) >= LONG_APART_MS;
  return isLineLost ? to(left.calls, ...left.effects, { type: "say", text: "lineLost" }) : left;
}

/** A call has many causes to end, often two at once, and ends once: the first cause wins. */
export function leave(
  calls: DirectCalls,
  callId: string,
  unanswered: FinalCallStatus,
  tellServer: boolean,
  at: number,
): Step {
  const call = runningCall(calls, callId);
  if (!call || call.isEnding) return to(calls);
  const entry = findEntry(calls.entries, callId);
  const outcome =
    entry?.status === "ringing"
      ? { status: unanswered }
      : { durationSec: entry?.answeredAt === undefined ? undefined : wholeSeconds(entry.answeredAt, at) };
  return to(
    {
      ...calls,
      activeCall: { ...call, isEnding: true },
      entries: amend(calls.entries, callId, { ...outcome, endedAt: at }),
    },
    {
      type: "close",
      callId,
      tellServer,
      talkSec: call.talkStartedAt === undefined ? undefined : wholeSeconds(call.talkStartedAt, at),
    },
  );
}

const wholeSeconds = (from: number, to: number) => Math.max(0, Math.floor((to - from) / 1000));
