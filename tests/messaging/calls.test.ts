/*
 * Tests calls between whole apps that share one backend: how a ring starts and stops, what each
 * device's history keeps, and what is left when a request fails midway. Each app is driven through
 * its own functions and read through its stores, and nothing is passed between the apps by hand.
 * Since news travels in its own time, `soon` repeats a check until it holds. A bare `expect` is
 * therefore used only after something else has been waited for.
 */
import { expect, it, vi } from "vitest";
import {
  backendForMessengers,
  directChat,
  linkDevice,
  type Messenger,
  newUser,
  relaunch,
  soon,
} from "../support/messengers";
import { enterRoom } from "../support/roomClient";

const backend = backendForMessengers();

it("stops the ring of a caller whose app has restarted", async () => {
  const alice = await newUser(backend, "alice");
  const boris = await newUser(backend, "boris");
  await directChat(alice, boris);
  // Ten minutes is far longer than the test runs, so the ring cannot end by timing out and the
  // restart must be what ends it.
  await backend.control("config", { callRingTimeoutSec: 600 });
  const callAtBoris = () => boris.app.useCallStore.getState().incomingCall;

  alice.app.startOutgoingCall(boris.userId, "boris", false);
  await soon(() => expect(callAtBoris()).toMatchObject({ callerId: alice.userId }));
  // The server would end the ring of a caller who stays out of the room.
  await enterRoom(await soon(() => alice.app.useCallStore.getState().activeCall ?? expect.fail()));
  await relaunch(backend, alice);
  await soon(() => expect(callAtBoris()).toBeNull());
});

/**
 * Counts on the newest entry standing first: after a declined call and then a taken one, the next
 * test expects the taken one here.
 */
const lastCall = ({ app }: Messenger) => app.useCallHistoryStore.getState().entries[0];

it("ends on the callee's hidden tablet as it does on the phone", async () => {
  const alice = await newUser(backend, "alice");
  const boris = await newUser(backend, "boris");
  await directChat(alice, boris);
  const tablet = await linkDevice(backend, boris);
  tablet.app.setUpPushHandlers();
  tablet.app.startPushServices();
  tablet.app.testPlatform.appState.set("background");
  // The ringing starts only when the tablet has lost its connection, so that its notifications
  // have to come by push.
  await soon(() => expect(tablet.app.isConnected()).toBe(false));
  const shown = () => [...tablet.app.testPlatform.notifications.shown.keys()];

  async function ring(): Promise<string> {
    alice.app.startOutgoingCall(boris.userId, "boris", false);
    const callId = await soon(() => boris.app.useCallStore.getState().incomingCall?.callId ?? expect.fail());
    // The list must hold this call alone, so a notification left from an earlier ring would fail
    // here too.
    await soon(() => expect(shown()).toEqual([callId]));
    return callId;
  }

  const declined = await ring();
  boris.app.reportCall({ type: "declined", callId: declined });
  // Status and notifications are compared together, so the wait ends only when the entry is right
  // and the notification is gone.
  await soon(() => expect([lastCall(tablet)?.status, shown()]).toEqual(["rejected", []]));

  // Alice must have let go of the declined call before she starts the next, or the two would
  // overlap.
  await soon(() => expect(alice.app.useCallStore.getState().activeCall).toBeNull());
  const taken = await ring();
  boris.app.reportCall({ type: "accepted", callId: taken });
  await soon(() => expect([lastCall(tablet)?.status, shown()]).toEqual(["answered", []]));
  alice.app.reportCall({ type: "hungUp", callId: taken });
  await soon(() =>
    expect(lastCall(boris)).toMatchObject({ status: "answered", durationSec: expect.any(Number) }),
  );
  // Only the device that was in the call knows its length.
  await tablet.app.catchUp("manual");
  // `catchUp` has finished by now, so the missing length is not merely late.
  expect(lastCall(tablet)).toMatchObject({ callId: taken, status: "answered" });
  expect(lastCall(tablet)?.durationSec).toBeUndefined();
});

it("a talk goes on, and nobody else's phone rings, when an earlier call's request had no answer", async () => {
  const alice = await newUser(backend, "alice");
  const [boris, clara] = [await newUser(backend, "boris"), await newUser(backend, "clarissa")];
  for (const friend of [boris, clara]) await directChat(alice, friend);
  // Clara's call keeps ringing at Alice until the callback below accepts it.
  clara.app.startOutgoingCall(alice.userId, "alice", false);
  const { callId } = await soon(() => alice.app.useCallStore.getState().incomingCall ?? expect.fail());

  const request = vi.spyOn(alice.app.phoneApi, "requestCall");
  // The callback returns "refused" to make a call fail and `undefined` to let it through. It
  // accepts Clara's call first, so the talk has already begun when the request to Boris fails.
  alice.app.testPlatform.failCalls((call) => {
    if (!call.endsWith("phone.requestCall") || alice.app.useCallStore.getState().dialling === null)
      return undefined;
    alice.app.reportCall({ type: "accepted", callId });
    return "refused";
  });
  alice.app.startOutgoingCall(boris.userId, "boris", false);
  await soon(() => expect(request).toHaveBeenCalled());
  // Waits for the request to end either way; a plain `await` would throw on the refusal.
  await Promise.allSettled([request.mock.results[0]!.value]);

  for (const { app } of [alice, boris]) await app.catchUp("manual");
  await soon(() => expect(lastCall(alice)).toMatchObject({ callId, status: "answered" }));
  // An entry without `endedAt` shows that the talk with Clara is still going on.
  expect(lastCall(alice)).not.toHaveProperty("endedAt");
  // The catch-up above gave Boris the chance to hear of a call, so an empty history means that
  // none reached him.
  expect(lastCall(boris)).toBeUndefined();
  expect(alice.app.testPlatform.alerts.shown).toEqual([]);
});

it("rings, and says nothing of an unavailable callee, when two call each other and the refusal comes before the ring", async () => {
  const alice = await newUser(backend, "alice");
  const boris = await newUser(backend, "boris");
  await directChat(alice, boris);
  let hasDialled = false;
  boris.app.testPlatform.failCalls((call) => {
    // Stays true from his first request on. Before it, Boris can neither fetch updates nor
    // register his new token, so he does not learn that Alice is calling; after it, both go
    // through and the ring can arrive.
    hasDialled ||= call.endsWith("phone.requestCall");
    return !hasDialled && /getDifference|registerDevice/.test(call) ? "refused" : undefined;
  });
  // No push reaches him until the server knows the new token.
  boris.app.testPlatform.pushToken.refresh("new");
  alice.app.startOutgoingCall(boris.userId, "boris", false);
  // Alice's call must be under way before Boris dials, or his request would find nothing to
  // collide with.
  await soon(() => expect(alice.app.useCallStore.getState().activeCall).not.toBeNull());
  boris.app.startOutgoingCall(alice.userId, "alice", false);
  await soon(() =>
    expect(boris.app.useCallStore.getState()).toMatchObject({
      dialling: null,
      incomingCall: { callerId: alice.userId },
    }),
  );
  expect(boris.app.testPlatform.alerts.shown).toEqual([]);
});
