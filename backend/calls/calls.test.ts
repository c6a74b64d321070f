/*
 * Plays calls between two users from the outside and checks what each side is told, by updates, by
 * pushes and in the call's room. Alice and Boris are friends with registered devices. Clara starts
 * with neither, so she serves as the outsider until a test befriends her. The helpers build on
 * each other: `ring` places a call, `accept` answers it, and `talk` does both and brings the two
 * into the room. Time limits are reached by shifting the server's clock.
 */
import { once } from "node:events";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { WebSocket } from "ws";
import type { CallRoom } from "../../src/wire/phone";
import { ROOM_REFUSED_CODE } from "../../src/wire/rooms";
import { enterRoom } from "../../tests/support/roomClient";
import {
  addTablet,
  apiOf,
  backendPerTest,
  befriend,
  type Person,
  signUp,
} from "../../tests/support/wireClient";

const iceServers = [{ urls: "stun:stun.example.org" }];
/**
 * Three rings are few enough for a test to use up. The limit counts each pair of caller and
 * callee, so every other test has to stay within three for a pair.
 */
const backend = backendPerTest({ iceServers, guards: { callRingsPerFiveMinutes: 3 } });
let alice: Person;
let boris: Person;
let clara: Person;

/**
 * A device with a push registration can be rung with its app closed. Its own id serves as the push
 * token, so that `callPushes` can find the pushes of one device.
 */
const register = ({ call, deviceId }: Person) =>
  call("account.registerDevice", {
    deviceId,
    push: { type: "pushFcm", token: deviceId },
    voipPushToken: null,
    platform: "Android",
    deviceName: "Phone",
    appVersion: "1.0",
    pushDiagnostics: null,
  });

/**
 * Each request is a new call unless a test passes the same `randomId` twice, which stands for a
 * repeat after a lost answer.
 */
const request = async (from: Person, to: Person, randomId: string = crypto.randomUUID()) =>
  (await from.call("phone.requestCall", { userId: to.asInput, randomId, video: true })).phoneCall;
const discard = (who: Person, callId: string) =>
  who.call("phone.discardCall", { callId, reason: { type: "hangup" }, duration: null });

const typeNow = async (callId: string) => (await boris.call("phone.receivedCall", { callId })).phoneCall.type;

/**
 * A call that cannot ring is an ordinary answer and not an error, so the type is checked here, and
 * a failing test names what came instead. The caller is not in the room yet.
 */
async function ring(): Promise<CallRoom & { id: string }> {
  const call = await request(alice, boris);
  if (call.type !== "phoneCallWaiting") throw new Error(call.type);
  return call;
}

async function accept(callId: string): Promise<CallRoom> {
  const { phoneCall } = await boris.call("phone.acceptCall", { callId });
  if (phoneCall.type !== "phoneCall") throw new Error(phoneCall.type);
  return phoneCall;
}

/**
 * Both are in the room when this returns, so the limit of 30 s for being apart is not running.
 */
async function talk() {
  const call = await ring();
  const caller = await enterRoom(call);
  const answer = await accept(call.id);
  return { call, answer, caller, callee: await enterRoom(answer) };
}

/**
 * Shortens updates to one word: the reason for a call that ended, otherwise the type without the
 * nine letters of "phoneCall", as in "Accepted" for "phoneCallAccepted".
 */
async function callNews(person: Person): Promise<string[]> {
  return (await person.news()).flatMap((update) => {
    if (update.type !== "updatePhoneCall") return [];
    const { phoneCall } = update;
    return phoneCall.type === "phoneCallDiscarded" ? phoneCall.reason.type : phoneCall.type.slice(9);
  });
}

/**
 * Pushes that belong to no call fall out through the empty list. The reversal puts the oldest
 * first, the order in which the tests list them.
 */
async function callPushes({ deviceId }: Person): Promise<string[]> {
  const pushes = await backend.pushes(deviceId);
  return pushes.flatMap(({ data }) => (data.callId && data.type) || []).reverse();
}

