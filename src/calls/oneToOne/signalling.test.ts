/*
 * Runs the signalling of one-to-one calls against a scripted server and a test platform: placing,
 * accepting, ending, and replays from the update log. Each test gets a freshly signed-in phone,
 * scripts the server's answers or applies updates, and then reads the stores, alerts,
 * notifications and recorded requests. Nearly all cases share the call id "c", so that pushes,
 * updates and answers meet on the same call.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { later, ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";
import type { ScriptedAnswer } from "../../platform/testing";
import type { CallEnding } from "./endCall";

/**
 * These modules are imported when the function runs, not at the top of the file. Only types come
 * from a static import of the call code, and tests reach the rest through the phone object.
 */
async function load() {
  return {
    ...(await import("../../engine/updates/account/phoneCallUpdates")),
    ...(await import("../../routes/pendingNavigation")),
    ...(await import("../state/callHistoryStore")),
    ...(await import("../state/callStore")),
    ...(await import("../state/callWork")),
    ...(await import("./answerCall")),
    ...(await import("./callUpdates")),
    ...(await import("./endCall")),
    ...(await import("./startOutgoingCall")),
    ...(await import("../../engine/updates/ports")),
  };
}

const ROOM = { roomId: "c", jitsiJwt: "token", jitsiServerUrl: "https://rooms.test" };
const WAITING = { type: "phoneCallWaiting", id: "c", participantId: "boris", video: false, ...ROOM } as const;
const TAKEN = { type: "phoneCall", id: "c", adminId: "boris", video: false, ...ROOM } as const;
const RECORD = { callId: "c", callerId: "boris", callerName: "", video: false };

let phone: Awaited<ReturnType<typeof scriptedPhone<Awaited<ReturnType<typeof load>>>>>;
/**
 * The helpers are functions because the phone is replaced before each test. A value read once here
 * would belong to an earlier phone, or to none.
 */
const calls = () => phone.useCallStore.getState();
const status = () => phone.historyEntryOf("c")?.status;
const alerts = () => phone.testPlatform.alerts.shown.map(({ message }) => message);
const discards = () => phone.server.calls("phone.discardCall").map(({ data }) => data);

/**
 * The age moves the call's date into the past, which decides whether it still rings. With 0 it has
 * just begun.
 */
function requested(agoMs = 0): void {
  const date = new Date(Date.now() - agoMs).toISOString();
  phone.applyPhoneCall({ type: "phoneCallRequested", id: "c", adminId: "boris", video: false, date });
}

beforeEach(async () => {
  phone = await scriptedPhone({ load });
  await phone.signIn();
  await phone.useCallHistoryStore.getState().hydrate();
  // Only the calls port is replaced, and the other ports keep what they had. From here on, an
  // applied phone call update reaches the real call handlers.
  phone.bindUpdatesPorts({ ...phone.updatesPorts, calls: phone.callUpdates });
});

