import { beforeEach, describe, expect, it, vi } from "vitest";
import { inSeconds, type PushPhone, pushPhone } from "../../../tests/support/pushPhone";
import { later, ok, refusal } from "../../../tests/support/scriptedPhone";
import type { ScriptedAnswer } from "../../platform/testing";

let phone: PushPhone;

const ringing = (changes = {}) => ({
  type: "incoming_call",
  callId: "c1",
  callerId: "boris",
  callerName: "Boris",
  expiresAt: inSeconds(60),
  ...changes,
});
const OPEN = ok({ phoneCall: { type: "phoneCallRequested", id: "c1" } });
const closed = (type: string) =>
  ok({ phoneCall: { type: "phoneCallDiscarded", id: "c1", reason: { type } } });
const status = () => phone.historyEntryOf("c1")?.status;

/** The notification stays, and all that was in memory is gone. */
function closeApp(): void {
  phone.endStay();
  phone.beginStay("anna");
}

beforeEach(async () => {
  phone = await pushPhone();
  phone.server.on("phone.receivedCall", OPEN);
});

describe("an incoming call", () => {
  it("rings with two buttons until its time is over, but only out of sight", async () => {
    await phone.push(ringing({ video: "1" }), "active");
    expect([phone.calls().incomingCall?.callId, status(), phone.shownIds()]).toEqual(["c1", "ringing", []]);

    await phone.push(ringing({ video: "1" }));
    expect(phone.shown.get("c1")).toMatchObject({
      title: "Incoming video call",
      body: "Boris is calling you",
      android: {
        loopSound: true,
        timeoutAfter: expect.closeTo(58_000, -4),
        actions: [{ title: "Accept" }, { title: "Decline" }],
      },
    });
  });

  it("that begins in sight rings on out of sight, as does a group's invite, until it is answered", async () => {
    phone.testPlatform.appState.set("active");
    await phone.push(ringing(), "active");
    await phone.push({ type: "group_call_incoming", callId: "g", conversationId: "team" }, "active");
    expect(phone.shownIds()).toEqual([]);
    phone.testPlatform.appState.set("background");
    await expect.poll(phone.shownIds).toEqual(expect.arrayContaining(["c1", "g"]));

    phone.testPlatform.appState.set("active");
    await phone.push({ type: "call_accepted", callId: "c1" });
    await phone.push({ type: "group_call_invite_cancelled", callId: "g" });
    phone.testPlatform.appState.set("background");
    await phone.whenCallWorkDone();
    expect(phone.shownIds()).toEqual([]);
  });

  it.each([
    ["rings when the server cannot be asked", refusal(500, "INTERNAL"), {}, ["c1"], "ringing"],
    ["does not ring when the server has closed it", closed("missed"), {}, ["missed-c1"], "missed"],
    ["rings on a phone whose clock is ahead", OPEN, { expiresAt: "1" }, ["c1"], "ringing"],
    [
      "does not ring when its time is over and the server cannot be asked",
      refusal(500, "INTERNAL"),
      { expiresAt: "1" },
      [],
      "ringing",
    ],
  ])("%s", async (_, answer, changes, shown, outcome) => {
    phone.server.on("phone.receivedCall", answer);
    await phone.push(ringing(changes));
    expect([phone.shownIds(), status()]).toEqual([shown, outcome]);
  });

  it("rings for its time on a phone whose clock is known to be ahead, also from its notification", async () => {
    phone.server.on("phone.receivedCall", refusal(500, "INTERNAL"));
    phone.runAnHourAhead();
    await phone.push(ringing({ expiresAt: inSeconds(60 - 3600) }));
    const endsAt = () => phone.calls().incomingCall?.expiresAt;
    expect([phone.shownIds(), endsAt()]).toEqual([["c1"], expect.closeTo(Number(inSeconds(60)), -1)]);
    const before = endsAt();
    await phone.notifications.press("c1");
    expect(endsAt()).toBe(before);
  });

  it("rings once a slow server has answered, on a phone whose clock is ahead", async () => {
    phone.server.on("phone.receivedCall", () => new Promise((answer) => setTimeout(answer, 2100, OPEN)));
    await phone.push(ringing({ expiresAt: "1" }));
    expect(phone.shownIds()).toEqual(["c1"]);
  });

  it("rings after two seconds of a slow server, and stays alive to hear that it is closed", async () => {
    const answer = later<ScriptedAnswer>();
    phone.server.on("phone.receivedCall", answer.promise);
    const done = vi.fn();
    const handled = phone.push(ringing()).then(done);
    await vi.waitFor(() => expect(phone.shownIds()).toEqual(["c1"]), 10_000);
    expect(done).not.toHaveBeenCalled();

    answer.resolve(closed("hangup"));
    await handled;
    expect([phone.shownIds(), phone.calls().incomingCall]).toEqual([["missed-c1"], null]);
  });

  it("is neither opened nor rewritten by a push that comes after its end", async () => {
    await phone.push(ringing());
    await phone.push({ type: "call_cancelled", callId: "c1", reason: "hangup" });
    phone.server.on("phone.receivedCall", closed("hangup"));
    await phone.push(ringing());
    expect([phone.calls().incomingCall, status(), phone.shownIds()]).toEqual([null, "missed", ["missed-c1"]]);
  });

  it("stops at a sign-out, as does a group's invite, and a pressed notification leads nowhere", async () => {
    await phone.push(ringing());
    await phone.push({ type: "group_call_incoming", callId: "g", conversationId: "team" });
    expect(phone.shownIds()).toEqual(["c1", "g"]);
    phone.routeNotificationPress({ type: "chat_message", conversationId: "team" });
    const { leaveAccountCalls, withdrawNotifications } = phone;
    phone.bindSessionPorts({ leaveAccountCalls, withdrawNotifications });
    await phone.auth().clearAuth();
    expect(phone.shownIds()).toEqual([]);
    expect(phone.target()).toBeUndefined();
    expect(phone.calls()).toMatchObject({ incomingCall: null, incomingGroupCall: null });
  });

  it("goes on ringing when the late push of an earlier call arrives", async () => {
    await phone.push(ringing());
    await phone.push({ type: "call_cancelled", callId: "c1", reason: "hangup" });
    await phone.push(ringing({ callId: "c2" }));
    await phone.push(ringing());
    expect(phone.calls().incomingCall?.callId).toBe("c2");
  });

  it("has stopped ringing and left its missed-call notification by the time the closing push is done", async () => {
    await phone.push(ringing());
    const { display, cancel } = phone.Notifications;
    const slowly = () => new Promise((resolve) => setTimeout(resolve, 30));
    vi.spyOn(phone.Notifications, "cancel").mockImplementation((id) => slowly().then(() => cancel(id)));
    vi.spyOn(phone.Notifications, "display").mockImplementation((shown) =>
      slowly().then(() => display(shown)),
    );

    await phone.push({ type: "call_cancelled", callId: "c1", reason: "missed" });
    expect(phone.shownIds()).toEqual(["missed-c1"]);
  });
});