beforeEach(async () => {
  alice = await signUp(backend, "alice");
  [boris, clara] = await Promise.all([signUp(backend, "boris"), signUp(backend, "clara")]);
  await befriend(alice, boris);
  await Promise.all([register(alice), register(boris)]);
});

describe("the end of a call", () => {
  // The columns after the action are the updates both sides get, the pushes to the caller and the
  // pushes to the callee. The unanswered call jumps 61 s at once. Its caller has been out of the
  // room for longer than 30 s too, but the end of the ringing is tested first, so the reason is
  // "missed" and not "hangup".
  it.each<[string, (callId: string) => Promise<unknown>, string[], string[], string[]]>([
    ["given up", (id) => discard(alice, id), ["hangup"], [], ["call_cancelled"]],
    ["declined", (id) => discard(boris, id), ["busy"], ["call_rejected"], []],
    ["unanswered", () => backend.shiftClock(61_000), ["missed"], ["call_cancelled"], ["call_cancelled"]],
    [
      "hung up by both",
      (id) => accept(id).then(() => discard(alice, id).then(() => discard(boris, id))),
      ["Accepted", "hangup"],
      ["call_accepted"],
      ["call_ended"],
    ],
  ])("is told once to both sides when it is %s, and frees them", async (_, end, news, toCaller, toCallee) => {
    await end((await ring()).id);
    // Pushes may arrive a little later than the answer to the call that caused them.
    await vi.waitFor(
      async () => expect(await callPushes(boris)).toEqual(["incoming_call", ...toCallee]),
      5000,
    );
    expect(await callPushes(alice)).toEqual(toCaller);
    expect(await callNews(alice)).toEqual(news);
    // Only the callee's log gets the request. The caller learns of it from the answer.
    expect(await callNews(boris)).toEqual(["Requested", ...news]);
    // The other side calls back, which would give "busy" if either of the two were still held in
    // the ended call.
    expect((await request(boris, alice)).type).toBe("phoneCallWaiting");
  });

  it("comes when the callee blocks the caller", async () => {
    await ring();
    // Blocking during the ring counts as declining, so Alice reads "busy". Boris's own device
    // needs a cancel as well, as it is still ringing.
    await boris.call("contacts.block", { id: alice.asInput });
    expect([await callNews(alice), await callPushes(boris)]).toEqual([
      ["busy"],
      ["incoming_call", "call_cancelled"],
    ]);
  });

  it("withdraws the ring that still waits for a closed app, and tells a late device", async () => {
    const { id: callId } = await ring();
    await discard(alice, callId);
    // The app comes online only after the caller has given up. What is due goes out oldest first,
    // so a ring still waiting would arrive before the cancel and fail the next check.
    const socket = new WebSocket(`${backend.origin.replace("http", "ws")}/push?token=${boris.deviceId}`);
    onTestFinished(() => socket.terminate());
    expect(JSON.parse(String(await once(socket, "message").then(([frame]) => frame))).data.type).toBe(
      "call_cancelled",
    );
    // An ended call is kept for a day, so a late device hears that it is over and not that it is
    // unknown.
    expect((await boris.call("phone.receivedCall", { callId })).phoneCall.type).toBe("phoneCallDiscarded");
    await expect(accept(callId)).rejects.toMatchObject({ error: "CALL_ALREADY_DISCARDED" });
  });

  it("comes when one side has been out of the room for 30 s, and not for one who came back", async () => {
    const { call, answer, caller, callee } = await talk();
    callee.leave();
    await callee.closed;
    const again = await enterRoom(answer);
    // Far beyond 30 s, but the callee is back in the room, so nobody counts as missing.
    await backend.shiftClock(100_000);
    expect(await typeNow(call.id)).toBe("phoneCallAccepted");

    again.leave();
    // The server must have noticed the leaving before the clock moves, or the absence would start
    // only after the jump.
    await vi.waitFor(async () =>
      expect(await caller.heard()).toContainEqual({ type: "peerLeft", id: again.id }),
    );
    // Shifts count from the real time and not from the shift before: 131 s is 31 s after the 100 s
    // above, just over the limit.
    await backend.shiftClock(131_000);
    await caller.closed;
    expect((await caller.heard()).at(-1)).toEqual({ type: "ended" });
    expect(await typeNow(call.id)).toBe("phoneCallDiscarded");
  });

  // While it rings, only the caller is expected in the room. Accepting at 20 s does not restart
  // the count, so at 31 s the call ends all the same. Entering at 20 s clears it, and at 31 s the
  // ring itself has not run out.
  it.each<[string, (call: CallRoom & { id: string }) => Promise<unknown>, string]>([
    ["comes when it rings and the caller has been out for 30 s", async () => {}, "phoneCallDiscarded"],
    ["comes no later when it was accepted meanwhile", ({ id }) => accept(id), "phoneCallDiscarded"],
    ["does not come when the caller has entered the room meanwhile", enterRoom, "phoneCallRequested"],
  ])("%s", async (_, meanwhile, outcome) => {
    const call = await ring();
    // The 30 s start when the server first finds the caller absent. Noted now, the absence is 31 s
    // long at the end; noted at 20 s, it would be only 11 s.
    expect(await typeNow(call.id)).toBe("phoneCallRequested");
    await backend.shiftClock(20_000);
    await meanwhile(call);
    await backend.shiftClock(31_000);
    expect(await typeNow(call.id)).toBe(outcome);
  });

  it("comes at once when the device that talks signs out, and not when another does", async () => {
    const tablet = await addTablet(backend, boris);
    await talk();
    // The tablet belongs to Boris too, but another device took the call. The device is compared,
    // not the user.
    await tablet.call("auth.logOut");
    expect(await callNews(alice)).toEqual(["Accepted"]);
    await boris.call("auth.logOut");
    expect(await callNews(alice)).toContain("hangup");
  });

  it("is not brought by a restart of the server, however long that takes", async () => {
    const { call } = await talk();
    // Registered before the time is faked, so that a failure does not leave the wrong time to
    // later tests.
    onTestFinished(() => void vi.useRealTimers());
    // The server is away for 40 s, longer than the two may be apart. The count starts anew after a
    // restart, so the call goes on.
    await backend.restart(async () => void vi.setSystemTime(Date.now() + 40_000));
    expect((await boris.call("phone.receivedCall", { callId: call.id })).phoneCall.type).toBe(
      "phoneCallAccepted",
    );
    // The room was emptied by the restart, but the token given out before it still opens it.
    expect((await enterRoom(call)).id).toBeDefined();
    await discard(alice, call.id);
    expect((await request(boris, alice)).type).toBe("phoneCallWaiting");
  });
});