describe("placing a call", () => {
  it("makes it the active one, once for a double press", async () => {
    phone.server.on("phone.requestCall", ok({ phoneCall: WAITING }));
    // Both presses start before either has an answer, so the second must be stopped by state that
    // the first sets at once, not by the active call.
    await Promise.all([
      phone.startOutgoingCall("boris", "", false),
      phone.startOutgoingCall("boris", "", false),
    ]);
    expect(phone.server.calls("phone.requestCall")).toHaveLength(1);
    expect(calls().activeCall).toEqual({ ...WAITING, peerName: "Без имени", peerUserId: "boris" });
    expect(phone.historyEntryOf("c")).toMatchObject({ status: "ringing", direction: "outgoing" });
    expect(phone.testPlatform.ongoingCall.shown).toMatchObject({ title: "Без имени", micAvailable: false });
  });

  // The columns are the answer, the alert and the number of discards sent. A discard goes out only
  // when the answer names a call that may still be alive. A discarded call needs none, and a
  // refusal names no call.
  it.each<[string, ScriptedAnswer, RegExp, number]>([
    ["a busy callee", ok({ phoneCall: { type: "phoneCallDiscarded", id: "c" } }), /недоступен/, 0],
    ["a call in another state", ok({ phoneCall: TAKEN }), /Не удалось начать/, 1],
    ["an answer from the future", ok({ phoneCall: { type: "phoneCallHologram", id: "c" } }), /Обновите/, 1],
    ["a failure", refusal(400, "SOMETHING"), /Не удалось начать/, 0],
  ])("tells of %s, and leaves nothing behind", async (_, answer, text, discarded) => {
    phone.server.on("phone.requestCall", answer);
    await phone.startOutgoingCall("boris", "Boris", false);
    expect(alerts()).toEqual([expect.stringMatching(text)]);
    expect(discards()).toEqual(
      Array(discarded).fill({ callId: "c", reason: { type: "hangup" }, duration: null }),
    );
    expect([calls().activeCall, status(), phone.testPlatform.ongoingCall.shown]).toEqual([
      null,
      undefined,
      undefined,
    ]);
  });

  it("does not call the callee unavailable whose own call has come first", async () => {
    // The peer's call arrives while the request is still open, and the busy answer is for another
    // id, "d". The incoming call must survive and no alert may cover it.
    phone.server.on("phone.requestCall", () => {
      calls().setIncomingCall(RECORD);
      return ok({ phoneCall: { type: "phoneCallDiscarded", id: "d", reason: { type: "busy" } } });
    });
    await phone.startOutgoingCall("boris", "Boris", false);
    expect([alerts(), calls().incomingCall]).toEqual([[], RECORD]);
  });

  it("asks nothing of the server while the camera of a video call is blocked", async () => {
    phone.testPlatform.permissions.set("CAMERA", "blocked");
    await phone.startOutgoingCall("boris", "Boris", true);
    expect(alerts()).toEqual([expect.stringMatching(/камеру и микрофон/)]);
    // The blocked camera brings up no prompt, while the microphone is still asked for. The alert
    // comes before any request, so the callee's phone never rings.
    expect(phone.testPlatform.permissions.asked).toEqual(["RECORD_AUDIO"]);
    expect(phone.server.calls("phone.requestCall")).toEqual([]);
  });
});

describe("accepting a call", () => {
  // Opens a gap between the request and its answer. The first promise settles when the server has
  // been asked, then the given step runs, and only then does the answer arrive. Without that wait
  // the step could run before the request was sent.
  async function acceptWhile(meanwhile: () => void): Promise<void> {
    const asked = later();
    const answer = later<ScriptedAnswer>();
    phone.server.on("phone.acceptCall", () => {
      asked.resolve();
      return answer.promise;
    });
    requested();
    const accepting = phone.acceptIncomingCall(RECORD);
    await asked.promise;
    meanwhile();
    answer.resolve(ok({ phoneCall: TAKEN }));
    await accepting;
  }

  it("enters it even when the update of the acceptance overtakes the answer", async () => {
    // The update alone would mean that another device took the call, as in the later test of the
    // update log. Here this device is in the middle of accepting, so it must still enter.
    await acceptWhile(() => phone.applyPhoneCall({ type: "phoneCallAccepted", id: "c" }));
    expect(calls()).toMatchObject({ incomingCall: null, activeCall: { id: "c", peerUserId: "boris" } });
    expect(status()).toBe("answered");
  });

  it("stays out of one that ended meanwhile", async () => {
    await acceptWhile(() => phone.endCallLocally("c", { source: "test" }));
    // The server has accepted a call that is over on this device, so a discard must follow. It is
    // polled for, since it may still be on its way when the accepting ends.
    await expect.poll(discards).toHaveLength(1);
    expect([calls().activeCall, phone.testPlatform.ongoingCall.shown, alerts()]).toEqual([
      null,
      undefined,
      [],
    ]);
  });

  // A call that is already over gets a passing toast, and any other failure an alert. The ring
  // stops in both cases.
  it.each([
    ["CALL_ALREADY_DISCARDED", ["Звонок уже завершён"], []],
    ["INTERNAL", [], ["Не удалось принять звонок"]],
  ])("stops the ring on %s", async (code, toasts, alerted) => {
    phone.server.on("phone.acceptCall", refusal(400, code));
    requested();
    await phone.acceptIncomingCall(RECORD);
    expect([calls().incomingCall, phone.testPlatform.toasts, alerts()]).toEqual([null, toasts, alerted]);
  });
});

