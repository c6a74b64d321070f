/*
 * Turns a stored group call into the objects that clients get: a running call with who takes part
 * and who is invited, an ended one with just its length and a head count.
 */
import type { DiscardedGroupCall, RunningGroupCall } from "../../src/wire/phone";
import { SECOND_MS } from "../core/time";
import type { GroupCall } from "../state/groupCall";

export const participantsOf = (call: GroupCall) =>
  [...call.participants.keys()].map((userId) => ({ userId }));

export function describeRunning(call: GroupCall, askerId: string): RunningGroupCall {
  const { id, conversationId, ringUsed, ringMax } = call;
  return {
    type: "groupCall",
    id,
    conversationId,
    participants: participantsOf(call),
    invited: [...call.invites].map(([userId, { state }]) => ({ userId, inviteState: state })),
    ringUsed,
    ringMax,
    selfInCall: call.participants.has(askerId),
  };
}

export function describeCall(call: GroupCall, askerId: string): RunningGroupCall | DiscardedGroupCall {
  const { id, conversationId, startedAt, endedAt } = call;
  // endCall empties participants, so an ended call is counted from everJoined, a set in which
  // someone who left and rejoined counts once.
  if (endedAt === undefined) return describeRunning(call, askerId);
  const duration = (endedAt - startedAt) / SECOND_MS;
  return {
    type: "groupCallDiscarded",
    id,
    conversationId,
    duration,
    participantsCount: call.everJoined.size,
  };
}
