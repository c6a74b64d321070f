/*
 * Checks that limits on changes keep one account from flooding the log of another, or a stolen
 * device from flooding its owner's. Most tests first use up a small limit, then go on repeating
 * and look at what still arrives in boris's news. Others check that separate counts keep the owner
 * able to act, that a window opened under a wrong clock is dropped, and that a read mark falls
 * silent until all is read.
 */
import { beforeEach, describe, expect, it } from "vitest";
import {
  addTablet,
  backendPerTest,
  befriend,
  emailOf,
  PASSWORD,
  type Person,
  personOf,
  refreshed,
  refusalOf,
  signIn,
  signUp,
  switchIdSeenBy,
} from "../../tests/support/wireClient";
import { DAY_MS, iso, SECOND_MS } from "./time";

/**
 * Serves as the limit of all three guards below, so turns 0 to 5 fit into it.
 */
const CHANGES = 6;
/**
 * Tries made beyond the limit: turns 6 to 17.
 */
const REPEATS = 12;

const backend = backendPerTest({
  guards: { newsPerDay: CHANGES, switchesPerDay: CHANGES, deviceChangesPerDay: CHANGES },
});
/**
 * Some tests replace these persons, because signing in again or moving to another phone gives a
 * new one to act with.
 */
let mallory: Person;
let next: Person;
let boris: Person;
let conversationId: string;
let groupId: string;
let inviteToken: string;

beforeEach(async () => {
  [mallory, boris] = await Promise.all([signUp(backend, "mallory"), signUp(backend, "boris")]);
  await Promise.all([befriend(mallory, boris), mallory.publishKeys(), boris.publishKeys()]);
  ({ conversationId } = await boris.call("chat.resolveDirect", { userId: mallory.asInput }));
  ({ conversationId: groupId } = await boris.call("chat.createGroup", {
    randomId: "g",
    title: "ours",
    userIds: [mallory.asInput],
  }));
  ({ inviteToken } = await boris.call("chat.exportInvite", { conversationId: groupId }));
  // Takes the news of the setup, so that the counts in the tests start from nothing.
  await boris.news();
});

const leaveGroup = () =>
  mallory.call("chat.deleteParticipants", { conversationId: groupId, userIds: [mallory.asInput] });

/** All that boris can see of what mallory changes. */
async function seenByBoris() {
  const { call } = boris;
  const [chats, pins, live, groupCall, [card]] = await Promise.all([
    call("chat.getConversations"),
    call("chat.getPinnedMessages", { conversationId }),
    call("liveLocation.getStates", { conversationId }),
    call("phone.getGroupCall", { conversationId: groupId }),
    call("users.getUsers", { id: [mallory.userId] }),
  ]);
  return { chats, pins, live, groupCall, card };
}