describe("placing a call", () => {
  it("rings once for a repeated request, and finds a ringing callee busy", async () => {
    await befriend(clara, boris);
    // A repeat is recognised by its `randomId` together with caller and callee. It gets the
    // running call back, with no second ring.
    const first = await request(alice, boris, "same");
    expect(await request(alice, boris, "same")).toEqual(first);
    expect(await request(clara, boris)).toMatchObject({
      type: "phoneCallDiscarded",
      reason: { type: "busy" },
    });
    expect(await callNews(boris)).toEqual(["Requested"]);
  });

  it("does not ring again for a repeated request that was declined meanwhile", async () => {
    const { id } = await request(alice, boris, "same");
    await discard(boris, id);
    // Here "busy" is how the first call ended, not a sign that Boris is in another one. The news
    // below show that he was not rung again.
    expect(await request(alice, boris, "same")).toMatchObject({
      type: "phoneCallDiscarded",
      reason: { type: "busy" },
    });
    expect(await callNews(boris)).toEqual(["Requested", "busy"]);
  });

  it("ends the call that a reload has taken from the device, so that it can call back at once", async () => {
    const { call, caller, callee } = await talk();
    callee.leave();
    // The request comes from the device that was in the old call, so the server hangs that call up
    // before it looks whether anybody is busy. Otherwise Boris would have to wait out the 30 s.
    expect((await request(boris, alice)).type).toBe("phoneCallWaiting");
    await caller.closed;
    // Hanging up a call that is already over is no error, as both sides may do it.
    expect((await discard(alice, call.id)).phoneCall.type).toBe("phoneCallDiscarded");
  });

  it("does not happen when nothing could ring", async () => {
    await befriend(alice, clara);
    // Clara is a friend, but has neither a push registration nor an open connection, so no call is
    // made. The connection below is enough by itself.
    expect((await request(alice, clara)).type).toBe("phoneCallDiscarded");
    await clara.connect();
    expect((await request(alice, clara)).type).toBe("phoneCallWaiting");
  });

  it("rings no more when one caller does it without end, and still does for others", async () => {
    await befriend(clara, boris);
    // These three use up the limit for Alice and Boris. The fourth is told "busy" although he is
    // free, while Clara's rings are counted apart.
    for (const _ of Array(3)) await discard(alice, (await ring()).id);
    expect(await request(alice, boris)).toMatchObject({ reason: { type: "busy" } });
    expect((await request(clara, boris)).type).toBe("phoneCallWaiting");
  });

  it("is refused to a stranger, to a blocked user and to oneself", async () => {
    await expect(request(clara, boris)).rejects.toMatchObject({ error: "CALL_NOT_ALLOWED" });
    await expect(request(alice, alice)).rejects.toMatchObject({ error: "CALL_PEER_INVALID" });
    // A block stops calls in both directions, so the one Boris sets also refuses Alice's request.
    await boris.call("contacts.block", { id: alice.asInput });
    await expect(request(alice, boris)).rejects.toMatchObject({ error: "CALL_NOT_ALLOWED" });
    expect(await callPushes(boris)).toEqual([]);
  });
});

