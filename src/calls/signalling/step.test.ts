/*
 * Plays scripts of events through `step` and checks where the call ends up, what the history says
 * and which effects follow. `play` hands the calls from one step to the next on a clock of its
 * own, so no stores, timers or network take part. It returns the effects of the last event alone,
 * and `outcome` flattens them with the stage and the first history status into one list of words.
 * The tables hold a name, a script and that list; tests that need exact fields look into the
 * returned step itself.
 */
import { describe, expect, it } from "vitest";
import type { IncomingCallRecord } from "../state/callStore";
import type { CallHistoryEntry } from "../state/historyEntries";
import type { CallEvent, DirectCalls, Step } from "./machine";
import { step } from "./step";

const SECOND = 1000;
/**
 * In milliseconds, as are the times `step` is given and those in the history. The expiry of a ring
 * is in seconds, which is what `inSeconds` is for: `inSeconds(60)` is 1_800_000_060.
 */
const START = 1_800_000_000 * SECOND;
/**
 * The start of a script unless `play` is given other calls. Its history is empty, so a status of
 * "unknown" in a table means that nothing has been recorded yet.
 */
const IDLE: DirectCalls = { incomingCall: null, activeCall: null, dialling: null, entries: [] };
const ROOM = { roomId: "c", jitsiJwt: "token", jitsiServerUrl: "https://rooms.test" };

const inSeconds = (seconds: number) => START / SECOND + seconds;
/**
 * The ring expires 60 s after `START`, so a pause of 60 in a script lands exactly on the expiry.
 * That moment already counts as too late.
 */
const call = (changes: Partial<IncomingCallRecord> = {}): IncomingCallRecord => ({
  callId: "c",
  callerId: "boris",
  callerName: "Boris",
  video: false,
  expiresAt: inSeconds(60),
  ...changes,
});
const entry = (changes: Partial<CallHistoryEntry> = {}): CallHistoryEntry => ({
  callId: "c",
  peerUserId: "boris",
  peerDisplayName: "Boris",
  direction: "incoming",
  status: "ringing",
  startedAt: START,
  ...changes,
});

/**
 * The same call is reported by three roads, and only `by` differs. Scripts combine them to show
 * that a second report does not start a second ring.
 */
const rang: CallEvent = { type: "rang", call: call(), by: "push" };
const heard: CallEvent = { type: "rang", call: call(), by: "update" };
const pressed: CallEvent = { type: "rang", call: call(), by: "press" };
const accepted: CallEvent = { type: "accepted", callId: "c" };
const declined: CallEvent = { type: "declined", callId: "c" };
const taken: CallEvent = { type: "taken", callId: "c" };
const hungUp: CallEvent = { type: "hungUp", callId: "c" };
const peerCame: CallEvent = { type: "peerCame", callId: "c" };
const lineUp: CallEvent = { type: "lineUp", callId: "c" };
const lineDown: CallEvent = { type: "lineDown", callId: "c" };
const roomClosed: CallEvent = { type: "roomClosed", callId: "c" };
const timeUp: CallEvent = { type: "timeUp", callId: "c" };
const closed: CallEvent = { type: "closed", callId: "c" };
/**
 * A dialling has an id of its own, because the call's id "c" comes only with `placed`. The two are
 * tied together by `diallingId`.
 */
const dialling = { id: "first", userId: "boris", name: "Boris", video: false };
const dialled: CallEvent = { type: "dialled", call: dialling };
const takenBack: CallEvent = { type: "takenBack", diallingId: "first" };
/**
 * Same callee, other id: an answer to the first dialling can be told from one to the second by the
 * id alone.
 */
const dialledAnew: CallEvent = { type: "dialled", call: { ...dialling, id: "second" } };
/**
 * The unavailable user is also the caller in `call()`. That match is what lets a ring from the
 * callee silence the alert.
 */
const unavailable: CallEvent = { type: "notPlaced", diallingId: "first", unavailableUserId: "boris" };
const placed: CallEvent = {
  type: "placed",
  diallingId: "first",
  peerName: "Boris",
  call: { type: "phoneCallWaiting", id: "c", participantId: "boris", video: false, ...ROOM },
};
const entered: CallEvent = {
  type: "entered",
  peerName: "Boris",
  call: { type: "phoneCall", id: "c", adminId: "boris", video: false, ...ROOM },
};
const notEntered = (because: "noPermission" | "over" | "taken" | "failure"): CallEvent => ({
  type: "notEntered",
  callId: "c",
  because,
});
/**
 * The reason and the kind of push are set separately, since either may be absent and the two may
 * disagree about how the call ended.
 */
