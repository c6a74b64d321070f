/*
 * Drives the call history store through its actions and checks both the entries in memory and what
 * reaches the account's storage. Tests either act on a loaded history, or first write a list to
 * storage and then let the store read it. Writes run in the background, so storage is compared
 * only after the pending call work has settled. Every test begins signed in as "anna" with a
 * cleared history.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { testPlatform } from "../../platform/testing";
import {
  clearActiveAccount,
  getAccountItem,
  setAccountItem,
  setActiveAccount,
} from "../../session/account/accountScope";
import { reviveRingingCall, useCallHistoryStore } from "./callHistoryStore";
import { whenCallWorkDone } from "./callWork";
import { CALL_HISTORY_MAX, type CallHistoryEntry, countUnseenMissed } from "./historyEntries";

const MINUTE_MS = 60_000;
/**
 * Called afresh at every use, since a state object kept from before a change would still show the
 * old entries.
 */
const history = useCallHistoryStore.getState;
const ringing = (callId: string) => ({
  callId,
  peerUserId: "boris",
  peerDisplayName: "Boris",
  direction: "incoming" as const,
});
const entry = (callId: string, changes: Partial<CallHistoryEntry> = {}): CallHistoryEntry => ({
  ...ringing(callId),
  status: "ringing",
  startedAt: Date.now(),
  ...changes,
});
/**
 * Writes past the store, so the list looks like something an earlier run left behind. The entries
 * are `unknown` because storage promises no shape.
 */
const store = (...entries: unknown[]) => setAccountItem("callHistory", JSON.stringify(entries));
const outcomes = (entries: readonly CallHistoryEntry[]) =>
  entries.map(({ callId, status }) => `${callId} ${status}`);

/**
 * Gives the stored entries in their stored order as "callId status", so one comparison covers
 * order, membership and outcome. A missing item counts as an empty list.
 */
async function stored(): Promise<string[]> {
  await whenCallWorkDone();
  return outcomes(JSON.parse((await getAccountItem("callHistory")) ?? "[]"));
}

beforeEach(async () => {
  // Work left over from the previous test has to settle before the reset, or its late write could
  // land in the storage of the next test.
  await whenCallWorkDone();
  testPlatform.reset();
  await setActiveAccount("anna");
  await history().clear();
});

describe("a loaded history", () => {
  beforeEach(() => history().hydrate());

  // The second ring of "a" brings it to the front although its start stays at 1, while the
  // repeated ring of "b" leaves the rejection in place.
  it("keeps the start and the avatar of a call that rings again, and never lets a settled one ring", async () => {
    history().upsertRinging({ ...ringing("a"), peerAvatarId: "face", startedAt: 1 });
    history().upsertRinging(ringing("b"));
    history().markFinal("b", "rejected");
    history().upsertRinging(ringing("a"));
    history().upsertRinging(ringing("b"));
    expect(history().entries[0]).toMatchObject({ peerAvatarId: "face", startedAt: 1 });
    expect(await stored()).toEqual(["a ringing", "b rejected"]);
  });

  it("gives an answered call its duration once, and no other outcome", () => {
    history().upsertRinging(ringing("a"));
    history().markAnswered("a", 1000);
    history().markFinal("a", "missed");
    history().finalizeAnswered("a", 62_900);
    history().finalizeAnswered("a", 99_000);
    // From 1,000 to 62,900 are 61,900 ms, expected as 61 whole seconds. The "missed" in between
    // and the second end at 99,000 must both leave the entry alone.
    expect(history().entries).toMatchObject([{ status: "answered", endedAt: 62_900, durationSec: 61 }]);
    expect(history().takeBecameMissed()).toEqual([]);
  });

  it("counts every missed call until it is seen, but announces only incoming ones", () => {
    history().upsertRinging(ringing("in"));
    history().upsertRinging({ ...ringing("out"), direction: "outgoing" });
    for (const id of ["in", "out"]) history().markFinal(id, "missed", 5);
    // The second take comes back empty: an announcement is handed out once, so a missed call is
    // not notified twice.
    expect([history().takeBecameMissed(), history().takeBecameMissed()]).toEqual([["in"], []]);
    // Both calls ended at 5, which is later than a `seenAt` of 0. Marking as seen moves `seenAt`
    // to the present, and neither counts any more.
    expect(countUnseenMissed(history().entries, history().seenAt)).toBe(2);
    history().markSeen();
    expect(countUnseenMissed(history().entries, history().seenAt)).toBe(0);
  });

  it("drops the oldest call to make room", () => {
    // The `<=` is deliberate: with a maximum of 64 it adds 65 calls, c0 to c64, so exactly one has
    // to go and c1 becomes the last.
    for (let index = 0; index <= CALL_HISTORY_MAX; index++) history().upsertRinging(ringing(`c${index}`));
    expect(history().entries.at(-1)?.callId).toBe("c1");
  });
});

