/*
 * Plays out streaks between two befriended accounts on a test backend, through the calls and
 * messages a client would send. Each test starts from a chat without messages, then alternates
 * jumps of the backend's clock with messages from both sides. The variables for the two people are
 * shared with the helpers and assigned again by each jump, so the helpers read them at the time of
 * the call.
 */
import { beforeEach, expect, it } from "vitest";
import { backendPerTest, befriend, type Person, refreshed, signUp } from "../../tests/support/wireClient";
import { DAY_MS, HOUR_MS, iso } from "../core/time";

const backend = backendPerTest();
let alice: Person;
let boris: Person;
let conversationId: string;

beforeEach(async () => {
  [alice, boris] = await Promise.all([signUp(backend, "alice"), signUp(backend, "boris")]);
  await Promise.all([befriend(alice, boris), alice.publishKeys(), boris.publishKeys()]);
  ({ conversationId } = await alice.call("chat.resolveDirect", { userId: boris.asInput }));
});

/** Access tokens do not outlive a jump of the clock. */
async function goTo(day: number, hour = 1): Promise<void> {
  // The shift is measured from the start of the test, not from the jump before: days 0, 1 and 3
  // end in period 3. The default hour keeps a visit clear of the edge between two periods.
  await backend.shiftClock(day * DAY_MS + hour * HOUR_MS);
  [alice, boris] = await Promise.all([refreshed(backend, alice), refreshed(backend, boris)]);
}

async function write(from: Person, more: { service?: true } = {}): Promise<void> {
  const hub = await from.connect();
  // The receiver is found by comparing with the present `alice`. Pass the variable itself, not a
  // person kept from before a jump, or the payload may be made for the wrong side.
  const payloads = [(from === alice ? boris : alice).payload("hi")];
  await hub.invoke("SendMessage", { conversationId, envelopeKind: "olm_message", payloads, ...more });
  await hub.stop();
}

async function bothWriteOn(...days: number[]): Promise<void> {
  for (const day of days) {
    if (day > 0) await goTo(day);
    await write(alice);
    await write(boris);
  }
}

const streakOf = async (viewer: Person) =>
  (await viewer.call("chat.getConversations")).conversations[0]?.streak;
const restore = (randomId: string) => alice.call("chat.restoreStreak", { conversationId, randomId });
const restoresLeft = async () => (await alice.call("account.getLimits")).streakRestores;

it("counts a day once both have written, and writes an update only when the record changes", async () => {
  // A service message must not count: it comes from Boris, yet the first half of the day is
  // credited to Alice below.
  await write(boris, { service: true });
  // Alice's first message makes the half, and Boris's first completes the day. The other three
  // change nothing, so five messages yield two updates.
  for (const writer of [alice, alice, boris, boris, alice]) await write(writer);
  const streaks = (await boris.news()).flatMap((update) =>
    update.type === "updateChatStreak" ? update.streak : [],
  );
  expect(streaks.map(({ length, halfDayBy, lastPeriod }) => [length, halfDayBy, lastPeriod])).toEqual([
    [0, alice.userId, undefined],
    [1, undefined, 0],
  ]);
});

// With days 0, 1 and 3 only day 2 is missed, and the streak goes on without counting it. With 0, 1
// and 4 two days are missed, so it breaks: the new one starts at length 1 in its own period 0,
// while the best stays 2.
it.each([
  ["goes on after a gray day", [0, 1, 3], { length: 3, best: 3, lastPeriod: 3 }],
  ["begins anew after a break, and keeps the best", [0, 1, 4], { length: 1, best: 2, lastPeriod: 0 }],
])("%s", async (_, days, expected) => {
  await bothWriteOn(...days);
  expect(await streakOf(alice)).toMatchObject(expected);
});

it("stands still during a pause", async () => {
  // The pause covers hours 1 to 121. Day 3 is visited at hour 73, inside it, and adds nothing. Day
  // 6 is visited at hour 145, which is hour 25 without the 120 paused ones, and so falls into
  // period 1.
  const pause = { from: iso(Date.now() + HOUR_MS), to: iso(Date.now() + HOUR_MS + 5 * DAY_MS) };
  await bothWriteOn(0);
  await backend.control("config", { streaks: { pauses: [pause] } });
  await bothWriteOn(3, 6);
  expect(await streakOf(alice)).toMatchObject({ length: 2, lastPeriod: 1 });
});