describe("a modified client that repeats a change cannot push all else out of a contact's log", () => {
  it.each<[string, (turn: number) => Promise<unknown>]>([
    [
      "pins for all",
      (turn) => {
        const target = { senderId: boris.userId, msgId: "m" };
        // Alternates between pinning and unpinning, so that each turn really changes something.
        const pinned = turn % 2 === 0;
        return mallory.call("chat.updatePinnedMessage", { conversationId, target, scope: "all", pinned });
      },
    ],
    [
      "streak styles",
      (turn) =>
        mallory.call("chat.updateStreakStyle", { conversationId, style: turn % 2 === 0 ? "fire" : "sprout" }),
    ],
    [
      "live shares",
      async (turn) => {
        // A new id for each turn makes every share a session of its own, which the stop below then
        // ends.
        const newSessionId = `${turn}`;
        await mallory.call("liveLocation.share", { conversationId, periodMinutes: 30, newSessionId });
        await mallory.call("liveLocation.stop", { sessionId: newSessionId });
      },
    ],
    [
      "group calls",
      async (turn) => {
        const { call } = await mallory.call("phone.createGroupCall", {
          conversationId: groupId,
          randomId: `${turn}`,
          video: false,
          ring: { type: "ringNone" },
        });
        await mallory.call("phone.leaveGroupCall", { callId: call.id });
      },
    ],
    [
      "ways into a group and out of it",
      async () => {
        // Leaving comes first because mallory is a member when a turn begins, and the invitation
        // brings them back for the next one.
        await leaveGroup();
        await mallory.call("chat.importInvite", { token: inviteToken });
      },
    ],
    [
      "groups",
      async (turn) => {
        const group = { randomId: `${turn}`, title: "x", userIds: [boris.asInput] };
        // This id hides the outer one: the group just made is deleted, not the direct chat with
        // boris.
        const { conversationId } = await mallory.call("chat.createGroup", group);
        await mallory.call("chat.deleteConversation", { conversationId, revoke: true });
      },
    ],
    [
      "deleted files",
      async (turn) => {
        const { blobId } = await mallory.call("chat.uploadMedia", {
          conversationId,
          randomId: `${turn}`,
          size: 1,
        });
        await mallory.call("chat.deleteMedia", { blobIds: [blobId] });
      },
    ],
    [
      "returns of a phone",
      async () => {
        await mallory.call("auth.logOut");
        // The old session ended with the logout, so the next turn needs the new person. The device
        // id stays the same, which makes this the return of a known phone.
        mallory = await signIn(backend, "mallory", mallory.deviceId);
      },
    ],
    [
      "phones to which it is about to hand over",
      async (turn) => {
        // Signing in on a second phone opens a switch by itself. Later turns must request one,
        // since each turn cancels its own at the end.
        if (turn === 0) {
          next = await signIn(backend, "mallory", "next");
          await next.publishKeys();
        } else {
          await next.call("account.requestPrimarySwitch");
        }
        const switchId = await switchIdSeenBy(next);
        await mallory.call("account.getTransferUploadUrl", { switchId, size: 1 });
        await next.call("account.cancelPrimarySwitch", { switchId });
      },
    ],
    [
      "phones to which it moves on by mail",
      async (turn) => {
        const email = emailOf("mallory");
        const { authHash } = await mallory.call("auth.requestPasswordRecovery", { email });
        const code = await backend.latestCode(email);
        // Each turn recovers the account on a phone with a new id, so there is always a switch to
        // approve.
        const [deviceId, newPassword] = [`phone ${turn}`, PASSWORD];
        const recovery = { authHash, code, newPassword, deviceId };
        next = personOf(backend, await mallory.call("auth.recoverPassword", recovery), deviceId);
        const approval = { switchId: await switchIdSeenBy(mallory), transfer: null };
        await mallory.call("account.approvePrimarySwitch", approval);
        // The approved phone is the one that acts from here on, and the next turn has to approve
        // from it.
        mallory = next;
      },
    ],
  ])("%s", async (_, change) => {
    // These turns are awaited bare, so a refusal within the limit fails the test.
    for (let turn = 0; turn < CHANGES; turn++) await change(turn);
    const [told, seen] = [await boris.news(), await seenByBoris()];
    // Shows that the change does reach boris. Without this, a change that he is never told of
    // would pass the checks below for nothing.
    expect(told.length).toBeGreaterThanOrEqual(CHANGES);

    // A turn may be refused or go through without a word, so its outcome is not checked here. What
    // counts is what boris gets and sees.
    for (let turn = CHANGES; turn < CHANGES + REPEATS; turn++) await refusalOf(change(turn));
    // Twelve more turns may leave one entry at most, where an unlimited change would leave at
    // least one for each.
    expect((await boris.news()).length).toBeLessThanOrEqual(1);
    // The log alone would not show a change that was made silently, so the visible state is
    // compared as well.
    expect(await seenByBoris()).toEqual(seen);
  });
});

