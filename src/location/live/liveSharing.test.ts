/*
 * Runs live sharing end to end on a scripted phone: starting, posting, stopping, the exchange of
 * keys and the positions of others. The database, the server's API, the chat engine and the ids of
 * user and device are replaced, while the stores, the keys and the sealing are the real ones. The
 * modules keep their state between tests, so `beforeEach` signs out, resets the phone and signs in
 * under a new account before it scripts the server. Tests then break single parts, such as the
 * disk or the network, and look at the calls to the API, the phone's service, the store and the
 * disk.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { later } from "../../../tests/support/scriptedPhone";
import { draftConversationId } from "../../chatdata/conversations/draftConversation";
import { StayOverError } from "../../foundation/errors/stayOverError";
import { testPlatform } from "../../platform/testing";
import { setActiveAccount } from "../../session/account/accountScope";
import { beginStay } from "../../session/account/stay";
import { serverClock } from "../../session/serverClock";
import type { LiveStateShare } from "../../wire/location";
import { acceptRequestedLiveKey, answerLiveKeyRequest, requestLiveKey } from "./keyExchange";
import { liveKeyFor, newLiveKey, rememberLiveKey } from "./liveKeys";
import { useLiveLocationStore } from "./liveLocationStore";
import {
  handleLiveEvent,
  myLiveShares,
  reconcileLiveSharing,
  resetLiveLocationOnLogout,
  shareLiveLocation,
  stopLiveLocation,
  stopLiveOnBubbleDeleted,
} from "./liveSharing";
import { registerLiveLocationHandler } from "./locationBridge";
import { owedStops } from "./owedStops";
import { openSnapshot, sealSnapshot } from "./snapshots";

/**
 * Vitest moves `vi.mock` above the imports, so what its factories use has to be made in
 * `vi.hoisted`, or it would not exist yet.
 */
const { disk, api, engine } = vi.hoisted(() => ({
  disk: new Map<string, string>(),
  api: { share: vi.fn(), update: vi.fn(), stop: vi.fn(), getStates: vi.fn() },
  engine: { sendLiveLocationStart: vi.fn(), sendAddressedKeyEnvelope: vi.fn() },
}));

// Both functions look up `disk.get` and `disk.set` at each call, which lets a spy on the map break
// the storage in the middle of a test.
vi.mock("../../chatdata/db/forwarded", () => ({
  getKv: async (name: string) => disk.get(name) ?? null,
  setKv: async (name: string, text: string) => void disk.set(name, text),
}));
vi.mock("./liveLocationApi", () => ({ liveLocationApi: api }));
vi.mock("../../engine/chatEngine", () => engine);
// Everybody takes part except "stranger", whose request for a key has to go unanswered.
vi.mock("../../engine/participants", () => ({
  isActiveParticipant: (_: string, userId: string) => userId !== "stranger",
}));
vi.mock("../../session/account/myUserId", () => ({ myUserId: () => "me" }));
// Has to match the device id that `shareOf("me")` builds. Otherwise the served share would belong
// to another device of the user, and could not be stopped from here.
vi.mock("../../session/device/deviceId", () => ({ getOrCreateDeviceId: async () => "me-phone" }));

let accounts = 0;
const KEY = newLiveKey();
const HERE = { lat: 52.5, lon: 13.4, accuracy: 5 };

/**
 * Fetches the state anew each time, because the store replaces its `sessions` object and a kept
 * state would go stale.
 */
const store = () => useLiveLocationStore.getState();
/** By the server's clock. */
const inMinutes = (minutes: number) => new Date(serverClock.now() + minutes * 60_000).toISOString();
/**
 * Has neither a time nor a ciphertext, so the store opens it with `updatedAt` and `snapshot` both
 * null.
 */
const shareOf = (userId: string): LiveStateShare => ({
  userId,
  deviceId: `${userId}-phone`,
  until: inMinutes(30),
});
/**
 * Gives the same session "s" for whichever conversation is asked about.
 */
const serve = (...userIds: string[]) =>
  api.getStates.mockResolvedValue({ session: { sessionId: "s", shares: userIds.map(shareOf) } });

