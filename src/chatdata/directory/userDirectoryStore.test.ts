/*
 * Checks what the user directory learns from cards and hints, and how that is merged with the
 * directory stored for the account. The tests compare the whole of `byId`, so each needs a fresh
 * stay and an empty store.
 */
import { beforeEach, expect, it } from "vitest";
import { testPlatform } from "../../platform/testing";
import { getAccountItem, setAccountItem, setActiveAccount } from "../../session/account/accountScope";
import { beginStay, endStay } from "../../session/account/stay";
import { useUserDirectoryStore } from "./userDirectoryStore";

const directory = useUserDirectoryStore.getState;
const anna = { displayName: "Anna", userName: "anna", avatarId: "a1", mood: null };
const putOnDisk = (byId: unknown) => setAccountItem("userDirectory", JSON.stringify(byId));
const onDisk = async () => JSON.parse((await getAccountItem("userDirectory")) ?? "null");

beforeEach(async () => {
  testPlatform.reset();
  endStay();
  await setActiveAccount("me");
  beginStay("me");
});

it("keeps a known name that a card lacks, unless the account is deleted", () => {
  // Both cards for Anna arrive in one call, and the second builds on the first. Only the display
  // name is carried over, so `userName` is gone afterwards. The null card and the empty id are
  // skipped.
  directory().rememberUsers([{ id: "anna", ...anna }, null, { id: "" }, { id: "anna", avatarId: "a2" }]);
  expect(directory().byId).toStrictEqual({ anna: { displayName: "Anna", avatarId: "a2", mood: null } });
  directory().rememberUsers([{ id: "anna", isDeleted: true }]);
  expect(directory().byId).toStrictEqual({ anna: { isDeleted: true, avatarId: null, mood: null } });
});

it("tells nobody of a card or hint that says nothing new, and takes null for no avatar", () => {
  directory().rememberUsers([{ id: "anna", ...anna }]);
  const before = directory();
  directory().rememberUsers([{ id: "anna", ...anna }]);
  directory().rememberMany([{ userId: "anna" }, { userId: "anna", avatarId: "a1" }]);
  // The state object itself must be the same, so not even an equal copy may be set.
  expect(directory()).toBe(before);

  directory().remember("anna", null);
  expect(directory().byId.anna).toEqual({ ...anna, avatarId: null });
});

it("lets the user in without the stored directory, which is read later and keeps what was learned", async () => {
  await putOnDisk({ anna, boris: { avatarId: null } });
  testPlatform.kv.fail(new Error("I/O error"));
  await directory().hydrate();
  expect([directory().hydrated, directory().byId]).toEqual([true, {}]);
  testPlatform.kv.fail(null);
  // This change leads to the stored directory being read after all: the name comes from the disk
  // and the avatar from the hint.
  directory().remember("anna", "a2");

  const merged = { anna: { ...anna, avatarId: "a2" }, boris: { avatarId: null } };
  // `remember` returns nothing to wait for, hence the polling.
  await expect.poll(onDisk).toEqual(merged);
  expect(directory().byId).toEqual(merged);
});

// These are an array, a mood without `until` and an entry without `avatarId`. In the second case
// Anna's entry is valid but is lost too, because one bad entry discards the whole directory.
it.each([
  [[anna]],
  [{ anna, boris: { avatarId: null, mood: { id: "m", hasVideo: false } } }],
  [{ boris: {} }],
])("starts empty from a malformed store (%#)", async (stored) => {
  await putOnDisk(stored);
  await directory().hydrate();
  expect(directory().hydrated).toBe(true);
  expect(directory().byId).toEqual({});
});