it("a thief with a tablet cannot keep the owner's phone from changing back what it has changed", async () => {
  const tablet = await addTablet(backend, boris);
  const rename = ({ call }: Person, displayName: string) =>
    refusalOf(call("account.updateProfile", { displayName }));
  for (let turn = 0; turn < CHANGES; turn++) expect(await rename(tablet, `${turn}`)).toBe("ok");
  // News is counted by account and role. The tablet's seventh change is refused, while the phone
  // still has all of its own tries.
  expect([await rename(tablet, "more"), await rename(boris, "boris")]).toEqual(["FLOOD_WAIT", "ok"]);
});

it("what was counted while the server's clock ran ahead counts no more once that is right", async () => {
  const rename = (displayName: string) => refusalOf(boris.call("account.updateProfile", { displayName }));
  // The rename below opens a window of one day that ends 61 days from the real time.
  await backend.shiftClock(60 * DAY_MS);
  boris = await refreshed(backend, boris);
  expect(await rename("ahead")).toBe("ok");
  // The shift is counted from the real time, not from the last shift, so 0 sets the clock right.
  await backend.shiftClock(0);
  // All six must pass. If the rename made ahead of time still counted, the sixth would be the
  // seventh try and be refused.
  for (let turn = 0; turn < CHANGES; turn++) expect(await rename(`${turn}`)).toBe("ok");
  expect(await rename("more")).toBe("FLOOD_WAIT");
});

// Each row changes something about a phone that has signed in but still waits to take over. The
// turn goes into the value, so that it is new each time.
it.each<[string, (phone: Person, turn: number) => Promise<unknown>]>([
  [
    "its name",
    ({ call, deviceId }, turn) =>
      call("account.registerDevice", {
        ...{ deviceId, deviceName: `${turn}`, platform: "Android", appVersion: "1" },
        ...{ push: null, voipPushToken: null, pushDiagnostics: null },
      }),
  ],
  [
    "the key for its chats",
    async (phone, turn) =>
      phone.call("account.setPrimarySwitchKey", {
        switchId: await switchIdSeenBy(phone),
        publicKey: `${turn}`,
      }),
  ],
])(
  "a thief's phone that waits and keeps changing %s neither fills the owner's log nor hinders their new phone",
  async (_, change) => {
    next = await signIn(backend, "boris", "stolen");
    await boris.news();
    for (let turn = 0; turn < CHANGES + REPEATS; turn++) await refusalOf(change(next, turn));
    // Of 18 turns, only 6 fit into the limit for one device. The bound of 12 leaves room for two
    // entries for each of those.
    expect((await boris.news()).length).toBeLessThanOrEqual(2 * CHANGES);

    const own = await signIn(backend, "boris", "own");
    expect(await boris.news()).toContainEqual({ type: "updatePrimarySwitch" });
    // Device changes are counted by account and device, so what the stolen phone used up does not
    // touch this one.
    expect(await refusalOf(change(own, 0))).toBe("ok");
  },
);

it("a mark that creeps through the time between two messages soon moves in silence, until all is read", async () => {
  const hub = await boris.connect();
  const write = () =>
    hub.invoke("SendMessage", {
      conversationId,
      envelopeKind: "olm_message",
      payloads: [mallory.payload("hi")],
    });
  const first = Date.parse((await write()).createdAt);
  // Puts a second between the two messages, which leaves room for 18 marks set one millisecond
  // apart, from `first` to `first` plus 17 ms.
  await backend.shiftClock(SECOND_MS);
  const { createdAt: last } = await write();
  await boris.news();

  const readUpTo = (maxDate: string) => mallory.call("chat.readHistory", { conversationId, maxDate });
  for (let turn = 0; turn < CHANGES + REPEATS; turn++) await readUpTo(iso(first + turn));
  // The first six moves of the mark are told, and the twelve after them are not.
  expect(await boris.news()).toHaveLength(CHANGES);
  // Reaching the newest message is told although the limit is used up, so boris still learns that
  // all has been read.
  await readUpTo(last);
  expect(await boris.news()).toEqual([{ type: "updateChatOutbox", conversationId, readUpTo: last }]);
});
