/*
 * Drives profile changes, public profile links and group pictures through the backend's own calls.
 * Alice and Boris are made contacts before each test, so a change that Alice makes can be checked
 * in the news that Boris gets. Where the order of calls matters, the tests await them one by one;
 * the test of the daily limit sends its renames at once.
 */
import { beforeEach, expect, it } from "vitest";
import { backendPerTest, befriend, type Person, refusalOf, signUp } from "../../tests/support/wireClient";

/**
 * A limit of six lets the test of the limit reach it with a handful of calls.
 */
const backend = backendPerTest({ guards: { newsPerDay: 6 } });
let alice: Person;
let boris: Person;

beforeEach(async () => {
  [alice, boris] = await Promise.all([signUp(backend, "alice"), signUp(backend, "boris")]);
  await befriend(alice, boris);
});

it("changes only the fields that are sent, within their limits, and tells the contacts", async () => {
  // A blank name and texts of 201 characters are refused before anything changes.
  for (const fields of [{ displayName: " " }, { displayName: "n".repeat(201) }, { about: "a".repeat(201) }]) {
    expect(await refusalOf(alice.call("account.updateProfile", fields))).toBe("INPUT_INVALID");
  }
  await alice.call("account.updateProfile", { about: "Tea" });
  await alice.call("account.updateProfile", { displayName: "Alya" });
  // The second call sent only the name, yet the card still says "Tea": a field that is left out
  // keeps its value.
  expect((await boris.news()).at(-1)).toMatchObject({ user: { displayName: "Alya", about: "Tea" } });
  // An empty text clears the field. It is stored as undefined, so readers find no `about` at all.
  await alice.call("account.updateProfile", { about: "" });
  expect((await boris.call("users.getFullUser", { id: alice.asInput })).fullUser.about).toBeUndefined();
});

it("leaves nothing in a name that would turn around what others read beside it", async () => {
  // U+202E makes the text after it run from right to left. It is dropped and the rest of the name
  // is kept.
  await alice.call("account.updateProfile", { displayName: "\u202eAlya" });
  expect((await boris.news()).at(-1)).toMatchObject({ user: { displayName: "Alya" } });
  // Nothing is left of this name once both marks are gone, so it is refused like an empty one.
  expect(await refusalOf(alice.call("account.updateProfile", { displayName: "\u202e\u2066" }))).toBe(
    "INPUT_INVALID",
  );
  await alice.call("chat.createGroup", { randomId: "r", title: "Tea\u202e", userIds: [boris.asInput] });
  expect((await boris.news()).at(-1)).toMatchObject({ type: "updateChatCreated", title: "Tea" });
});

it("keeps names on one line, where they cannot pass for a line about somebody else", async () => {
  const forged = (name: string, blank: string) => `${name}${blank}Boris left the group`;
  await alice.call("account.updateProfile", { displayName: forged("Alya", "\n") });
  expect((await boris.news()).at(-1)).toMatchObject({ user: { displayName: forged("Alya", " ") } });
  const userIds = [boris.asInput];
  // U+2028 is a line separator, which breaks a line just as "\n" does, so it becomes a space too.
  await alice.call("chat.createGroup", { randomId: "r", title: forged("Tea", "\u2028"), userIds });
  expect((await boris.news()).at(-1)).toMatchObject({ title: forged("Tea", " ") });
  const phone = { deviceId: alice.deviceId, platform: "Android", appVersion: "1", push: null } as const;
  // Sixty spaces could push the rest onto a line of its own without any line break. The run
  // shrinks to one space.
  const deviceName = forged("phone", " ".repeat(60));
  await alice.call("account.registerDevice", {
    ...phone,
    deviceName,
    voipPushToken: null,
    pushDiagnostics: null,
  });
  expect(await alice.call("account.getAuthorizations")).toMatchObject([{ deviceName: forged("phone", " ") }]);
});

