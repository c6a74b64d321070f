/*
 * Follows group call invites on a simulated phone, from their arrival by push or update log to
 * their end by a press, a cancel, a timeout or a restart. `ring` feeds the push road and `apply`
 * the log road. The checks mostly pair the stored invite with the notifications on display,
 * because the two can differ: a quiet invite is shown but not stored, and one from the log is
 * stored but not shown.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { startPhone } from "../../../tests/support/phone";
import { inSeconds, type PushPhone, pushPhone } from "../../../tests/support/pushPhone";
import { later, ok, refusal } from "../../../tests/support/scriptedPhone";
import type { ScriptedAnswer } from "../../platform/testing";
import type { ActiveGroupCall } from "../state/callStore";

let phone: PushPhone;

beforeEach(async () => {
  phone = await pushPhone();
});

const ABOUT = { callId: "g", conversationId: "team", inviterId: "boris" };
/**
 * A push with a minute left, whose fields a test overrides. `inSeconds` gives the end as a string
 * of epoch seconds, the form in which a payload carries it.
 */
const ring = (changes = {}) =>
  phone.push({
    type: "group_call_incoming",
    ...ABOUT,
    title: "Hikers",
    expiresAt: inSeconds(60),
    ...changes,
  });
/**
 * The cast is enough here because `presentGroupCallIncoming` looks only at whether a call is
 * active and at its id.
 */
const beInCall = (id: string) => phone.calls().enterGroupCall({ type: "groupCall", id } as ActiveGroupCall);
const invited = (userId: string, inviteState: string) =>
  ok({ type: "groupCall", selfInCall: false, invited: [{ userId, inviteState }] });
/**
 * Gives undefined when no notification is shown under "g", which the table below uses for "nothing
 * on display".
 */
const buttons = () => phone.shown.get("g")?.android.actions?.map(({ title }) => title);
const invite = () => phone.calls().incomingGroupCall;

describe("an invite by push", () => {
  // The columns after the name are the changed fields, the active call's id, whether the invite is
  // stored, and the buttons shown. During another call the invite is stored for the in-call
  // banner, though no notification appears. An end of "1" is one second after the epoch, so it has
  // passed on any sensible clock.
  it.each<[string, object, string | undefined, boolean, string[] | undefined]>([
    ["rings", {}, undefined, true, ["Join", "Decline"]],
    ["is only a quiet notification in a muted chat", { silent: "1" }, undefined, false, ["Join"]],
    ["is only a banner during another call", { silent: "1" }, "other", true, undefined],
    ["is nothing during that very call", {}, "g", false, undefined],
    ["is nothing after its time", { expiresAt: "1" }, undefined, false, undefined],
  ])("%s", async (_, changes, activeId, isStored, shown) => {
    if (activeId) beInCall(activeId);
    await ring(changes);
    expect([invite() !== null, buttons()]).toEqual([isStored, shown]);
  });

  // An end that has passed on this phone makes `withoutWrongEnd` ask the server. Only an entry for
  // the phone's own user, anna, in the state "ringing" revives the invite, so boris's ringing
  // entry does not.
  it.each([
    ["rings on a phone whose clock is ahead", "anna", "ringing", ["g"]],
    ["does not ring again once it was declined", "anna", "declined", []],
    ["does not ring for another's ring", "boris", "ringing", []],
  ])("that seems to be over %s", async (_, userId, inviteState, shown) => {
    phone.server.on("phone.getGroupCall", invited(userId, inviteState));
    await ring({ expiresAt: "1" });
    expect([phone.shownIds(), invite() !== null]).toEqual([shown, shown.length > 0]);
  });

  it("rings for its time on a phone whose clock is known to be ahead", async () => {
    phone.runAnHourAhead();
    // The end is counted from the phone's clock, so 60 - 3600 = -3540 seconds there is 60 seconds
    // ahead by the server's clock.
    await ring({ expiresAt: inSeconds(60 - 3600) });
    // A precision of -4 allows a difference of less than 5000 ms, which leaves room for the time
    // the test itself takes.
    expect(phone.shown.get("g")?.android.timeoutAfter).toBeCloseTo(60_000, -4);
  });

  it("names the group, whichever of the two roads has told of it", async () => {
    await ring({ title: "" });
    expect(phone.shown.get("g")?.title).toBe("Group");
  });

  it("has stopped ringing by the time its cancelling push is done, and may ring again", async () => {
    await ring();
    // Taken before the spy is set, since the replacement has to call the real method and not
    // itself.
    const { cancel } = phone.Notifications;
    vi.spyOn(phone.Notifications, "cancel").mockImplementation(async (id) => {
      await new Promise((resolve) => setTimeout(resolve, 30));
      await cancel(id);
    });
    // The cancel now takes 30 ms. If the push were done before its call work, "g" would still be
    // on display in the next check.
    await phone.push({ type: "group_call_invite_cancelled", callId: "g" });
    expect([invite(), phone.shownIds()]).toEqual([null, []]);
    await ring();
    expect(phone.shownIds()).toEqual(["g"]);
  });
});