const ended = (reason?: string, push?: "call_cancelled" | "call_ended" | "call_rejected"): CallEvent => ({
  type: "ended",
  callId: "c",
  reason,
  push,
});

/** A number is a pause in seconds. */
function play(events: readonly (CallEvent | number)[], calls = IDLE): Step {
  let at = START;
  // Replaced at each event, so effects do not add up: `[rang, 60, timeUp]` yields what `timeUp`
  // set off, and the `wait` of `rang` is gone. A script without events yields no effects.
  let last: Step = { calls, effects: [] };
  for (const event of events) {
    // A pause only moves the clock and runs no step. Nothing expires by itself, so a script that
    // means the end of the ringing time has to name `timeUp` as well.
    if (typeof event === "number") at += event * SECOND;
    else last = step(last.calls, event, at);
  }
  return last;
}

function stageOf({ incomingCall, activeCall, dialling }: DirectCalls): string {
  // The active call goes before an incoming one, so a ring that comes during a call stays hidden
  // in this word until `closed` has removed that call. The `in` check is there because not every
  // kind of active call has `isEnding`.
  if (activeCall) return "isEnding" in activeCall && activeCall.isEnding ? "ending" : "running";
  if (incomingCall) return incomingCall.isBeingAnswered ? "answering" : "ringing";
  return dialling ? "placing" : "over";
}

/** The call's stage and outcome, and what the last event has set off. */
function outcome({ calls, effects }: Step): string[] {
  // Just the first entry is read. With two calls in the history, the expected status therefore
  // belongs to whichever entry stands first, not necessarily to the call the last event was about.
  return [stageOf(calls), calls.entries[0]?.status ?? "unknown", ...effects.map(({ type }) => type)];
}

describe("a call that rings", () => {
  // An expected list without effects is a claim too: a late `heard` after the end must set off
  // nothing at all. The announcement of a missed call belongs to the step that ends the ring, so
  // the `ended` that follows `timeUp` only stops the ringing again.
  it.each<[string, (CallEvent | number)[], string[]]>([
    ["rings until somebody acts", [rang], ["ringing", "ringing", "wait", "acknowledge"]],
    ["rings once, by whichever road it comes first", [rang, heard], ["ringing", "ringing", "wait"]],
    ["is missed after its time", [rang, 60, timeUp], ["over", "missed", "stopRinging", "announceMissed"]],
    [
      "is missed when the caller gives up",
      [rang, ended("hangup")],
      ["over", "missed", "stopRinging", "announceMissed"],
    ],
    ["is announced once", [rang, timeUp, ended("missed")], ["over", "missed", "stopRinging"]],
    ["is declined here", [rang, declined], ["over", "rejected", "stopRinging", "hangUp"]],
    ["is not missed after that", [rang, declined, ended("busy")], ["over", "rejected", "stopRinging"]],
    [
      "is declined on another device",
      [rang, ended("busy", "call_cancelled")],
      ["over", "rejected", "stopRinging"],
    ],
    ["is taken on another device", [rang, taken], ["over", "answered", "stopRinging", "withdrawMissed"]],
    [
      "stays taken when its ring ends there",
      [rang, taken, ended("hangup", "call_cancelled")],
      ["over", "answered", "stopRinging"],
    ],
    ["does not ring again after its end", [rang, ended("hangup"), heard], ["over", "missed"]],
    [
      "leads to the history by a press that comes after its end",
      [rang, ended("hangup"), pressed],
      ["over", "missed", "openHistory", "stopRinging"],
    ],
    [
      "leads to the history by a press that comes after its time",
      [rang, 60, pressed],
      ["ringing", "ringing", "openHistory", "stopRinging"],
    ],
  ])("%s", (_, events, expected) => {
    // The whole list is compared, so an additional effect or another order of effects fails the
    // case.
    expect(outcome(play(events))).toEqual(expected);
  });

  it("leaves a newer ring alone when the log brings it after that one", () => {
    // Expires at 90 s against 60 s for `heard`, which makes it the later ring although it is
    // reported first.
    const newer: CallEvent = {
      type: "rang",
      call: call({ callId: "new", expiresAt: inSeconds(90) }),
      by: "push",
    };
    const { calls } = play([newer, heard, ended("hangup")]);
    // `ended` names "c", so it must settle the older call in the history and leave the ring on the
    // screen to "new".
    expect(calls.incomingCall?.callId).toBe("new");
    expect(calls.entries.map(({ callId, status }) => `${callId} ${status}`)).toEqual([
      "c missed",
      "new ringing",
    ]);
  });

  it("keeps what one road knew better than the other", () => {
    const known = call({ callerAvatarId: "face" });
    // Each report lacks something: the first has the name and the avatar, the second an empty name
    // and no avatar. Neither gap may overwrite what is known, in the ring or in its history entry.
    const { calls } = play([
      { type: "rang", call: known, by: "push" },
      { type: "rang", call: call({ callerName: "" }), by: "update" },
    ]);
    expect(calls.incomingCall).toMatchObject({ callerName: "Boris", callerAvatarId: "face" });
    expect(calls.entries).toMatchObject([{ peerDisplayName: "Boris", peerAvatarId: "face" }]);
  });

  // The ring expired at 60 s, so the log is 4 s and 6 s behind the expiry. The offer to set up the
  // background appears only in the second case, so the limit for it lies between the two.
  it.each([
    [64, ["over", "missed", "stopRinging", "announceMissed"]],
    [66, ["over", "missed", "stopRinging", "announceMissed", "offerBackgroundSetup"]],
  ])("that the log brings %i s late does not ring", (seconds, expected) => {
    // Checked before the end arrives, because after `ended` the stage would be "over" even if the
    // phone had rung in between.
    expect(stageOf(play([seconds, heard]).calls)).toBe("over");
    expect(outcome(play([seconds, heard, ended("missed")]))).toEqual(expected);
  });
});