describe("the first read", () => {
  it("closes what the last run left open, and announces only recent calls", async () => {
    // The 9 and 11 minutes lie on either side of the age up to which a missed call is still
    // announced. Both become missed, but only "recent" is handed out.
    await store(
      entry("recent", { startedAt: Date.now() - 9 * MINUTE_MS }),
      entry("old", { startedAt: Date.now() - 11 * MINUTE_MS }),
      entry("mine", { direction: "outgoing" }),
      entry("talk", { status: "answered", answeredAt: 1 }),
    );
    await history().hydrate();
    expect(await stored()).toEqual(["recent missed", "old missed", "mine cancelled", "talk answered"]);
    expect(history().entries[3]).toEqual(expect.objectContaining({ endedAt: expect.any(Number) }));
    // Nobody knows when the interrupted talk really stopped, so it gets an end but no duration.
    expect(history().entries[3]?.durationSec).toBeUndefined();
    expect(history().takeBecameMissed()).toEqual(["recent"]);
    expect([history().takeCutOff(), history().takeCutOff()]).toEqual([["mine", "talk"], []]);
  });

  it("takes back its guess for a call that still rings, but not for one that is known to be over", async () => {
    await store(entry("alive"), entry("over"), entry("missed", { status: "missed", endedAt: 1 }));
    await history().hydrate();
    // Has to come before the revival: it turns the guess about "over" into a fact, which the
    // revival then respects. The entry "missed" was stored that way, so it is no guess of this
    // read either.
    history().confirmEnded("over");
    for (const id of ["alive", "over", "missed"]) await reviveRingingCall(id);
    expect(await stored()).toEqual(["alive ringing", "over missed", "missed missed"]);
    expect(history().entries[0]?.endedAt).toBeUndefined();
    expect(history().takeBecameMissed()).toEqual(["over"]);
  });

  it.each([
    ["while it runs", true],
    ["before it", false],
  ])("is not overwritten by changes made %s", async (_, hasBegun) => {
    await store(entry("taken"), entry("declined", { status: "rejected" }));
    // Not awaited, so that the changes below arrive while the read is still pending. In the other
    // case nothing calls `hydrate`, and the stored entries are expected to turn up all the same.
    if (hasBegun) void history().hydrate();
    history().upsertRinging(ringing("new"));
    history().upsertRinging(ringing("declined"));
    history().markAnswered("taken");
    expect(await stored()).toEqual(["new ringing", "taken answered", "declined rejected"]);
  });

  // Broken JSON, JSON that is no list, and a list whose only item is no entry.
  it.each(["{", '{"a":1}', "[null]"])("finds nothing in %s", async (text) => {
    await setAccountItem("callHistory", text);
    await history().hydrate();
    expect(history().entries).toEqual([]);
  });

  it("changes nothing when a sign-out overtakes it", async () => {
    await store(entry("a"));
    await setAccountItem("callHistorySeenAt", "5");
    // The clearing starts while the read is pending. What the read brings back must not refill the
    // memory, and `keepDisk` leaves the stored list as it was.
    await Promise.all([history().hydrate(), history().clear({ keepDisk: true })]);
    expect(history()).toMatchObject({ entries: [], seenAt: 0 });
    expect(await stored()).toEqual(["a ringing"]);
  });
});

describe("a call that closes", () => {
  // The second column tells whether the account is already gone when the call closes, and the
  // third who signs in next. Anna must find her old entry again, and Vera must see nothing of it.
  it.each([
    ["after a sign-out does not cost the account its history", true, "anna", ["new ringing", "old rejected"]],
    ["during a sign-out does not hand the history to the next account", false, "vera", ["new ringing"]],
  ])("%s", async (_, isSignedOut, nextAccount, expected) => {
    await store(entry("old", { status: "rejected" }));
    await history().clear({ keepDisk: true });
    if (isSignedOut) await clearActiveAccount();
    // The memory is empty by now and knows no such call. Were this emptiness written out, it would
    // replace the stored list.
    history().finalizeAnswered("closing");
    await whenCallWorkDone();

    await setActiveAccount(nextAccount);
    await history().hydrate();
    history().upsertRinging(ringing("new"));
    expect(await stored()).toEqual(expected);
  });
});