describe("a call that rings on after the app was closed", () => {
  beforeEach(() => phone.push(ringing({ video: "1" })).then(closeApp));

  it("is accepted by the press that starts the app", async () => {
    phone.server.on("phone.acceptCall", ok({ phoneCall: { type: "phoneCall", id: "c1", adminId: "boris" } }));
    phone.notifications.launch("c1", "accept");
    await phone.applyInitialNotification();
    await expect.poll(phone.calls).toMatchObject({ incomingCall: null, activeCall: { id: "c1" } });
    expect([status(), phone.shownIds(), phone.target()]).toEqual(["answered", [], undefined]);
  });

  it("is declined from its notification, and does not count as missed", async () => {
    await phone.notifications.press("c1", "reject");
    await phone.push({ type: "call_cancelled", callId: "c1", reason: "busy" });
    expect([status(), phone.shownIds()]).toEqual(["rejected", []]);
    expect(phone.server.calls("phone.discardCall")).toHaveLength(1);
  });

  it("does not count as missed when another device takes it", async () => {
    await Promise.all(["call_accepted", "call_cancelled"].map((type) => phone.push({ type, callId: "c1" })));
    expect([status(), phone.shownIds()]).toEqual(["answered", []]);
  });

  it("leads to the history once its time is over", async () => {
    vi.setSystemTime(Date.now() + 61_000);
    await phone.notifications.press("c1", "accept");
    expect([phone.target(), phone.calls().incomingCall, phone.shownIds()]).toEqual([
      { kind: "calls" },
      null,
      ["missed-c1"],
    ]);
  });
});