describe("a call that is being answered", () => {
  // While the answer is under way the history still says "ringing", and `timeUp` does not end the
  // call. The result of the attempt decides: without a permission it rings on before its time and
  // is missed after it. If `taken` came meanwhile, a failed attempt is recorded as "answered" and
  // not as "missed".
  it.each<[string, (CallEvent | number)[], string[]]>([
    ["is answered once", [rang, accepted, accepted], ["answering", "ringing"]],
    ["runs", [rang, accepted, entered], ["running", "answered", "stopRinging"]],
    [
      "runs when the news of that comes first",
      [rang, accepted, taken, entered],
      ["running", "answered", "stopRinging"],
    ],
    ["is not missed meanwhile", [rang, accepted, 60, timeUp], ["answering", "ringing"]],
    [
      "is hung up when it ended meanwhile",
      [rang, accepted, ended("hangup"), entered],
      ["over", "missed", "hangUp"],
    ],
    [
      "was taken elsewhere first",
      [rang, accepted, notEntered("taken")],
      ["over", "answered", "stopRinging", "say"],
    ],
    [
      "is not missed when it ends here because another device was faster",
      [rang, accepted, taken, ended("hangup", "call_cancelled")],
      ["over", "answered", "stopRinging", "withdrawMissed", "hangUp"],
    ],
    [
      "falls silent when that fails, at the caller's end too",
      [rang, accepted, notEntered("failure")],
      ["over", "missed", "stopRinging", "hangUp", "say"],
    ],
    [
      "was not missed when that fails, but another device has taken it",
      [rang, accepted, taken, notEntered("failure")],
      ["over", "answered", "stopRinging", "hangUp", "say"],
    ],
    [
      "was not declined when that fails",
      [rang, accepted, notEntered("failure"), ended("busy")],
      ["over", "missed", "stopRinging"],
    ],
    [
      "says nothing of a failure after its end",
      [rang, accepted, ended("hangup"), notEntered("over")],
      ["over", "missed"],
    ],
    [
      "falls silent without a permission when another device has taken it",
      [rang, accepted, taken, notEntered("noPermission")],
      ["over", "answered", "stopRinging", "withdrawMissed"],
    ],
    ["rings on without a permission", [rang, accepted, notEntered("noPermission")], ["ringing", "ringing"]],
    [
      "is missed when the question for it took too long",
      [rang, accepted, 60, timeUp, notEntered("noPermission")],
      ["over", "missed", "stopRinging", "announceMissed"],
    ],
  ])("%s", (_, events, expected) => {
    expect(outcome(play(events))).toEqual(expected);
  });
});