describe("an invite under which the app has ended", () => {
  // Starts the app anew under the same phone name, so that only what was kept in storage carries
  // over. Each `getGroupCall` request takes the next answer, and once they are used up the request
  // fails as if the network were down.
  async function restart(...answers: ScriptedAnswer[]) {
    const load = async () => {
      const { testPlatform } = await import("../../platform/testing");
      testPlatform.http.answer(({ path }) =>
        path === "/api/phone.getGroupCall" ? (answers.shift() ?? "network") : ok(),
      );
      return { ...(await import("./invites")), ...(await import("../state/callStore")) };
    };
    const { resumeGroupCallInvite, useCallStore } = await startPhone(phone.name, { load });
    return { resume: resumeGroupCallInvite, ringing: () => useCallStore.getState().incomingGroupCall };
  }

  it("rings on as soon as the server has said that it still does", async () => {
    await ring();
    const { resume, ringing } = await restart("network", invited("anna", "ringing"));
    // A lost network is no refusal, so the error is passed on and the kept invite stays for the
    // second `resume`.
    await expect(resume()).rejects.toThrow();
    expect(ringing()).toBeNull();
    await resume();
    expect(ringing()).toMatchObject({ ...ABOUT, title: "Hikers" });
  });

  // A refusal counts as an answer, unlike a network failure: the user is not being rung, and the
  // invite is dismissed.
  it.each([
    ["it was declined elsewhere", invited("anna", "declined")],
    ["the call is over", ok({ type: "groupCallDiscarded" })],
    ["the user is out of the group", refusal(403, "CHAT_NOT_PARTICIPANT")],
  ])("is forgotten when %s", async (_, answer) => {
    await ring();
    const first = await restart(answer);
    await first.resume();
    // The second start is told that the invite still rings. It stays silent only if the first one
    // has cleared the kept record, and not merely left it unshown.
    const second = await restart(invited("anna", "ringing"));
    await second.resume();
    expect([first.ringing(), second.ringing()]).toEqual([null, null]);
  });

  it("does not come back when it was declined here", async () => {
    await ring();
    await phone.notifications.press("g", "groupReject");
    const { resume, ringing } = await restart(invited("anna", "ringing"));
    await resume();
    expect(ringing()).toBeNull();
  });
});

