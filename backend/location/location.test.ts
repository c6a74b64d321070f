/*
 * Runs live location sharing among three people: alice and boris share a group, and carol stays
 * outside until a test adds her. The helpers read conversationId when they are called, so
 * assigning it anew points them all at another group. post and stop name the session "s", which
 * alice's first share opens, whatever id later sharers propose.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { addTablet, backendPerTest, befriend, type Person, signUp } from "../../tests/support/wireClient";

const backend = backendPerTest();

let alice: Person;
let boris: Person;
let carol: Person;
let conversationId: string;

const createGroup = async (randomId: string) =>
  (await alice.call("chat.createGroup", { randomId, title: "ours", userIds: [boris.asInput] }))
    .conversationId;

beforeEach(async () => {
  [alice, boris, carol] = await Promise.all([
    signUp(backend, "alice"),
    signUp(backend, "boris"),
    signUp(backend, "carol"),
  ]);
  await befriend(alice, boris);
  conversationId = await createGroup("first");
});

const share = (who: Person, newSessionId: string, periodMinutes = 30) =>
  who.call("liveLocation.share", { conversationId, periodMinutes, newSessionId });
const post = (who: Person, ciphertext = "sealed") =>
  who.call("liveLocation.update", { sessionId: "s", ciphertext });
const stop = (who: Person) => who.call("liveLocation.stop", { sessionId: "s" });
const sharers = async (who: Person) =>
  (await who.call("liveLocation.getStates", { conversationId })).session?.shares.map(
    ({ deviceId }) => deviceId,
  );
const wasTold = async (who: Person) => (await who.news()).some(({ type }) => type === "updateLiveLocation");
/**
 * Turns the outcome into a string, "ok" or the error code, so that several calls can be compared
 * in one list without a rejection ending the test.
 */
const refusal = (call: Promise<unknown>) =>
  call.then(
    () => "ok",
    ({ error }) => error,
  );

it("has one session that others join, that outlives a restart and ends with its last share", async () => {
  const started = await share(alice, "s");
  expect(started).toMatchObject({ type: "liveLocation.sessionStarted", sessionId: "s" });
  // The same proposal again, as after a lost answer, gets the same reply and opens no second
  // session.
  expect(await share(alice, "s")).toEqual(started);
  expect(await share(boris, "other")).toMatchObject({ type: "liveLocation.sessionJoined", sessionId: "s" });
  await backend.restart();

  await stop(alice);
  // A second stop is accepted and changes nothing.
  await stop(alice);
  expect(await sharers(alice)).toEqual([boris.deviceId]);
  await stop(boris);
  // Undefined means that there is no session at all, not one with an empty list.
  expect(await sharers(alice)).toBeUndefined();
  expect(await refusal(post(boris))).toBe("LIVE_LOCATION_EXPIRED");
});

it("lets a second device take a share over, which the first can then neither feed nor stop", async () => {
  const tablet = await addTablet(backend, alice);
  await share(alice, "s");
  await share(tablet, "other");
  // Raises no error, yet the share stays, since it now belongs to the tablet.
  await stop(alice);
  expect(await refusal(post(alice))).toBe("LIVE_LOCATION_NOT_OWNER");
  expect(await sharers(boris)).toEqual([tablet.deviceId]);
});

it("refuses outsiders, odd periods, long ciphertexts and an eleventh chat", async () => {
  await share(alice, "s");
  const calls = [
    share(carol, "x"),
    sharers(carol),
    stop(carol),
    post(carol),
    share(boris, "x", 45),
    post(alice, "x".repeat(1025)),
  ];
  // Results keep the order of the calls. carol's post names a session and not a chat, so she gets
  // the answer that an ended session would give.
  expect(await Promise.all(calls.map(refusal))).toEqual([
    "CHAT_NOT_PARTICIPANT",
    "CHAT_NOT_PARTICIPANT",
    "CHAT_NOT_PARTICIPANT",
    "LIVE_LOCATION_EXPIRED",
    "LIVE_LOCATION_PERIOD_INVALID",
    "INPUT_INVALID",
  ]);

  // The share above was the first chat, so the groups from 2 to 10 fill the ten and the eleventh
  // is refused.
  for (let chat = 2; chat <= 11; chat++) {
    conversationId = await createGroup(`group ${chat}`);
    expect(await refusal(share(alice, `s${chat}`))).toBe(chat <= 10 ? "ok" : "LIVE_LOCATION_CHATS_LIMIT");
  }
});

it("sends points to members only, and ends the share of one who leaves", async () => {
  const hub = await boris.connect();
  await hub.invoke("WatchConversation", conversationId);
  await share(alice, "s");
  await share(boris, "other");
  await post(alice, "before");
  await alice.call("chat.deleteParticipants", { conversationId, userIds: [boris.asInput] });
  await post(alice, "after");

  // toMatchObject also compares the length of an array, so this proves that "after" never reached
  // boris.
  expect((await hub.heard()).events).toMatchObject([{ type: "liveLocationPoint", ciphertext: "before" }]);
  // boris never stopped his share; removing him from the group ended it.
  expect(await sharers(alice)).toEqual([alice.deviceId]);
});

it("tells a newcomer of a running session, and everybody of its end", async () => {
  await share(alice, "s");
  await befriend(alice, carol);
  await alice.call("chat.addParticipants", { conversationId, userIds: [carol.asInput] });
  expect(await wasTold(carol)).toBe(true);

  // The access tokens run out with the share, so the log is read after the clock has been put back.
  const hub = await carol.connect();
  await hub.invoke("Subscribe", null, 100);
  // The spread copies the count, so that later nudges cannot move the figure they are compared
  // with.
  const { nudges } = { ...(await hub.heard()) };
  // One minute beyond the 30 that share asks for by default. Nobody calls stop, so the end has to
  // be noticed by the backend, and the test polls for the nudge.
  await backend.shiftClock(31 * 60_000);
  await vi.waitFor(() => expect(hub.heardSoFar.nudges).toBeGreaterThan(nudges), { timeout: 20_000 });
  await backend.shiftClock(0);
  expect([await wasTold(carol), await sharers(carol)]).toEqual([true, undefined]);
});