describe("the end of a ringing call", () => {
  it("is recorded by the first rule that fits", () => {
    // The order of the rules shows in the pairs. A reason of "missed" or "busy" wins over the push
    // type, but "hangup" gives way to it: with "call_rejected" the call is rejected, and without a
    // push an outgoing one is cancelled.
    const cases: ["incoming" | "outgoing", Omit<CallEnding, "source">, string][] = [
      ["outgoing", { reason: "missed", pushType: "call_rejected" }, "missed"],
      ["incoming", { reason: "busy", pushType: "call_cancelled" }, "rejected"],
      ["outgoing", { reason: "hangup", pushType: "call_rejected" }, "rejected"],
      ["outgoing", { pushType: "call_cancelled" }, "missed"],
      ["incoming", { pushType: "call_ended" }, "missed"],
      ["outgoing", { reason: "hangup" }, "cancelled"],
    ];
    const recorded = cases.map(([direction, ending], index) => {
      // Each case has an id of its own, as a settled entry would affect the next case.
      const callId = `c${index}`;
      phone.useCallHistoryStore
        .getState()
        .upsertRinging({ callId, peerUserId: "", peerDisplayName: "", direction });
      phone.endCallLocally(callId, { ...ending, source: "test" });
      // The result has the shape of the table, so one comparison covers every case and a failure
      // shows the whole row.
      return [direction, ending, phone.historyEntryOf(callId)?.status];
    });
    expect(recorded).toEqual(cases);
  });

  it("leaves one notification, which a look at the history removes, and spares a running call", async () => {
    const { shown } = phone.testPlatform.notifications;
    requested();
    // Another call is active while "c" rings. Ending "c" must clear only the ring and leave the
    // active call without a request to end.
    phone.useCallStore.setState({ activeCall: { ...WAITING, id: "other", peerName: "", peerUserId: "" } });
    phone.endCallLocally("c", { reason: "hangup", source: "test" });
    await phone.whenCallWorkDone();
    expect([...shown.values()]).toMatchObject([{ id: "missed-c", body: "Вы пропустили звонок" }]);
    expect(calls()).toMatchObject({ incomingCall: null, activeCall: { id: "other" }, endRequested: false });

    phone.useCallHistoryStore.getState().markSeen();
    await phone.whenCallWorkDone();
    // The same call ends a second time after the history was seen. It must not bring the
    // notification back.
    phone.endCallLocally("c", { reason: "hangup", source: "test" });
    await phone.whenCallWorkDone();
    expect(shown.size).toBe(0);
  });
});

describe("a call in the update log", () => {
  it("does not ring again after its pushes have settled it", () => {
    requested();
    phone.declineIncomingCall("c");
    // The log delivers the request again after the call was declined. The settled history entry
    // must win, or the phone would ring for a dead call.
    requested();
    expect([calls().incomingCall, status()]).toEqual([null, "rejected"]);
  });

  it("stops ringing when another device takes it", () => {
    requested();
    phone.applyPhoneCall({ type: "phoneCallAccepted", id: "c" });
    expect([calls().incomingCall, status()]).toEqual([null, "answered"]);
  });

  it("is only recorded when it comes late, and then leads to the phone's background settings", async () => {
    phone.testPlatform.device.set({ manufacturer: "Xiaomi" });
    phone.testPlatform.native.set("VendorPermissions", { isIgnoringBatteryOptimizations: async () => false });
    // At 66 seconds old the request is past the ring timeout, so it enters the history without
    // ringing. The caller is remembered by call id for the ending below.
    requested(66_000);
    expect([calls().incomingCall, status()]).toEqual([null, "ringing"]);
    // Only the reason "missed" leads to the settings. Any other ending forgets the caller and sets
    // no target.
    phone.applyPhoneCall({ type: "phoneCallDiscarded", id: "c", reason: { type: "missed" } });
    // The check for the prompt is asynchronous, so the target is set only after the update has
    // returned.
    await phone.whenCallWorkDone();
    expect(phone.usePendingNavStore.getState().target).toEqual({ kind: "missedWake", callerId: "boris" });
  });
});