it("keeps the style for both and the hiding for one, also before any message", async () => {
  await alice.call("chat.updateStreakStyle", { conversationId, style: "fire" });
  await alice.call("chat.toggleStreakHidden", { conversationId, hidden: true });
  await expect(alice.call("chat.updateStreakStyle", { conversationId, style: "<b>" })).rejects.toThrow(
    "INPUT_INVALID",
  );
  await bothWriteOn(0);
  expect(await streakOf(alice)).toMatchObject({ style: "fire", hidden: true, length: 1 });
  expect(await streakOf(boris)).toMatchObject({ style: "fire", hidden: false });
});

it("restores free, then for a credit, and charges a repeated request once", async () => {
  await bothWriteOn(0, 1, 2);
  await expect(restore("early")).rejects.toThrow("STREAK_NOT_RESTORABLE");
  await goTo(5);
  // The last days written are 0 to 2, so 3 and 4 are missed. The restore keeps the length and
  // moves `lastPeriod` to 4, the day before the present one, as if nothing had been missed.
  const restored = { type: "streakRestored", streak: { length: 3, lastPeriod: 4 } };
  expect([await restore("first"), await restore("first")]).toMatchObject([restored, restored]);

  // Nobody has written since the restore, so days 5 and 6 are missed and the streak is broken
  // again, now with the free restore gone.
  await goTo(7);
  expect(await restore("second")).toEqual({ type: "streakRestorePaymentRequired" });
  await backend.control("user", {
    userId: alice.userId,
    limits: { streakRestores: { freeLeft: 0, credits: 2 } },
  });
  // The same id was told to pay above and is judged anew now that there are credits. Of two
  // simultaneous requests only one may take a credit: 2 become 1.
  await Promise.all([restore("second"), restore("second")]);
  expect(await restoresLeft()).toMatchObject({ freeLeft: 0, credits: 1 });

  // The second restore left `lastPeriod` at 6, so four days are missed by now. That is too late
  // for a restore, even with a credit left.
  await goTo(11);
  await expect(restore("late")).rejects.toThrow("STREAK_NOT_RESTORABLE");
});

// The measures are functions because this table is built before `beforeEach` has set the people
// and the chat.
it.each([
  ["is closed", () => backend.control("moderate", { conversationId, closed: true })],
  ["is with somebody who has blocked the caller", () => boris.call("contacts.block", { id: alice.asInput })],
])("spends no restore in a chat that %s", async (_, silence) => {
  await bothWriteOn(0, 1, 2);
  await goTo(5);
  await silence();
  await expect(restore("in vain")).rejects.toThrow("STREAK_NOT_RESTORABLE");
  expect(await restoresLeft()).toMatchObject({ freeLeft: 1 });
});

it("reminds the side that has not written, once, in the last hours", async () => {
  for (const { call, deviceId } of [alice, boris]) {
    const phone = { platform: "Android", deviceName: "Phone", appVersion: "1.0" } as const;
    // The device id doubles as the push token, so that the pushes of each phone can be asked for
    // by it.
    const push = { type: "pushFcm", token: deviceId } as const;
    await call("account.registerDevice", {
      deviceId,
      push,
      voipPushToken: null,
      pushDiagnostics: null,
      ...phone,
    });
  }
  const reminders = async ({ deviceId }: Person) =>
    (await backend.pushes(deviceId))
      .filter(({ data }) => data.type === "streak_reminder")
      .map(({ data }) => data);
  await bothWriteOn(0, 1, 2);
  await goTo(3);
  await write(alice);
  // At hour 12 too much time is left. At 21.5 there are 2.5 hours left, announced as 3. At 23 the
  // period has had its reminder already.
  for (const hour of [12, 21.5, 23]) await goTo(3, hour);
  expect(await reminders(boris)).toMatchObject([{ conversationId, hoursLeft: "3" }]);
  expect(await reminders(alice)).toEqual([]);
});