// The order matters. Signing out and in may call the API, and the mocks are reset after that, so
// that a test counts its own calls only.
beforeEach(async () => {
  // Only the date stands still. Real timers go on, so polling and waiting still work while `pass`
  // moves the clock.
  vi.useFakeTimers({ toFake: ["Date"] });
  await resetLiveLocationOnLogout({ notifyServer: false });
  testPlatform.reset();
  await signIn();
  // `mockReset` also drops scripted answers, which is why `share` and `getStates` get theirs after
  // this loop.
  for (const mock of [...Object.values(api), ...Object.values(engine)])
    mock.mockReset().mockResolvedValue(undefined);
  api.share.mockResolvedValue({ type: "liveLocation.sessionStarted", sessionId: "s", until: inMinutes(30) });
  serve("me");
  // Registered for each test, because the one about the notification's button puts a handler of
  // its own in this place.
  registerLiveLocationHandler(handleLiveEvent);
});
afterEach(() => vi.useRealTimers());

/**
 * Returns a function that mends the reading early. The reading is mended at the end of the test in
 * any case, so that a failed test does not spoil the next.
 */
function breakReading(): () => void {
  const reading = vi.spyOn(disk, "get").mockImplementation(() => {
    throw new Error("I/O error");
  });
  onTestFinished(() => reading.mockRestore());
  return () => reading.mockRestore();
}

/**
 * The error is called "first" because one test expects precisely the first failure to reach the
 * caller.
 */
function fillDisk(): void {
  const writing = vi.spyOn(disk, "set").mockImplementation(() => {
    throw new Error("first");
  });
  onTestFinished(() => writing.mockRestore());
}

/**
 * The counter goes up in the first call and is only read in the second, so both get the same name.
 * A new account per test keeps what was held for the last one out of the next.
 */
async function signIn(): Promise<void> {
  await setActiveAccount(`account${++accounts}`);
  beginStay(`account${accounts}`);
}

/**
 * Moves the date alone; no timer fires by it.
 */
const pass = (ms: number) => vi.setSystemTime(Date.now() + ms);

