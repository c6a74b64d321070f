/*
 * Drives calls as the app does, through updates, user events and the stores, and checks what
 * reaches the user, the server and the account's storage. A scripted server answers the requests
 * and a test platform records alerts, toasts and notifications. Each test gets a newly signed-in
 * phone, prepares the answers first, then causes events with applyPhoneCall, reportCall or
 * startOutgoingCall. Effects run asynchronously, so a test polls for a result or awaits
 * whenCallWorkDone before it looks at what they leave behind.
 */
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { later, ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";
import type { ScriptedAnswer } from "../../platform/testing";
import type { CallHistoryEntry } from "../state/historyEntries";

/**
 * The modules keep state of their own, such as the request queue and the owed hang-ups, so they
 * are imported when scriptedPhone calls this and not at the top. Their exports share one object,
 * in which a later module would replace an equal name of an earlier one.
 */
async function load() {
  return {
    ...(await import("../../routes/pendingNavigation")),
    ...(await import("../oneToOne/startOutgoingCall")),
    ...(await import("../state/callHistoryStore")),
    ...(await import("../state/callStore")),
    ...(await import("../state/callWork")),
    ...(await import("./callUpdates")),
    ...(await import("./owedHangUps")),
    ...(await import("./runner")),
  };
}

const ROOM = { roomId: "c", jitsiJwt: "token", jitsiServerUrl: "https://rooms.test" };
/**
 * The peer is the participant of a call placed here, but the admin of one that came in, from which
 * enter takes peerUserId. All of them share the id "c", because an answer counts only for the call
 * with its own id.
 */
const WAITING = { type: "phoneCallWaiting", id: "c", participantId: "boris", video: false, ...ROOM } as const;
const TAKEN = { type: "phoneCall", id: "c", adminId: "boris", video: false, ...ROOM } as const;
const discarded = (type: string) =>
  ok({ phoneCall: { type: "phoneCallDiscarded", id: "c", reason: { type } } });

/**
 * Replaced before each test, so the helpers below read it anew at every call.
 */
let phone: Awaited<ReturnType<typeof scriptedPhone<Awaited<ReturnType<typeof load>>>>>;
const calls = () => phone.useCallStore.getState();
const history = () =>
  phone.useCallHistoryStore.getState().entries.map(({ callId, status }) => `${callId} ${status}`);
const alerts = () => phone.testPlatform.alerts.shown.map(({ message }) => message);
/**
 * Counts requests, not successes: one that was refused or never answered is in the list too.
 */
const discards = () => phone.server.calls("phone.discardCall").map(({ data }) => data);
/**
 * Dialling ends with "placed" or "notPlaced". A failed attempt has by then hung up and shown its
 * own alert, since place does both before it returns the event.
 */
const isIdle = () => expect.poll(() => calls().dialling).toBeNull();

/**
 * Rings as an update does, which sends no acknowledgement to the server. With agoMs the request
 * lies in the past, so the ring may already be over when it is heard.
 */
function requested({ agoMs = 0, id = "c", video = false } = {}): void {
  const date = new Date(Date.now() - agoMs).toISOString();
  phone.applyPhoneCall({ type: "phoneCallRequested", id, adminId: "boris", video, date });
}

/**
 * Coming back to the app is what makes it try again to read and store the history.
 */
async function userReturns(): Promise<void> {
  phone.testPlatform.appState.set("background");
  phone.testPlatform.appState.set("active");
  await phone.whenCallWorkDone();
}

// The history is not read here, because some tests must first store one or break the storage.
beforeEach(async () => {
  phone = await scriptedPhone({ load });
  await phone.signIn();
});

describe("placing a call", () => {
  beforeEach(() => phone.readCallHistory());

  it("shows it under the name that stands for none", async () => {
    phone.server.on("phone.requestCall", ok({ phoneCall: WAITING }));
    phone.startOutgoingCall("boris", "", false);
    await isIdle();
    expect(calls().activeCall).toEqual({ ...WAITING, peerName: "Без имени", peerUserId: "boris" });
    expect(phone.testPlatform.ongoingCall.shown).toMatchObject({ title: "Без имени", micAvailable: false });
  });

  // The number is how many hang-ups the server must get. A busy callee's call is already over and
  // a failure names no call, so both need none. The other two answers carry an id, and without a
  // hang-up the callee's phone would ring for a call that cannot be shown here.
  it.each<[string, ScriptedAnswer, RegExp, number]>([
    ["a busy callee", discarded("busy"), /недоступен/, 0],
    ["a call in another state", ok({ phoneCall: TAKEN }), /Не удалось начать/, 1],
    ["an answer from the future", ok({ phoneCall: { type: "phoneCallHologram", id: "c" } }), /Обновите/, 1],
    ["a failure", refusal(400, "SOMETHING"), /Не удалось начать/, 0],
  ])("tells of %s, and leaves nothing behind", async (_, answer, text, hangUps) => {
    phone.server.on("phone.requestCall", answer);
    phone.startOutgoingCall("boris", "Boris", false);
    await isIdle();
    expect(alerts()).toEqual([expect.stringMatching(text)]);
    expect(discards()).toEqual(
      Array(hangUps).fill({ callId: "c", reason: { type: "hangup" }, duration: null }),
    );
    expect([calls().activeCall, history(), phone.testPlatform.ongoingCall.shown]).toEqual([
      null,
      [],
      undefined,
    ]);
  });

  // The first request is still open when its dialling is taken back, so the second waits in the
  // queue. Once the answer "c" comes, nobody wants that call: it is hung up without an alert, and
  // only "second" becomes active.
  it("can be taken back and tried again while the server is slow, which hears of the second only afterwards", async () => {
    const first = later<ScriptedAnswer>();
    phone.server.on("phone.requestCall", first.promise, ok({ phoneCall: { ...WAITING, id: "second" } }));
    phone.startOutgoingCall("boris", "Boris", false);
    await expect.poll(() => phone.server.calls("phone.requestCall")).toHaveLength(1);
    phone.takeBackCall();
    expect([calls().dialling, phone.testPlatform.ongoingCall.shown]).toEqual([null, undefined]);

    phone.startOutgoingCall("boris", "Boris", false);
    await expect.poll(() => phone.testPlatform.ongoingCall.shown).toBeDefined();
    // That no request is sent can only be seen by letting time pass; a poll would be content at
    // once. The notification above shows that the second attempt has got as far as the queue.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(phone.server.calls("phone.requestCall")).toHaveLength(1);
    first.resolve(ok({ phoneCall: WAITING }));
    await expect.poll(() => calls().activeCall?.id).toBe("second");
    expect([discards(), alerts()]).toEqual([[expect.objectContaining({ callId: "c" })], []]);
  });

  it("asks nothing of the server while the camera of a video call is blocked", async () => {
    phone.testPlatform.permissions.set("CAMERA", "blocked");
    phone.startOutgoingCall("boris", "Boris", true);
    await isIdle();
    expect(alerts()).toEqual([expect.stringMatching(/камеру и микрофон/)]);
    // The system no longer asks for a blocked permission, so only the microphone is asked for.
    expect(phone.testPlatform.permissions.asked).toEqual(["RECORD_AUDIO"]);
    expect(phone.server.calls("phone.requestCall")).toEqual([]);
  });
});

describe("accepting a call", () => {
  beforeEach(() => phone.readCallHistory());

  it("with video needs no camera", async () => {
    phone.testPlatform.permissions.set("CAMERA", "unavailable");
    phone.server.on("phone.acceptCall", ok({ phoneCall: { ...TAKEN, video: true } }));
    requested({ video: true });
    phone.reportCall({ type: "accepted", callId: "c" });
    await expect.poll(() => calls().activeCall).toMatchObject({ id: "c", video: true });
  });

  it("leaves one that ended meanwhile", async () => {
    const answer = later<ScriptedAnswer>();
    phone.server.on("phone.acceptCall", answer.promise);
    requested();
    phone.reportCall({ type: "accepted", callId: "c" });
    // The end must fall between the request and its answer. It clears the incoming call, so enter
    // finds none when the answer arrives and hangs up instead of starting a talk.
    await expect.poll(() => phone.server.calls("phone.acceptCall")).toHaveLength(1);
    phone.reportCall({ type: "ended", callId: "c", reason: "hangup" });
    answer.resolve(ok({ phoneCall: TAKEN }));
    await expect.poll(discards).toHaveLength(1);
    expect([calls().activeCall, phone.testPlatform.ongoingCall.shown, alerts()]).toEqual([
      null,
      undefined,
      [],
    ]);
  });

  // An accepted call was taken by another device, so the history says "answered". For a discarded
  // one the reason is still to come, and the entry stays "ringing" until an "ended" event settles
  // it. Any other failure counts as missed and is told by an alert, not a toast.
  it.each([
    ["CALL_ALREADY_ACCEPTED", ["Звонок уже завершён"], [], "c answered"],
    ["CALL_ALREADY_DISCARDED", ["Звонок уже завершён"], [], "c ringing"],
    ["INTERNAL", [], ["Не удалось принять звонок"], "c missed"],
  ])("stops the ring on %s", async (code, toasts, alerted, entry) => {
    phone.server.on("phone.acceptCall", refusal(400, code));
    requested();
    phone.reportCall({ type: "accepted", callId: "c" });
    await expect.poll(() => calls().incomingCall).toBeNull();
    expect([phone.testPlatform.toasts, alerts(), history()]).toEqual([toasts, alerted, [entry]]);
  });
});

// A talk hung up at once lasts 0 seconds, which must not turn into null. Its debt reads "c 0", and
// the text "0" is truthy, so the length is sent as the number 0. The debt of a decline is just
// "c".
it.each([
  ["a decline", null],
  ["the end of a talk, with its length,", 0],
])("tells the server of %s as soon as it can be reached again", async (_, duration) => {
  await phone.readCallHistory();
  // Starts at once, and what start returns is called when the test is over.
  onTestFinished(phone.owedHangUps.start());
  phone.server.on("phone.acceptCall", ok({ phoneCall: TAKEN }));
  phone.server.on("phone.discardCall", refusal(503, "DOWN"), ok());
  requested();
  if (duration === null) phone.reportCall({ type: "declined", callId: "c" });
  else {
    phone.reportCall({ type: "accepted", callId: "c" });
    await expect.poll(() => calls().activeCall).not.toBeNull();
    phone.reportCall({ type: "peerCame", callId: "c" });
    phone.reportCall({ type: "hungUp", callId: "c" });
  }
  await expect.poll(discards).not.toEqual([]);
  // The refused attempt must be finished before the app comes back, since the return is to cause
  // the second one.
  await phone.whenCallWorkDone();
  phone.testPlatform.appState.set("background");
  phone.testPlatform.appState.set("active");
  const hangUp = { callId: "c", reason: { type: "hangup" }, duration };
  await expect.poll(discards).toEqual([hangUp, hangUp]);
});

// Debts are paid one after another, and the first answer never comes. Only the deadline in the
// handler lets the second decline through.
it("tells the server of a decline while the answer to an earlier hang-up is lost", async () => {
  await phone.readCallHistory();
  phone.server.on("phone.discardCall", later<ScriptedAnswer>().promise, ok());
  for (const id of ["c", "next"]) {
    requested({ id });
    phone.reportCall({ type: "declined", callId: id });
  }
  await vi.waitFor(() => expect(discards()).toContainEqual(expect.objectContaining({ callId: "next" })));
});

it("leaves one notification of a missed call, which a look at the history removes", async () => {
  // One live map, changed in place, so the later expectations see what is added and removed.
  const { shown } = phone.testPlatform.notifications;
  requested();
  phone.applyPhoneCall({ type: "phoneCallDiscarded", id: "c", reason: { type: "hangup" } });
  await phone.whenCallWorkDone();
  expect([...shown.values()]).toMatchObject([{ id: "missed-c", body: "Вы пропустили звонок" }]);
  phone.useCallHistoryStore.getState().markSeen();
  await phone.whenCallWorkDone();
  expect(shown.size).toBe(0);
});

// The day-old ring is heard after "new" but keeps the time of its request, so it is listed below
// it. Being late, it is announced only when nobody looks at the app, as the history shows it
// anyway.
it.each([
  ["active", []],
  ["background", ["missed-c"]],
] as const)(
  "keeps the time of a call that was missed a day ago, and announces it in the %s app as %j",
  async (state, notices) => {
    const dayAgo = Date.now() - 86_400_000;
    await phone.readCallHistory();
    phone.testPlatform.appState.set(state);
    requested({ id: "new" });
    requested({ agoMs: 86_400_000 });
    phone.applyPhoneCall({ type: "phoneCallDiscarded", id: "c", reason: { type: "missed" } });
    await phone.whenCallWorkDone();
    expect(history()).toEqual(["new ringing", "c missed"]);
    // An entry that is not there counts as 0 and fails this check by decades.
    expect(Math.abs((phone.historyEntryOf("c")?.startedAt ?? 0) - dayAgo)).toBeLessThan(5000);
    expect([...phone.testPlatform.notifications.shown.keys()]).toEqual(notices);
  },
);

// After 66 seconds the ring is over and counts as heard late. Only then, and only with the reason
// "missed", does end offer the background setup; a caller who hung up would not lead there.
it("leads to the phone's background settings when a call came late and rang out", async () => {
  phone.testPlatform.device.set({ manufacturer: "Xiaomi" });
  phone.testPlatform.native.set("VendorPermissions", { isIgnoringBatteryOptimizations: async () => false });
  requested({ agoMs: 66_000 });
  phone.applyPhoneCall({ type: "phoneCallDiscarded", id: "c", reason: { type: "missed" } });
  await phone.whenCallWorkDone();
  expect(phone.usePendingNavStore.getState().target).toEqual({ kind: "missedWake", callerId: "boris" });
});

describe("the stored history", () => {
  // Rings since just now unless the changes say otherwise, so a restart can still take it for a
  // live call.
  const entry = (callId: string, changes: Partial<CallHistoryEntry> = {}): CallHistoryEntry => ({
    callId,
    peerUserId: "boris",
    peerDisplayName: "Boris",
    direction: "incoming",
    status: "ringing",
    startedAt: Date.now(),
    ...changes,
  });
  const store = (...entries: unknown[]) => phone.setAccountItem("callHistory", JSON.stringify(entries));

  // Reads the storage and not the store in memory. Saving is part of the call work, so that must
  // be done first.
  async function stored(): Promise<string[]> {
    await phone.whenCallWorkDone();
    const entries: CallHistoryEntry[] = JSON.parse((await phone.getAccountItem("callHistory")) ?? "[]");
    return entries.map(({ callId, status }) => `${callId} ${status}`);
  }

  it.each<[string, ScriptedAnswer, boolean, string[]]>([
    [
      "rings on when it still rings",
      ok({ phoneCall: { type: "phoneCallRequested", id: "c" } }),
      true,
      ["c ringing"],
    ],
    ["rings on when the server cannot be asked", refusal(500, "INTERNAL"), true, ["c ringing"]],
    ["was declined elsewhere meanwhile", discarded("busy"), false, ["c rejected"]],
    [
      "was taken elsewhere meanwhile",
      ok({ phoneCall: { type: "phoneCallAccepted", id: "c" } }),
      false,
      ["c answered"],
    ],
  ])("has a call that rang when the app was closed, which %s", async (_, answer, rings, outcome) => {
    // Must be set before the history is read, because reading it makes the app ask about the ring.
    // When the server cannot be asked, there is no news, and the ring goes on.
    phone.server.on("phone.receivedCall", answer);
    await store(entry("c"));
    await phone.readCallHistory();
    expect(await stored()).toEqual(outcome);
    expect(calls().incomingCall !== null).toBe(rings);
  });

  it("is not overwritten by what happens before it has been read", async () => {
    await store(entry("old", { status: "rejected" }));
    // The ring comes before anything has been read. Saving it alone would wipe out "old".
    requested();
    expect(await stored()).toEqual(["c ringing", "old rejected"]);
  });

  // In turn: no JSON, JSON that is no list, and a list whose item is no entry.
  it.each(["{", '{"a":1}', "[null]"])("is empty when it reads %s", async (text) => {
    await phone.setAccountItem("callHistory", text);
    await phone.readCallHistory();
    expect(history()).toEqual([]);
  });

  it.each([
    [["old rejected"], [entry("old", { status: "rejected" })]],
    [[], []],
  ])(
    "that holds %j does not hold back a ring when it cannot be read, and joins the later calls once it can",
    async (old, left) => {
      await store(...left);
      phone.testPlatform.kv.fail(new Error("broken"));
      requested();
      await phone.whenCallWorkDone();
      phone.testPlatform.kv.fail(null);
      phone.reportCall({ type: "declined", callId: "c" });
      // Memory knows of the decline, but the storage works again and still holds only the old
      // list. While that has not been read, writing would destroy it, so the new call waits for
      // the user's return.
      expect([history(), await stored()]).toEqual([["c rejected"], old]);
      await userReturns();
      expect(await stored()).toEqual(["c rejected", ...old]);

      // This time the history has been read and only the saving fails. The next return must make
      // up for it.
      phone.testPlatform.kv.fail(new Error("broken"));
      requested({ id: "new" });
      await phone.whenCallWorkDone();
      phone.testPlatform.kv.fail(null);
      await userReturns();
      expect(await stored()).toEqual(["new ringing", "c rejected", ...old]);
    },
  );

  it("keeps a talk that a sign-out ends, and stays out of the next account", async () => {
    await store(entry("old", { status: "rejected" }));
    phone.server.on("phone.requestCall", ok({ phoneCall: WAITING }));
    phone.startOutgoingCall("boris", "Boris", false);
    await expect.poll(() => calls().activeCall).not.toBeNull();
    phone.reportCall({ type: "peerCame", callId: "c" });

    // Lets the sign-out end the calls of the account, so it must be bound before clearAuth.
    phone.bindSessionPorts({ leaveAccountCalls: phone.leaveAccountCalls });
    await phone.auth().clearAuth();
    phone.reportCall({ type: "hungUp", callId: "c" });
    expect(calls().activeCall).toBeNull();

    await phone.signIn("vera");
    // The same id as in the first account: if the two histories mixed, "c" would not be "ringing"
    // here and "answered" there.
    requested();
    expect(await stored()).toEqual(["c ringing"]);
    await phone.auth().clearAuth();
    await phone.signIn("anna");
    expect(await stored()).toEqual(["c answered", "old rejected"]);
    // The length is not among what stored returns. The peer had come just before the sign-out,
    // hence 0 seconds.
    expect(await phone.getAccountItem("callHistory")).toContain('"durationSec":0');
  });
});