describe("a call from here", () => {
  // A call from here leaves in two steps: the first cause marks it as ending and sets off `close`,
  // and only `closed` takes it off the screen. Further causes in between set off no second
  // `close`, yet a late `ended("busy")` still corrects "cancelled" to "rejected". A `placed` whose
  // dialling was taken back is hung up and recorded, since the other phone rings by then.
  it.each<[string, (CallEvent | number)[], string[]]>([
    ["is placed once for a double press", [dialled, dialled], ["placing", "unknown"]],
    ["rings there", [dialled, placed], ["running", "ringing", "wait"]],
    ["does not happen when the callee is unavailable", [dialled, unavailable], ["over", "unknown", "say"]],
    ["gives way to the callee's own call", [dialled, rang, unavailable], ["ringing", "ringing"]],
    [
      "is hung up when it was taken back, and kept as cancelled: the callee's phone has rung",
      [dialled, takenBack, placed],
      ["over", "cancelled", "hangUp"],
    ],
    [
      "does not pass for the next one",
      [dialled, takenBack, dialledAnew, placed],
      ["placing", "cancelled", "hangUp"],
    ],
    [
      "fails in silence when it was taken back",
      [dialled, takenBack, dialledAnew, unavailable],
      ["placing", "unknown"],
    ],
    [
      "makes way for one that is accepted meanwhile",
      [dialled, { ...rang, call: call({ callId: "new" }) }, { ...accepted, callId: "new" }, placed],
      ["answering", "cancelled", "hangUp"],
    ],
    ["is answered", [dialled, placed, taken], ["running", "answered"]],
    [
      "is answered when the peer comes before the news",
      [dialled, placed, peerCame, hungUp],
      ["ending", "answered", "close"],
    ],
    ["is cancelled", [dialled, placed, hungUp], ["ending", "cancelled", "close"]],
    [
      "is cancelled when the server never says that nobody came",
      [dialled, placed, 65, timeUp],
      ["ending", "cancelled", "close"],
    ],
    ["is not given up after the answer", [dialled, placed, taken, 65, timeUp], ["running", "answered"]],
    ["is declined", [dialled, placed, ended("busy", "call_rejected")], ["ending", "rejected", "close"]],
    [
      "is declined, although the room closes first",
      [dialled, placed, hungUp, ended("busy")],
      ["ending", "rejected", "stopRinging", "withdrawMissed"],
    ],
    ["ends once", [dialled, placed, hungUp, ended("hangup"), hungUp], ["ending", "cancelled"]],
    ["leaves the screen", [dialled, placed, hungUp, closed], ["over", "cancelled"]],
    [
      "spares a ring that came meanwhile",
      [dialled, placed, hungUp, { type: "rang", call: call({ callId: "new" }), by: "push" }, closed],
      ["ringing", "ringing"],
    ],
  ])("%s", (_, events, expected) => {
    expect(outcome(play(events))).toEqual(expected);
  });

  // The limit is 20 s apart, counted from the break or from the answer, whichever is later. In the
  // last case the line goes down at 0 s, the answer comes at 30 s and the end at 31 s: that is 1 s
  // apart and not 31, so nothing is said. A hang-up by the user skips this check altogether.
  it.each<[string, (CallEvent | number)[], string[]]>([
    ["after a long break of the line", [taken, lineUp, lineDown, 30, ended("hangup")], ["close", "say"]],
    ["after the same, by its room", [taken, lineUp, lineDown, 30, roomClosed], ["close", "say"]],
    ["once", [taken, lineUp, lineDown, 30, roomClosed, ended("hangup")], []],
    ["unless the other side has hung up", [taken, lineUp, lineDown, 4, ended("hangup")], ["close"]],
    ["unless the user has", [taken, lineUp, lineDown, 30, hungUp], ["close"]],
    ["unless the line is back", [taken, lineUp, lineDown, 30, lineUp, ended("hangup")], ["close"]],
    ["unless it was only rung for so long", [lineDown, 30, taken, 1, ended("hangup")], ["close"]],
  ])("says that the line was lost %s", (_, events, expected) => {
    const { effects } = play([dialled, placed, ...events]);
    // The table is about closing and speaking, so other effects of the last event are left out of
    // the comparison.
    expect(effects.map(({ type }) => type).filter((type) => /close|say/.test(type))).toEqual(expected);
  });

  it("tells the server the length of the talk, and the history that since the answer", () => {
    // The answer comes at 0 s, the peer at 2 s and the hang-up at 63.9 s. The talk counts from the
    // peer, 61.9 s cut to 61, and the history from the answer, 63.9 s cut to 63. The arrival of
    // the peer must not move the time of the answer, or both would be 61.
    const { calls, effects } = play([dialled, placed, taken, 2, peerCame, 61.9, hungUp]);
    expect(effects).toEqual([{ type: "close", callId: "c", tellServer: true, talkSec: 61 }]);
    expect(calls.entries).toMatchObject([{ status: "answered", durationSec: 63 }]);
  });

  it("is not ended on the server that has ended it", () => {
    expect(play([dialled, placed, ended("missed")]).effects).toMatchObject([
      { type: "close", tellServer: false },
    ]);
  });
});

