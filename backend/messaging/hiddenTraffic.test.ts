/*
 * Checks the limits on group traffic that no one sees: room keys, new group sessions, and service
 * envelopes such as edits and reactions. Boris owns a group with mallory and anna, and mallory
 * floods it over `hub` until a limit bites. Each test also checks who must not suffer: other
 * members, other devices, or the sender's ordinary messages.
 */
import { beforeEach, expect, it } from "vitest";
import {
  addTablet,
  backendPerTest,
  befriend,
  type Hub,
  type Person,
  refusalOf,
  signUp,
} from "../../tests/support/wireClient";

// What no screen shows, and a phone has to work through all the same before it gets to the next message.

const LIMIT = 3;

/**
 * Small limits let a few calls reach them. Messages get twice the limit, 6 an hour, so that they
 * still pass when changes are already refused.
 */
const backend = backendPerTest({
  guards: {
    unreadKeys: LIMIT,
    groupSessionsPerDay: LIMIT,
    changesPerHour: LIMIT,
    messagesPerHour: 2 * LIMIT,
  },
});
let mallory: Person;
let anna: Person;
let boris: Person;
let hub: Hub;
let group: { conversationId: string };

beforeEach(async () => {
  [mallory, anna, boris] = await Promise.all([
    signUp(backend, "mallory"),
    signUp(backend, "annushka"),
    signUp(backend, "borislav"),
  ]);
  await Promise.all([befriend(boris, mallory), befriend(boris, anna)]);
  await Promise.all([mallory.publishKeys(), anna.publishKeys(), boris.publishKeys()]);
  const userIds = [mallory.asInput, anna.asInput];
  group = await boris.call("chat.createGroup", { randomId: "g", title: "ours", userIds });
  hub = await mallory.connect();
});

/**
 * Sends `count` keys to each person, all in one request.
 */
const sendKeys = (from: Hub, count: number, ...to: Person[]) =>
  from.invoke("SendRoomKeys", {
    ...group,
    megolmSessionId: "session",
    keys: to.flatMap((person) => Array.from({ length: count }, () => person.payload("key"))),
  });

const send = (from: Hub, more: object = {}) =>
  refusalOf(
    from.invoke("SendMessage", {
      ...group,
      envelopeKind: "megolm_message",
      encryptedPayload: "message",
      megolmSessionId: "session",
      ...more,
    }),
  );

/**
 * Acknowledges what it has read, so a second call returns only what came since.
 */
async function backlogOf(person: Person) {
  const { envelopes } = await (await person.connect()).heard();
  await person.call("chat.ackMessages", { ids: envelopes.map(({ id }) => id) });
  return envelopes.map(({ encryptedPayload }) => encryptedPayload);
}

it("a flood of keys leaves a device a few of them, and those of others, and its sender may still write", async () => {
  // Two of the three keys allowed are used up before the restart, so the count has to survive it.
  await sendKeys(hub, LIMIT - 1, boris, anna);
  await backend.restart();
  hub = await mallory.connect();
  await sendKeys(hub, 100, boris);
  await sendKeys(await anna.connect(), 1, boris);
  expect(await send(hub)).toBe("ok");
  // Of mallory's 102 keys 3 are left, and anna's makes 4.
  expect(await backlogOf(boris)).toEqual([...Array(LIMIT + 1).fill("key"), "message"]);

  // Once the device has fetched its keys, there is room again, for three and no more.
  await sendKeys(hub, 100, boris);
  expect(await backlogOf(boris)).toEqual(Array(LIMIT).fill("key"));
});

it("group sessions without end are refused, but neither those in use nor those of others", async () => {
  const begin = (from: Hub, megolmSessionId: string) =>
    refusalOf(from.invoke("SendRoomKeys", { ...group, megolmSessionId, keys: [boris.payload("key")] }));
  for (let turn = 0; turn < LIMIT; turn++) expect(await begin(hub, `${turn}`)).toBe("ok");
  // A fourth session is too many, but "0" is already known and may go on.
  expect([await begin(hub, "more"), await begin(hub, "0")]).toEqual(["FLOOD_WAIT", "ok"]);
  expect(await begin(await anna.connect(), "more")).toBe("ok");
});

it("edits, deletions and reactions are refused when they are too many, but not yet messages, and not the owner's for a thief's", async () => {
  const tablet = await addTablet(backend, mallory);
  await tablet.publishKeys();
  // Each of mallory's two devices hands its key to all other devices in the group, since no group
  // message goes out while a member lacks its key.
  await sendKeys(hub, 1, anna, boris, tablet);
  const stolen = await tablet.connect();
  await sendKeys(stolen, 1, anna, boris, mallory);

  const changes = [];
  // Runs one turn more than the limit: three pass and the fourth is refused.
  for (let turn = 0; turn <= LIMIT; turn++) changes.push(await send(stolen, { service: true }));
  expect(changes).toEqual([...Array(LIMIT).fill("ok"), "FLOOD_WAIT"]);
  // The owner's phone has a count of its own, though it belongs to the same account.
  expect([await send(stolen), await send(hub, { service: true })]).toEqual(["ok", "ok"]);

  // What is hidden need not say so.
  const unmarked = [];
  for (let turn = 1; turn <= 2 * LIMIT; turn++) unmarked.push(await send(stolen));
  // One message already went out above, so five more fill the six and the next is refused.
  expect(unmarked).toEqual([...Array(2 * LIMIT - 1).fill("ok"), "FLOOD_WAIT"]);
});