it("stops the ring on the callee's other device, which can no longer take or end the call", async () => {
  const tablet = await addTablet(backend, boris);
  await register(tablet);
  await discard(boris, (await ring()).id);
  expect(await callPushes(tablet)).toEqual(["incoming_call", "call_cancelled"]);

  const { id: callId } = await ring();
  // Accepting twice from the same device gives the same answer, since the first may have been
  // lost. Only another device is refused.
  expect(await accept(callId)).toEqual(await accept(callId));
  // The first two pushes belong to the declined call. The news of the answer has to come before
  // the cancel, or the tablet could take the ring for a missed call.
  expect((await callPushes(tablet)).slice(2)).toEqual(["incoming_call", "call_accepted", "call_cancelled"]);
  await expect(tablet.call("phone.acceptCall", { callId })).rejects.toMatchObject({
    error: "CALL_ALREADY_ACCEPTED",
  });
  // The tablet did not take the call, so its hanging up changes nothing and it is told that the
  // call goes on.
  expect((await discard(tablet, callId)).phoneCall.type).toBe("phoneCallAccepted");
});

it("knows a call to nobody but its two sides, and lets only the callee answer", async () => {
  const { id: callId } = await ring();
  const hub = await clara.connect();
  // Alice is a side of the call and still may not accept it. She gets the same error as Clara, who
  // must not learn that the call exists.
  for (const attempt of [
    () => clara.call("phone.receivedCall", { callId }),
    () => clara.call("phone.acceptCall", { callId }),
    () => alice.call("phone.acceptCall", { callId }),
    () => discard(clara, callId),
    () => hub.invoke("WatchCall", callId),
    () => hub.invoke("SendCallReaction", { callId, emoji: "🔥", count: 1 }),
  ]) {
    await expect(attempt()).rejects.toMatchObject({ error: "CALL_NOT_FOUND" });
  }
});