describe("a press on an invite", () => {
  // The last column is the stored invite after the press. The third case moves the clock 61
  // seconds on, one past the 60 that `ring` gives.
  it.each<[string, () => unknown, object | null]>([
    ["joins at once", () => undefined, { autoJoin: true }],
    [
      "asks first during another call",
      () => beInCall("other"),
      expect.not.objectContaining({ autoJoin: true }),
    ],
    ["does nothing after its time", () => vi.setSystemTime(Date.now() + 61_000), null],
  ])("on Join %s", async (_, meanwhile, stored) => {
    await ring();
    meanwhile();
    await phone.notifications.press("g", "groupJoin");
    expect({ stored: invite(), shown: phone.shownIds() }).toMatchObject({ stored, shown: [] });
  });

  // The invite goes from the phone first, and then `rejectGroupCallInvite` sends its single
  // request.
  it("on Decline tells the server", async () => {
    await ring();
    await phone.notifications.press("g", "groupReject");
    expect([invite(), phone.server.calls("phone.discardGroupCallInvite").length]).toEqual([null, 1]);
  });

  // A quiet invite is not stored, so a press on its body has no ringing call to show and leads to
  // the chat.
  it("opens the chat when the invite is a quiet one", async () => {
    await ring({ silent: "1" });
    await phone.notifications.press("g");
    expect(phone.target()).toEqual({ kind: "chat", conversationId: "team", title: "Hikers" });
  });
});

describe("an invite from the update log", () => {
  // No `invited` list is needed, because for an invite still in time this road reads only the
  // call's type and `selfInCall`.
  const RUNNING = ok({ type: "groupCall", selfInCall: false });
  const apply = (expiresAt = new Date(Date.now() + 60_000).toISOString()) =>
    phone.applyGroupCallInvite({ ...ABOUT, expiresAt });

  // An undefined end takes the default of a minute from now. "soon" parses to NaN and is dropped
  // before the server is asked. No row shows a notification, since the log's road stores the
  // invite without displaying one.
  it.each([
    ["is shown while the call runs", RUNNING, undefined, true],
    ["is dropped when the call is over", ok({ type: "groupCallDiscarded" }), undefined, false],
    [
      "is dropped when the user is in the call",
      ok({ type: "groupCall", selfInCall: true }),
      undefined,
      false,
    ],
    ["is dropped when the server cannot say", refusal(500, "INTERNAL"), undefined, false],
    ["is dropped when its time is unreadable", RUNNING, "soon", false],
  ])("%s", async (_, answer, expiresAt, isStored) => {
    phone.server.on("phone.getGroupCall", answer);
    await apply(expiresAt);
    expect([invite() !== null, phone.shownIds()]).toEqual([isStored, []]);
  });

  it("does not come back once dismissed, not even during its own check", async () => {
    const answer = later<ScriptedAnswer>();
    phone.server.on("phone.getGroupCall", answer.promise);
    const applied = apply();
    // The dismissal carries no end and nothing is stored yet, so the end is taken from
    // `lastInLog`, which `apply` has set before its request. The check after the answer then finds
    // the ring over.
    phone.dismissGroupCallInvite({ callId: "g" }, "declined");
    answer.resolve(RUNNING);
    await applied;
    await apply();
    // One request in all: the repeated update is recognised as over before the server is asked.
    expect([invite(), phone.server.calls("phone.getGroupCall").length]).toEqual([null, 1]);
  });

  it("that rang again is left alone when the log brings its first ring with its end", async () => {
    phone.server.on("phone.getGroupCall", RUNNING);
    const [first, second] = [inSeconds(30), inSeconds(60)];
    const iso = (seconds: string) => new Date(Number(seconds) * 1000).toISOString();
    await ring({ expiresAt: second });
    const replayed = apply(iso(first));
    // The log's last ring ends at 30 and the one on display at 60. As 60 > 30, only the older ring
    // is noted as over, which also stops the replay still waiting for its answer.
    phone.endLoggedInvite("g");
    await replayed;
    expect([invite()?.expiresAt, phone.shownIds()]).toEqual([Number(second), ["g"]]);
    // Now the log has reached the ring that ends at 60, so its end is no longer older than the one
    // on display and the invite is dismissed.
    await apply(iso(second));
    phone.endLoggedInvite("g");
    // `endLoggedInvite` starts the cancel without waiting for it, so the test has to.
    await phone.whenCallWorkDone();
    expect([invite(), phone.shownIds()]).toEqual([null, []]);
  });
});