it("tells the contacts only of so many changes, whichever they are: they could push all else out of their logs", async () => {
  const rename = (displayName: string) => refusalOf(alice.call("account.updateProfile", { displayName }));
  // Takes the news of the befriending out of the way, so that the count at the end covers only
  // this test.
  await boris.news();
  // There is no photo, so this is no change.
  for (let turn = 0; turn < 3; turn++) await alice.call("account.deleteProfilePhoto");
  // This takes one of the six. Five of the seven renames below fit, the last two are refused, and
  // Boris gets 1 + 5 = 6 updates.
  await alice.call("account.updateUsername", { userName: "alya_1" });
  const answers = await Promise.all(["a", "b", "c", "d", "e", "f", "g"].map(rename));
  expect(answers.filter((answer) => answer !== "ok")).toEqual(["FLOOD_WAIT", "FLOOD_WAIT"]);
  expect(await boris.news()).toHaveLength(6);
});

it("gives a user name to one user at a time, whatever its case", async () => {
  const rename = (who: Person, userName: string) =>
    refusalOf(who.call("account.updateUsername", { userName }));
  // "BORIS" clashes with "boris" because names are compared without case. "Alice" is found too,
  // but belongs to Alice herself, so she may take it.
  expect([await rename(alice, "BORIS"), await rename(alice, "a-b-c"), await rename(alice, "Alice")]).toEqual([
    "USERNAME_OCCUPIED",
    "USERNAME_INVALID",
    "ok",
  ]);
  // The same request from Boris fails while Alice holds the name and succeeds once she has moved
  // to another.
  expect([await rename(boris, "alice"), await rename(alice, "alya_1"), await rename(boris, "alice")]).toEqual(
    ["USERNAME_OCCUPIED", "ok", "ok"],
  );
  expect((await alice.call("contacts.resolveUsername", { userName: "alice" })).user.id).toBe(boris.userId);
});

// A `profile` in the link itself wins over that of the page it was opened from. A further path
// segment or an encoded line break leads nowhere.
it.each([
  ["/u/Boris/", "", "/?link=zuna%3A%2F%2Fu%2FBoris"],
  ["/u/boris", "/?profile=second", "/?link=zuna%3A%2F%2Fu%2Fboris&profile=second"],
  ["/u/boris?profile=third", "/?profile=second", "/?link=zuna%3A%2F%2Fu%2Fboris&profile=third"],
  ["/u/boris/more", "", null],
  ["/u/bo%0Aris", "", null],
])("leads the link %s, opened from %j, to %s", async (path, opener, location) => {
  const headers = { referer: backend.origin + opener };
  // Without "manual", fetch would follow the redirect and its location could not be read.
  const answer = await fetch(backend.origin + path, { headers, redirect: "manual" });
  expect(answer.headers.get("location")).toBe(location);
});

it("gives a group only a picture that was uploaded for it", async () => {
  const create = async (randomId: string) =>
    (await alice.call("chat.createGroup", { randomId, title: "ours", userIds: [boris.asInput] }))
      .conversationId;
  const [conversationId, otherId] = [await create("one"), await create("two")];
  const { avatarId, ...slots } = await alice.call("chat.uploadAvatar", {
    conversationId,
    sizeFull: 1,
    sizeSmall: 1,
  });
  for (const url of [slots.uploadUrl, slots.uploadUrlSmall])
    await fetch(url, { method: "PUT", body: "x", headers: { connection: "close" } });

  // Alice made both groups with the same member, so the refusal can only come from the picture
  // belonging to the first.
  expect(await refusalOf(alice.call("chat.updateAvatar", { conversationId: otherId, avatarId }))).toBe(
    "INPUT_INVALID",
  );
  // The refused attempt has not used the picture up.
  await alice.call("chat.updateAvatar", { conversationId, avatarId });
  expect((await boris.news()).at(-1)).toEqual({ type: "updateChatAvatar", conversationId, avatarId });
  expect(await boris.call("chat.getConversation", { id: conversationId })).toMatchObject({ avatarId });
});