it("passes a valid reaction to those who watch the call", async () => {
  const { id: callId } = await ring();
  const [sender, watcher] = await Promise.all([alice.connect(), boris.connect()]);
  // Only Boris watches, so the sender, who does not, hears nothing of her own reaction.
  await watcher.invoke("WatchCall", callId);
  await sender.invoke("SendCallReaction", { callId, emoji: "🔥", count: 10 });
  await expect(sender.invoke("SendCallReaction", { callId, emoji: "🔥", count: 1000 })).rejects.toThrow();
  await expect(sender.invoke("SendCallReaction", { callId, emoji: "💩", count: 1 })).rejects.toThrow();
  expect((await watcher.heard()).events).toEqual([
    { type: "callReaction", callId, ...alice.address, emoji: "🔥", count: 10 },
  ]);
  expect((await sender.heard()).events).toEqual([]);
});

describe("a call's room", () => {
  it("introduces its members by user id, passes signals on, and drops bad frames", async () => {
    const { caller, callee } = await talk();
    // The `from` is made up. The receiver is expected to see the real id of the sender's socket
    // instead.
    const signal = (data: unknown, to = caller.id) => ({ type: "signal", to, from: "forged", data });
    // Not JSON, no object, an unknown receiver, too long, and last a good one. Its arrival shows
    // that the bad frames did not cost the connection.
    for (const frame of [
      "{",
      "null",
      signal("lost", "nobody"),
      signal("x".repeat(70_000)),
      signal({ sdp: "s" }),
    ]) {
      callee.send(frame);
    }
    expect(await callee.heard()).toEqual([
      { type: "joined", id: callee.id, peers: [{ id: caller.id, name: alice.userId }], iceServers },
    ]);
    // The first frame is the caller's own "joined", which is skipped.
    expect((await caller.heard()).slice(1)).toEqual([
      { type: "peerJoined", peer: { id: callee.id, name: boris.userId } },
      { type: "signal", from: callee.id, data: { sdp: "s" } },
    ]);
  });

  it("refuses every token but its own, and that one too after the end", async () => {
    const old = await ring();
    await discard(alice, old.id);
    const call = await ring();
    const [header, payload = "", signature] = call.jitsiJwt.split(".");
    // Puts Boris's id into the payload but keeps the signature made for Alice's, so the two no
    // longer match.
    const asBoris = Buffer.from(payload, "base64url").toString().replace(alice.userId, boris.userId);
    const forged = [header, Buffer.from(asBoris).toString("base64url"), signature].join(".");
    const tokens = ["", forged, old.jitsiJwt, alice.tokens.accessToken];
    // The ended call comes with its own token. The others try to enter the running call with a
    // token that is empty, altered, from another call or meant for the API.
    for (const room of [old, ...tokens.map((jitsiJwt) => ({ ...call, jitsiJwt }))]) {
      const member = await enterRoom(room);
      expect([member.id, await member.closed]).toEqual([undefined, ROOM_REFUSED_CODE]);
    }
    // The reverse holds as well: a room token does not sign anybody in to the API.
    await expect(apiOf(backend, call.jitsiJwt)("updates.getState")).rejects.toMatchObject({ status: 401 });
  });

  it("ends the call when either side asks", async () => {
    const { caller, callee } = await talk();
    // This end comes through the room's socket and not as an API call, yet it reaches the caller's
    // update log in the same way.
    callee.send({ type: "end" });
    await caller.closed;
    expect(await callNews(alice)).toEqual(["Accepted", "hangup"]);
  });

  it("puts out whoever loses the session, for good", async () => {
    const { answer, caller, callee } = await talk();
    await boris.call("auth.logOut");
    expect(await callee.closed).toBe(ROOM_REFUSED_CODE);
    await caller.closed;
    // The room token was given out before the sign-out, and no longer lets its holder in.
    expect((await enterRoom(answer)).id).toBeUndefined();
  });
});
