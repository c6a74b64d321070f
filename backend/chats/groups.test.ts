/*
 * Drives group chats through the calls a device would make, with alice as admin and boris and
 * carol as plain members. A new group is made before each test and its updates are read off, so
 * what news() gives afterwards comes from the test itself. The first part covers managing a group,
 * pins and invites; the second covers messages, which need a room key shared with the other
 * members' devices beforehand.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { MAX_PINS_OF_MEMBER } from "../../src/wire/constants";
import {
  addTablet,
  backendPerTest,
  befriend,
  type Hub,
  type Person,
  refusalOf,
  signUp,
} from "../../tests/support/wireClient";

const backend = backendPerTest();
let alice: Person;
let boris: Person;
let carol: Person;
/**
 * Kept as an object so that it can be spread into a request as its conversationId.
 */
let group: { conversationId: string };

const create = (randomId: string, ...members: Person[]) =>
  alice.call("chat.createGroup", {
    randomId,
    title: "Walks",
    userIds: members.map(({ asInput }) => asInput),
  });
const remove = (by: Person, whom: Person) =>
  by.call("chat.deleteParticipants", { ...group, userIds: [whom.asInput] });
const setRole = (by: Person, whom: Person, role: "admin" | "member") =>
  by.call("chat.updateParticipantRole", { ...group, userId: whom.asInput, role });
/**
 * The target names alice as sender whoever pins, and the tests use invented message ids without
 * sending such messages.
 */
const pin = (by: Person, msgId: string, scope: "self" | "all", pinned = true) =>
  by.call("chat.updatePinnedMessage", { ...group, target: { senderId: alice.userId, msgId }, scope, pinned });

beforeEach(async () => {
  [alice, boris, carol] = await Promise.all([
    signUp(backend, "alice"),
    signUp(backend, "boris"),
    signUp(backend, "carol"),
  ]);
  // Must come before the group is made, since createGroup refuses people who are not the creator's
  // contacts. Boris and carol are not befriended with each other.
  await Promise.all([befriend(alice, boris), befriend(alice, carol)]);
  await Promise.all([alice, boris, carol].map((person) => person.publishKeys()));
  group = { conversationId: (await create("first", boris, carol)).conversationId };
  // Reads off the updates about the creation; otherwise the tests that expect an empty or exact
  // list would fail.
  await Promise.all([alice, boris, carol].map((person) => person.news()));
});

it("takes only so many pins for all from one member, until some are undone", async () => {
  const ids = Array.from({ length: MAX_PINS_OF_MEMBER }, (_, n) => `made up ${n}`);
  for (const id of ids) await pin(alice, id, "all");
  const more = () => refusalOf(pin(alice, "one more", "all"));
  // The first attempt is one pin over the limit. The second is a private pin whose id has 129
  // characters, and it is refused with the same code.
  expect([await more(), await refusalOf(pin(alice, "x".repeat(129), "self"))]).toEqual([
    "INPUT_INVALID",
    "INPUT_INVALID",
  ]);
  // Pinning for all takes an admin, so boris is promoted first. His pin and alice's private one
  // must not use up her allowance: with a limit of N she goes down to N - 1 by the undo, and "one
  // more" fills the freed place.
  await setRole(alice, boris, "admin");
  await Promise.all([pin(boris, "his", "all"), pin(alice, "own", "self"), pin(alice, ids[0]!, "all", false)]);
  expect(await more()).toBe("ok");
});

