/*
 * Runs the life of a mood through the wire API against a fresh backend for each test: upload,
 * save, show, expire, delete. Two befriended users stand ready each time, alice as the owner and
 * boris as the one who looks at her card. The tests share the helpers that upload and save, and
 * they move the backend's clock instead of waiting for hours to pass.
 */
import { beforeEach, expect, it } from "vitest";
import {
  backendPerTest,
  befriend,
  type Person,
  refusalOf,
  signIn,
  signUp,
} from "../../tests/support/wireClient";
import { HOUR_MS } from "../core/time";

const backend = backendPerTest({ guards: { newsPerDay: 3, hashCost: 2 } });
const headers = { connection: "close" };
let alice: Person;
let boris: Person;

/**
 * Opens the slots and fills them, but does not save, so the id belongs to no mood yet. Each size
 * is 1 because the body "x" is one byte.
 */
async function upload(owner: Person): Promise<string> {
  const { moodId, ...urls } = await owner.call("account.uploadMoodPhoto", {
    sizeFull: 1,
    sizeSmall: 1,
    sizeVideo: 1,
  });
  // The clip's address is optional in the answer, but it is present here because sizeVideo was
  // given.
  for (const url of [urls.uploadUrl, urls.uploadUrlSmall, urls.uploadUrlVideo!])
    await fetch(url, { method: "PUT", body: "x", headers });
  return moodId;
}

async function addMood(): Promise<string> {
  const moodId = await upload(alice);
  await alice.call("account.saveMoodPhoto", { moodId, kind: "wink" });
  return moodId;
}

/**
 * Gives undefined if no card comes back and null if the card has no mood, so toBeNull also proves
 * that the card is still visible.
 */
const seenByBoris = async () => (await boris.call("users.getUsers", { id: [alice.userId] }))[0]?.mood;

beforeEach(async () => {
  [alice, boris] = await Promise.all([signUp(backend, "alice"), signUp(backend, "boris")]);
  await befriend(alice, boris);
});

it("shows a mood for its hours and then ends it by itself, also after a restart", async () => {
  const moodId = await addMood();
  await alice.call("account.setMood", { moodId, hours: 4 });
  await backend.restart();
  expect(await seenByBoris()).toMatchObject({ id: moodId, kind: "wink", hasVideo: true });
  // The mood's end is reached exactly, which is enough, since a mood whose end equals the present
  // time counts as over.
  await backend.shiftClock(4 * HOUR_MS);
  // The tokens have run out as well.
  alice = await signIn(backend, "alice", alice.deviceId);
  boris = await signIn(backend, "boris", boris.deviceId);
  // The timer looks once a second, so the mood may still be there at first and the test has to
  // poll.
  await expect.poll(seenByBoris, { timeout: 5000 }).toBeNull();
  expect((await boris.news()).at(-1)).toMatchObject({ type: "updateUser", user: { mood: null } });
  // Only the showing has ended. The picture stays in its slot and can be set again.
  expect(await alice.call("account.getMoodPhotos")).toMatchObject({
    photos: [{ id: moodId }],
    activeMoodId: null,
  });
});

it("tells those who watch the user at once, but nobody whom the user has blocked", async () => {
  const moodId = await addMood();
  const carol = await signUp(backend, "carol");
  await befriend(alice, carol);
  const hubs = await Promise.all([boris.connect(), carol.connect()]);
  // Both watch before the block, so boris's silence comes from the block and not from a missing
  // subscription.
  for (const hub of hubs) await hub.invoke("WatchUser", alice.userId);
  await alice.call("contacts.block", { id: boris.asInput });
  await alice.call("account.setMood", { moodId, hours: 4 });
  const [toBoris, toCarol] = await Promise.all(hubs.map((hub) => hub.heard()));
  expect(toBoris?.events).toEqual([]);
  expect(toCarol?.events).toEqual([{ type: "userMoodChanged", userId: alice.userId }]);
});

it("keeps a mood's files until it is deleted, which also takes it off", async () => {
  const moodId = await addMood();
  // The clip is served under the owner's id and the mood's id without its first two characters.
  const clip = () => fetch(`${backend.origin}/avatars/${alice.userId}/${moodId.slice(2)}.mp4`, { headers });
  // More than a day later the saved files must still be there, as saving lifts their time limit.
  await backend.shiftClock(25 * HOUR_MS);
  expect((await clip()).headers.get("content-type")).toBe("video/mp4");
  await backend.shiftClock(0);
  await alice.call("account.setMood", { moodId, hours: 4 });
  await alice.call("account.deleteMoodPhoto", { moodId });
  // Deleting the mood that is being shown has to clear the card as well as remove the files.
  expect([await seenByBoris(), (await clip()).status]).toEqual([null, 404]);
});

it("refuses what is another user's, out of bounds or too often", async () => {
  // The two extra uploads are made while slots are free, because openMoodSlots refuses as soon as
  // all five are taken.
  const [moodId, unsaved, sixth] = [await addMood(), await upload(alice), await upload(alice)];
  const setMood = (hours?: number) => refusalOf(alice.call("account.setMood", { moodId, hours }));
  // Another user's mood gets the same refusal as one that does not exist, whether it is saved or
  // not.
  expect([
    await refusalOf(boris.call("account.saveMoodPhoto", { moodId: unsaved, kind: "wink" })),
    await refusalOf(boris.call("account.setMood", { moodId, hours: 4 })),
    await refusalOf(boris.call("account.deleteMoodPhoto", { moodId })),
  ]).toEqual(Array(3).fill("MOOD_PHOTO_NOT_FOUND"));
  expect([
    await refusalOf(alice.call("account.saveMoodPhoto", { moodId: unsaved, kind: "bored" })),
    await refusalOf(alice.call("account.updateProfilePhoto", { avatarId: moodId })),
    await setMood(49),
    await setMood(),
  ]).toEqual(Array(4).fill("INPUT_INVALID"));
  // 48 hours is the longest time allowed by default, so it passes where 49 did not. The hours are
  // checked before the call is counted, so the refused 49 used up nothing of the daily allowance.
  expect([await setMood(48), await setMood(4), await setMood(4)]).toEqual(["ok", "ok", "FLOOD_WAIT"]);

  // The first mood holds slot 1, so four more fill all five.
  for (let slot = 2; slot <= 5; slot++) await addMood();
  // Saving a saved mood again is still "ok" with full slots, because saveMood looks for a repeat
  // before it counts. The sixth was uploaded in time but is refused when saved, and a new upload
  // is refused before any address is given out.
  expect([
    await refusalOf(alice.call("account.saveMoodPhoto", { moodId, kind: "wink" })),
    await refusalOf(alice.call("account.saveMoodPhoto", { moodId: sixth, kind: "wink" })),
    await refusalOf(upload(alice)),
  ]).toEqual(["ok", "MOOD_SLOTS_FULL", "MOOD_SLOTS_FULL"]);
});