describe("the own share", () => {
  // The clock stands still between the two positions, so the second comes in the same millisecond
  // as the first and must not be posted.
  it("posts its first fix under the key that its message carries, and no second one too soon", async () => {
    await shareLiveLocation("chat", null, 30);
    await testPlatform.location.event({ type: "position", ...HERE });
    await testPlatform.location.event({ type: "position", ...HERE, lat: 53 });
    expect(api.update).toHaveBeenCalledOnce();
    // The key is the fourth argument of the start message. Opening the posted ciphertext with it
    // proves that the receivers of that message can read the position.
    const key = engine.sendLiveLocationStart.mock.lastCall?.[3];
    expect(await openSnapshot(key, api.update.mock.lastCall?.[1])).toMatchObject(HERE);
  });

  it("shows its sharer what was posted, and when", async () => {
    await shareLiveLocation("chat", null, 30);
    await testPlatform.location.event({ type: "position", ...HERE });
    expect(store().sessions.chat?.shares).toMatchObject([{ updatedAt: Date.now(), snapshot: HERE }]);
  });

  // With -60 the server is told to be an hour ahead of the phone. Without a conversion the end of
  // a 30-minute share would then lie 90 minutes away, and with 60 it would be over before it
  // began.
  it.each([-60, 60])("runs its time on a phone whose clock is %i minutes off", async (minutesOff) => {
    const setServerTime = (time: number) => serverClock.ask()(time);
    setServerTime(Date.now() - minutesOff * 60_000);
    // The server clock belongs to a module and outlives the test, so the difference has to be
    // taken back.
    onTestFinished(() => setServerTime(Date.now()));
    // The answers from `beforeEach` were reckoned with the old difference, so the end is worked
    // out again here, and once more by `serve`.
    api.share.mockResolvedValue({
      type: "liveLocation.sessionStarted",
      sessionId: "s",
      until: inMinutes(30),
    });
    serve("me");
    await shareLiveLocation("chat", null, 30);
    await testPlatform.location.event({ type: "position", ...HERE });
    expect(api.update).toHaveBeenCalledOnce();
    // The list holds the end in the phone's time: 30 minutes from its own now, whatever the
    // server's clock says.
    expect(await myLiveShares()).toMatchObject({ chat: { until: Date.now() + 30 * 60_000 } });
    expect(store().sessions.chat?.shares).toMatchObject([
      { until: Date.now() + 30 * 60_000, updatedAt: Date.now(), snapshot: HERE },
    ]);
  });

  // Each row breaks a different step after the server has already agreed to the share. By then a
  // mere error is not enough, since the others would go on seeing a sharer who never posts.
  it.each([
    ["its message", () => engine.sendLiveLocationStart.mockRejectedValue(new Error("first"))],
    [
      "the disk, for a share that joins,",
      () => {
        // A joined session replaces the started one from `beforeEach`, so this row covers the
        // other kind of answer.
        api.share.mockResolvedValue({
          type: "liveLocation.sessionJoined",
          sessionId: "s",
          until: inMinutes(30),
        });
        fillDisk();
      },
    ],
    [
      "the service",
      () =>
        testPlatform.native.set("GeoLocation", {
          updateLiveSharing: async () => false,
          startLiveSharing: () => Promise.reject(new Error("first")),
          stopLiveSharing() {},
        }),
    ],
  ])("is taken back from the server when %s fails", async (_, sabotage) => {
    sabotage();
    // The stop fails as well, but its "second" must not hide the error that caused it. It is tried
    // once, and the list of own shares ends up empty.
    api.stop.mockRejectedValue(new Error("second"));
    await expect(shareLiveLocation("chat", null, 30)).rejects.toThrow("first");
    expect([api.stop.mock.calls, await myLiveShares()]).toEqual([[["s"]], {}]);
  });

  // Nothing was shared in this test, so the list of own shares has no entry. The session id can
  // come only from the store, which has it from the server.
  it("can be stopped when only the server knows of it", async () => {
    await store().refresh("chat");
    await stopLiveLocation("chat");
    expect(api.stop).toHaveBeenCalledExactlyOnceWith("s");
  });

  it.each([
    ["the bar", () => stopLiveLocation("chat")],
    ["the notification", () => handleLiveEvent({ type: "stopAll" })],
  ])("is stopped by %s, and gone from the screen, offline and with a full disk too", async (_, stop) => {
    await shareLiveLocation("chat", null, 30);
    // The network goes only after the share has begun. With `getStates` failing too, the empty
    // screen cannot be owed to an answer from the server.
    for (const call of [api.stop, api.getStates]) call.mockRejectedValue(new Error("offline"));
    fillDisk();
    await stop();
    expect([testPlatform.location.sharing, api.stop.mock.calls]).toEqual([undefined, [["s"]]]);
    // The user was the only sharer, so taking the share away leaves no session at all.
    expect(store().sessions.chat).toBeUndefined();
  });

  // The reading breaks only after the share was started, so what is held in memory has to be
  // enough for stopping it.
  it("is stopped with all others when the list of the shares cannot be read any more", async () => {
    await shareLiveLocation("chat", null, 30);
    breakReading();
    await handleLiveEvent({ type: "stopAll" });
    expect([testPlatform.location.sharing, api.stop.mock.calls]).toEqual([undefined, [["s"]]]);
  });

  // The entry is written before the new sign-in and reading breaks after it, so the list has never
  // been read for this account when the share begins.
  it("of an earlier run stays in the list while that cannot be read, and can be stopped", async () => {
    const left = { chat: { sessionId: "s", until: Date.now() + 60_000 } };
    disk.set("liveMyShares", JSON.stringify(left));
    await signIn();
    const mendReading = breakReading();
    await expect(shareLiveLocation("other", null, 30)).rejects.toThrow("I/O error");
    await testPlatform.location.event({ type: "position", ...HERE });
    await store().refresh("chat");
    // Forgets the calls made up to here, so that the next check counts the stop of "chat" alone.
    api.stop.mockClear();
    await stopLiveLocation("chat");
    expect(api.stop.mock.calls).toEqual([["s"]]);
    mendReading();
    // Neither the failed start nor the stop may write over a list that could not be read, so the
    // entry is still there once reading works.
    expect(await myLiveShares()).toEqual(left);
  });

  it("does not begin any more when the user signs out before the server has answered", async () => {
    // Holds the server's answer back until the sign-out is under way. That is also why `signedOut`
    // is awaited only after the answer.
    const answer = later<object>();
    api.share.mockReturnValue(answer.promise);
    const sharing = shareLiveLocation("chat", null, 30);
    const signedOut = resetLiveLocationOnLogout();
    answer.resolve({ type: "liveLocation.sessionJoined", sessionId: "s", until: inMinutes(30) });
    await expect(sharing).rejects.toThrow(StayOverError);
    await signedOut;
    // The server has counted the share although the phone gave it up, so one stop must still go
    // out.
    expect([testPlatform.location.sharing, api.stop.mock.calls]).toEqual([undefined, [["s"]]]);
  });

  it("leaves the bar at once when it is stopped offline", async () => {
    serve("me", "anna");
    await shareLiveLocation("chat", null, 30);
    api.stop.mockRejectedValue(new Error("offline"));
    api.getStates.mockRejectedValue(new Error("offline"));
    await stopLiveLocation("chat");
    // Only the own share goes. Anna stays in the bar, although the server could not be asked
    // again.
    expect(store().sessions.chat?.shares.map(({ userId }) => userId)).toEqual(["anna"]);
  });

  // Only the first stop fails and remains owed. Both shares run in the same session "s", so
  // sending the owed stop later would end the new one. The single call counted is that first
  // attempt.
  it("does not end by a stop that is still owed to its session", async () => {
    await shareLiveLocation("chat", null, 30);
    api.stop.mockRejectedValueOnce(new Error("offline"));
    await stopLiveLocation("chat");
    await shareLiveLocation("chat", null, 30);
    owedStops.start()();
    await shareLiveLocation("other", null, 30);
    expect(api.stop).toHaveBeenCalledOnce();
  });

  // The first two bubbles differ in one point each, the sender and the session. Both have to match
  // before the share ends.
  it("ends with its own bubble only", async () => {
    await shareLiveLocation("chat", null, 30);
    await stopLiveOnBubbleDeleted({ conversationId: "chat", senderId: "other", sessionId: "s" });
    await stopLiveOnBubbleDeleted({ conversationId: "chat", senderId: "me", sessionId: "old" });
    expect(testPlatform.location.sharing).toBeDefined();
    await stopLiveOnBubbleDeleted({ conversationId: "chat", senderId: "me", sessionId: "s" });
    expect([testPlatform.location.sharing, api.stop.mock.calls]).toEqual([undefined, [["s"]]]);
  });

  // Both failures have status 400 and differ only in the code in the body, so the code has to
  // decide. A share that the server says is not ours ends, while a passing failure leaves it
  // running.
  it.each([
    ["LIVE_LOCATION_NOT_OWNER", false],
    ["INTERNAL", true],
  ])("after a post that fails with %s goes on: %s", async (error, goesOn) => {
    await shareLiveLocation("chat", null, 30);
    api.update.mockRejectedValue({ isAxiosError: true, response: { status: 400, data: { error } } });
    await testPlatform.location.event({ type: "position", ...HERE });
    expect(testPlatform.location.sharing !== undefined).toBe(goesOn);
  });

  // Going to the foreground is not enough in this test: the service starts with the
  // `reconcileLiveSharing` that follows.
  it("starts the service only in the foreground, and stops it when the time is over, even with a full disk", async () => {
    testPlatform.appState.set("background");
    await shareLiveLocation("chat", null, 30);
    expect(testPlatform.location.sharing).toBeUndefined();
    testPlatform.appState.set("active");
    await reconcileLiveSharing();
    expect(testPlatform.location.sharing).toBeDefined();
    // Exactly the length of the share, so its end counts as reached at this very millisecond.
    pass(30 * 60_000);
    fillDisk();
    await testPlatform.location.event({ type: "expired" });
    expect(testPlatform.location.sharing).toBeUndefined();
  });

  it("is kept fresh while the device stands still, until the notification's button stops it", async () => {
    // The timers are faked as well here, so that 40 seconds can pass at once.
    vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
    const times: unknown[] = [];
    // Only notes the events: a position by its time, anything else by its type. Nothing is posted.
    registerLiveLocationHandler(async (event) => void times.push("ts" in event ? event.ts : event.type));
    const start = Date.now();
    testPlatform.location.set(HERE);
    await shareLiveLocation("chat", null, 30);
    testPlatform.location.set({ ...HERE, lat: 53 });
    await vi.advanceTimersByTimeAsync(40_000);
    await testPlatform.notifications.press("live-location", "stopAll");
    // The positions come at 0, 5 and 35 seconds. Another 30 seconds would lead to 65, beyond the
    // 40 that pass, so the button is the next event.
    expect(times).toEqual([start, start + 5000, start + 35_000, "stopAll"]);
  });
});