describe("managing a group", () => {
  it("makes one group of a repeated request", async () => {
    // "first" is the randomId already used in the setup, so the earlier group comes back. That
    // boris hears nothing shows that no second group was announced.
    expect(await create("first", boris, carol)).toMatchObject(group);
    expect(await boris.news()).toEqual([]);
  });

  // The attempts are functions because the table is built before the setup has run, when alice,
  // boris and group are still unset.
  it.each<[string, string, () => Promise<unknown>]>([
    [
      "a member renaming it",
      "CHAT_NOT_ADMIN",
      () => boris.call("chat.updateTitle", { ...group, title: "Mine" }),
    ],
    ["a member removing another", "CHAT_NOT_ADMIN", () => remove(boris, carol)],
    ["a member promoting himself", "CHAT_NOT_ADMIN", () => setRole(boris, boris, "admin")],
    ["a member pinning for all", "CHAT_NOT_ADMIN", () => pin(boris, "m", "all")],
    ["a member asking for the invite", "CHAT_NOT_ADMIN", () => boris.call("chat.exportInvite", group)],
    [
      "a member deleting it",
      "CHAT_NOT_ADMIN",
      () => boris.call("chat.deleteConversation", { ...group, revoke: true }),
    ],
    ["the last admin leaving", "CHAT_LAST_ADMIN", () => remove(alice, alice)],
    ["the last admin stepping down", "CHAT_LAST_ADMIN", () => setRole(alice, alice, "member")],
    [
      "a stranger being put in",
      "CONTACT_NOT_FOUND",
      async () => create("second", boris, await signUp(backend, "daria")),
    ],
  ])("refuses %s", async (_, error, attempt) => {
    await expect(attempt()).rejects.toMatchObject({ error });
    // A refusal has to come before anything is announced. In the last row boris is invited
    // together with the stranger, so a group made before the contact check would show up here.
    expect(await boris.news()).toEqual([]);
  });

  it("tells every device of a change, the one that made it too", async () => {
    const tablet = await addTablet(backend, alice);
    // The tablet joins after the setup, so both devices of alice are read off before the changes
    // start.
    await Promise.all([alice.news(), tablet.news()]);
    await alice.call("chat.updateTitle", { ...group, title: "Runs" });
    await remove(alice, carol);

    const changes = [
      { type: "updateChatTitle", title: "Runs" },
      {
        type: "updateChatParticipants",
        userId: carol.userId,
        byUserId: alice.userId,
        action: { type: "deleted" },
      },
    ];
    const news = await Promise.all([alice, tablet, boris, carol].map((person) => person.news()));
    // Carol hears of her own removal too, because it is announced while she is still a member. The
    // next call shows that her access ends right after.
    expect(news).toMatchObject([changes, changes, changes, changes]);
    await expect(carol.call("chat.getConversation", { id: group.conversationId })).rejects.toMatchObject({
      error: "CHAT_NOT_PARTICIPANT",
    });
  });

  it("lets people in by the present invite only, once", async () => {
    const daria = await signUp(backend, "daria");
    // The token is sent in capitals to check that its case does not matter.
    const join = ({ inviteToken }: { inviteToken: string }) =>
      daria.call("chat.importInvite", { token: inviteToken.toUpperCase() });
    const old = await alice.call("chat.exportInvite", group);
    // Exporting twice gives the same token; it takes a reset to replace it, after which the old
    // one is refused.
    expect(await alice.call("chat.exportInvite", group)).toEqual(old);
    const present = await alice.call("chat.resetInvite", group);

    await expect(join(old)).rejects.toMatchObject({ error: "CHAT_INVITE_INVALID" });
    // The second join finds daria already a member and just returns the group, so boris hears of
    // one arrival and not two.
    expect([await join(present), await join(present)]).toMatchObject([group, group]);
    expect(await boris.news()).toMatchObject([{ userId: daria.userId, byUserId: daria.userId }]);
    expect((await daria.call("chat.getConversations")).conversations).toMatchObject([{ title: "Walks" }]);
  });

  it("freezes a closed group, which can still be left, and deletes it behind the last one", async () => {
    await backend.control("moderate", { ...group, closed: true });
    // Alice is an admin, so it is the closing that stops her and not her role.
    await expect(remove(alice, boris)).rejects.toMatchObject({ error: "CHAT_CLOSED" });
    // Alice goes last: as the one admin she could not leave while boris or carol remained. Her
    // leaving empties the group, which deletes it.
    for (const person of [boris, carol, alice]) await remove(person, person);
    // CHAT_NOT_FOUND tells a deleted group from one she has merely left, which would give
    // CHAT_NOT_PARTICIPANT.
    await expect(alice.call("chat.getPinnedMessages", group)).rejects.toMatchObject({
      error: "CHAT_NOT_FOUND",
    });
  });

  it("shows each member the common pins and their own, newest first", async () => {
    await pin(alice, "common", "all");
    // Both pin the same message privately, so that carol's undo can be seen to leave boris's pin
    // alone.
    await pin(boris, "private", "self");
    await pin(carol, "private", "self");
    expect(await pin(carol, "private", "self", false)).toEqual({});

    const pinsOf = async (person: Person) =>
      (await person.call("chat.getPinnedMessages", group)).pins.map(({ msgId }) => msgId);
    expect([await pinsOf(boris), await pinsOf(carol)]).toEqual([["private", "common"], ["common"]]);
    // The private pins of the others do not reach alice.
    expect(await alice.news()).toMatchObject([{ type: "updateMessagePinned", msgId: "common" }]);
  });
});