it("records an end without an answer by the first rule that fits", () => {
  // Reason and push contradict each other in some rows, which fixes their order: "missed" wins
  // over a rejecting push, but a rejecting push wins over "hangup". With no reason, a cancelling
  // push means missed even for an outgoing call.
  const cases: ["incoming" | "outgoing", CallEvent, string][] = [
    ["outgoing", ended("missed", "call_rejected"), "missed"],
    ["incoming", ended("busy", "call_cancelled"), "rejected"],
    ["outgoing", ended("hangup", "call_rejected"), "rejected"],
    ["outgoing", ended(undefined, "call_cancelled"), "missed"],
    ["incoming", ended(undefined, "call_ended"), "missed"],
    ["outgoing", ended("hangup"), "cancelled"],
  ];
  const recorded = cases.map(([direction, end]) => {
    // No call is ringing or running here. A "ringing" entry in the history is enough for the end
    // to be recorded.
    const { calls } = play([end], { ...IDLE, entries: [entry({ direction })] });
    return [direction, end, calls.entries[0]?.status];
  });
  expect(recorded).toEqual(cases);
});

describe("a start of the app", () => {
  const restarted = (left: Partial<CallHistoryEntry>): CallEvent => ({
    type: "restarted",
    left: [entry(left)],
  });

  // An entry is open while it rings, or when it was answered and has no end. At 59 s an incoming
  // ring may still be alive, at 60 s it is missed, and at 601 s it is past the 600 s within which
  // that is still announced. An answered entry with an end is not touched.
  it.each<[string, Partial<CallHistoryEntry>, number, string[]]>([
    ["asks about a call that may still ring", {}, 59, ["ringing", "acknowledge"]],
    ["counts an older one as missed", {}, 60, ["missed", "announceMissed"]],
    ["does not announce what is no news any more", {}, 601, ["missed"]],
    ["hangs up a call from here", { direction: "outgoing" }, 1, ["cancelled", "hangUp"]],
    ["hangs up a talk", { status: "answered", answeredAt: START }, 1, ["answered", "hangUp"]],
    [
      "leaves a talk on another device alone",
      { status: "answered", answeredAt: START, endedAt: START },
      1,
      ["answered"],
    ],
  ])("%s", (_, left, seconds, expected) => {
    const { calls, effects } = play([seconds, restarted(left)]);
    expect([calls.entries[0]?.status, ...effects.map(({ type }) => type)]).toEqual(expected);
    // How long a talk lasted before the app stopped cannot be known, so no length may be made up
    // from the time of the restart.
    expect(calls.entries[0]?.durationSec).toBeUndefined();
  });

  it("ends the call that the user was accepting, so that the caller does not wait for nobody", () => {
    const { calls } = play([rang, accepted, taken]);
    // Only the history entry crosses the restart, so it has to carry the fact that the call was
    // being accepted here. The effects are those of the closing `taken`: for a call merely ringing
    // here that news brings no hang-up, but for this one it must.
    const { effects } = play([1, restarted(calls.entries[0]!), taken]);
    expect(effects).toContainEqual({ type: "hangUp", callId: "c" });
  });

  it.each<[string, CallEvent, string]>([
    ["taken elsewhere", taken, "answered"],
    ["declined elsewhere", ended("busy"), "rejected"],
    ["missed indeed", ended("missed"), "missed"],
  ])("takes back its guess for a call that was %s", (_, news, status) => {
    // At 300 s the restart has already recorded the call as missed. That is a guess from the
    // clock, so later news of the same call has to be able to replace it.
    const { calls } = play([300, restarted({}), news]);
    expect(calls.entries[0]?.status).toBe(status);
  });
});