describe("the key of a session", () => {
  // Anna shares and no key is held, so the store marks the key as missing. Without that mark
  // `requestLiveKey` would return at once.
  beforeEach(async () => {
    serve("anna");
    await store().refresh("chat");
  });

  // The first key comes unasked and is refused. Two requests in the same millisecond make one
  // message. After exactly 600,000 ms the request has lapsed, and a new one is allowed because the
  // 30 seconds are long over.
  it("is asked for once in a while, and taken only as the answer to that", async () => {
    expect(await acceptRequestedLiveKey("chat", "s", KEY)).toBe(false);
    await requestLiveKey("chat");
    await requestLiveKey("chat");
    expect(engine.sendAddressedKeyEnvelope).toHaveBeenCalledOnce();
    pass(600_000);
    expect(await acceptRequestedLiveKey("chat", "s", KEY)).toBe(false);
    await requestLiveKey("chat");
    expect(await acceptRequestedLiveKey("chat", "s", KEY)).toBe(true);
    // `keyMissing` is false because accepting the key also refreshes the session.
    expect([await liveKeyFor("chat", "s"), store().sessions.chat?.keyMissing]).toEqual([KEY, false]);
  });

  it("is given to participants only", async () => {
    // The kind "own" puts the key in place without asking which session is known.
    await rememberLiveKey("chat", "s", KEY, { kind: "own" });
    for (const userId of ["stranger", "boris"]) await answerLiveKeyRequest("chat", "s", userId, "device");
    expect(engine.sendAddressedKeyEnvelope.mock.calls.map(([, userId]) => userId)).toEqual(["boris"]);
  });
});