describe("a group message", () => {
  let hub: Hub;
  const megolmSessionId = "session";
  const share = (...people: Person[]) =>
    hub.invoke("SendRoomKeys", {
      ...group,
      megolmSessionId,
      keys: people.map((each) => each.payload("key")),
    });
  const send = () =>
    hub.invoke("SendMessage", {
      ...group,
      megolmSessionId,
      envelopeKind: "megolm_message",
      encryptedPayload: "hi",
    });
  // Connects the person and lists the envelope kinds in the order they arrive, so a test can check
  // order as well as delivery.
  const kindsFor = async (person: Person) =>
    (await (await person.connect()).heard()).envelopes.map(({ envelopeKind }) => envelopeKind);
  const staleFor = ({ userId, address }: Person) => ({
    error: "E2EE_DEVICE_LIST_STALE",
    userIds: [userId],
    devices: [address],
  });

  beforeEach(async () => {
    hub = await alice.connect();
  });

  it("goes out only when every device holds its key, which arrives first", async () => {
    await share(boris);
    // Boris already has the key, so the refusal must name carol's account and device alone.
    await expect(send()).rejects.toMatchObject(staleFor(carol));
    await share(carol);
    await send();
    expect(await kindsFor(carol)).toEqual(["olm_room_key", "megolm_message"]);
    // The connection that sent the message gets no copy of it.
    expect((await hub.heard()).envelopes).toEqual([]);
  });

  it("counts no key that another member claims to have shared", async () => {
    await share(boris);
    // Boris uses alice's session id for a payload of his own to carol. If it counted, alice's
    // message would go out although carol has no key from her.
    const keys = [carol.payload("noise")];
    await (await boris.connect()).invoke("SendRoomKeys", { ...group, megolmSessionId, keys });
    await expect(send()).rejects.toMatchObject(staleFor(carol));
  });

  it("does not count a key that went to a device's former keys", async () => {
    await share(boris, carol);
    await carol.publishKeys("new");
    await share(carol);
    await expect(send()).rejects.toMatchObject(staleFor(carol));
  });

  it("reaches nobody who has left, and does not fail because of them", async () => {
    await remove(carol, carol);
    // Alice still addresses carol, as a device with an outdated member list would; neither this
    // nor the missing member may stop the message.
    await share(boris, carol);
    await send();
    expect(await kindsFor(carol)).toEqual([]);
  });

  it("counts as read with the first reader, and only its author is told", async () => {
    // The news is compared exactly below, so one additional update would fail the test.
    await backend.control("config", { streaks: { enabled: false } });
    await share(boris, carol);
    const { createdAt } = await send();
    // Both read up to the same stamp, one after the other. The second reader moves nothing
    // forward, hence the single update for alice.
    for (const reader of [boris, carol])
      await reader.call("chat.readHistory", { ...group, maxDate: createdAt });
    expect(await alice.news()).toEqual([{ type: "updateChatOutbox", ...group, readUpTo: createdAt }]);
    expect(await carol.news()).toEqual([]);
  });
});