describe("the others' positions", () => {
  // `as const` keeps the event's type a literal, as the store's method requires. The time is taken
  // at each call, so a point made after `pass` is newer.
  const pointOfAnna = (ciphertext: string) =>
    ({
      type: "liveLocationPoint",
      conversationId: "chat",
      sessionId: "s",
      ...shareOf("anna"),
      updatedAt: inMinutes(0),
      ciphertext,
    }) as const;

  beforeEach(async () => {
    // The key has to be there before the refresh. A session marked as missing its key would have
    // its points applied without opening them.
    await rememberLiveKey("chat", "s", KEY, { kind: "own" });
    serve("anna", "boris");
    await store().refresh("chat");
  });

  it("stay with their sharer when the list changes under a point, outlast a bad point and are never stored", async () => {
    const session = store().sessions.chat!;
    // The point is sealed before `applyPoint` is called, and the call is not awaited. The order of
    // the shares is thus turned round while it waits for the key: Anna moves from place 0 to 1,
    // and a remembered index would give her position to Boris.
    const applied = store().applyPoint(pointOfAnna(await sealSnapshot(KEY, { ...HERE, ts: 1 })), "me-phone");
    useLiveLocationStore.setState({
      sessions: { chat: { ...session, shares: session.shares.toReversed() } },
    });
    await applied;
    pass(1000);
    // This point cannot be opened, so the last good position stays while its time moves on.
    await store().applyPoint(pointOfAnna("garbage"), "me-phone");

    expect(store().sessions.chat?.shares).toMatchObject([
      { userId: "boris", snapshot: null },
      { userId: "anna", snapshot: HERE, updatedAt: Date.now() },
    ]);
    await vi.waitFor(() => expect(disk.get("liveSessions")).toMatch(/"updatedAt":\d/));
    // Looks for the latitude of `HERE` in the stored text. The time of the position may be kept,
    // the position itself may not.
    expect(disk.get("liveSessions")).not.toContain("52.5");
  });

  it("do not come back by a read that a sign-out has overtaken", async () => {
    // Waits for the write from `beforeEach` to land, so that there is something on the disk which
    // a late read could bring back.
    await vi.waitFor(() => expect(disk.get("liveSessions")).toContain("anna"));
    await signIn();
    // Both reads are begun before `clear` and end after it. One is the server's answer and the
    // other the disk's, and neither may fill the store again.
    const late = [store().refresh("chat"), store().hydrate()];
    store().clear();
    await Promise.all(late);
    expect([store().sessions, disk.get("liveSessions")]).toEqual([{}, "{}"]);
  });
});

// A draft has an id that names the other user, and `learn` leaves it alone. The ordinary id shows
// that asking works otherwise.
it("the server is not asked about a chat that waits for its first message", () => {
  store().learn(draftConversationId("anna"));
  store().learn("new chat");
  expect(api.getStates).toHaveBeenCalledExactlyOnceWith("new chat");
});
