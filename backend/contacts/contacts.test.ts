/*
 * Plays out the relation between two accounts through the calls that a client makes: asking,
 * answering, removing, blocking and paging through the blocked. Alice and boris are signed up anew
 * before each test. The relation is read from both sides, since the two may differ, and refusals
 * are told apart by their error codes.
 */
import { beforeEach, expect, it } from "vitest";
import { backendPerTest, befriend, type Person, signUp } from "../../tests/support/wireClient";
import { MINUTE_MS } from "../core/time";

const backend = backendPerTest();
let alice: Person;
let boris: Person;

beforeEach(async () => {
  [alice, boris] = await Promise.all([signUp(backend, "alice"), signUp(backend, "boris")]);
});

const add = (by: Person, whom: Person) => by.call("contacts.addContact", { id: whom.asInput });
const block = (by: Person, whom: Person) => by.call("contacts.block", { id: whom.asInput });

/**
 * Alice's view comes first and the common prefix is cut off, so "Blocked", "None" means that alice
 * has blocked boris and that he is not told so.
 */
async function relations() {
  const seenBy = async (person: Person, { userId }: Person) =>
    (await person.call("contacts.getRelation", { userId })).relation.type.replace("contactRelation", "");
  return [await seenBy(alice, boris), await seenBy(boris, alice)];
}

it("lets only the one who was asked accept, also by asking back", async () => {
  await add(alice, boris);
  expect(await relations()).toEqual(["RequestSent", "RequestReceived"]);
  await expect(alice.call("contacts.acceptContact", { id: boris.asInput })).rejects.toMatchObject({
    error: "CONTACT_NOT_FOUND",
  });

  // Boris asks back where he could have accepted. The two requests meet and make a contact, and
  // none may stay pending.
  await add(boris, alice);
  expect(await relations()).toEqual(["Contact", "Contact"]);
  expect(await boris.call("contacts.getRequests")).toEqual({ incoming: [], outgoing: [], users: [] });
  expect((await alice.call("contacts.getContacts")).users).toMatchObject([
    { id: boris.userId, isContact: true },
  ]);
});

it("answers a request, an acceptance and a refusal again to whoever has missed the answer", async () => {
  const to = (person: Person) => ({ id: person.asInput });
  // The calls run one after the other, and the second stands for a client that never got the first
  // answer. A refusal of either fails the test.
  const twice = async (call: () => Promise<unknown>) => [await call(), await call()];
  await twice(() => add(alice, boris));
  await twice(() => boris.call("contacts.rejectContact", to(alice)));
  expect(await relations()).toEqual(["None", "None"]);

  await add(alice, boris);
  // A repeat right after the request is answered like the first one. Two minutes later it counts
  // as a new request, which is refused while the old one is open.
  await backend.shiftClock(2 * MINUTE_MS);
  await expect(add(alice, boris)).rejects.toMatchObject({ error: "CONTACT_REQUEST_PENDING" });
  await twice(() => boris.call("contacts.acceptContact", to(alice)));
  await expect(alice.call("contacts.rejectContact", to(boris))).rejects.toMatchObject({
    error: "CONTACT_NOT_FOUND",
  });
  expect(await relations()).toEqual(["Contact", "Contact"]);
});

it("after a removal makes the chat read-only, until the removed one asks again", async () => {
  await befriend(alice, boris);
  const { conversationId } = await boris.call("chat.resolveDirect", { userId: alice.asInput });
  const target = { senderId: alice.userId, msgId: "m" };
  const pinForBoth = { conversationId, target, scope: "all", pinned: true } as const;
  // Reads away the news of the befriending, so the list at the end holds only what follows the
  // removal.
  await boris.news();
  await alice.call("contacts.deleteContacts", { id: [boris.asInput] });
  await expect(boris.call("chat.updatePinnedMessage", pinForBoth)).rejects.toMatchObject({
    error: "CONTACT_NOT_FOUND",
  });
  // Alice ended the contact, so she cannot ask for it again. Boris has to be the one who asks.
  await expect(add(alice, boris)).rejects.toMatchObject({ error: "CONTACTS_BLOCKED" });
  await befriend(boris, alice);

  // An array in toMatchObject must match in length too, so the refused pin and the refused request
  // may leave no news here.
  expect(await boris.news()).toMatchObject([
    { action: { type: "deleted" } },
    { type: "updateChatReadOnly", readOnly: true },
    { action: { type: "requested" } },
    { action: { type: "accepted" } },
    { type: "updateChatReadOnly", readOnly: false },
  ]);
});

it("hides a blocker from the blocked, whose request is void", async () => {
  // The search drops the "@" and the case, which leaves "ali". These three letters are just enough
  // for a query and begin "alice".
  const search = async () => (await boris.call("contacts.search", { q: "@ALI", limit: 20 })).users;
  await add(boris, alice);
  await block(alice, boris);
  expect(await relations()).toEqual(["Blocked", "None"]);
  expect(await search()).toEqual([]);
  await expect(add(boris, alice)).rejects.toMatchObject({ error: "USER_PRIVACY_RESTRICTED" });

  await alice.call("contacts.unblock", { id: boris.asInput });
  // Lifting the block does not revive the request that boris had sent before it.
  expect(await relations()).toEqual(["None", "None"]);
  expect(await search()).toMatchObject([{ id: alice.userId }]);
});

it("pages through the blocked, even when the last one shown has been unblocked", async () => {
  const people = [boris, await signUp(backend, "carol"), await signUp(backend, "daria")];
  for (const person of people) await block(alice, person);
  const first = await alice.call("contacts.getBlocked", { limit: 2 });
  const { nextOffsetDate: offsetDate, nextOffsetId: offsetId = "" } = first;
  // The offset names the second person shown, who now leaves the list. The next page still starts
  // in the right place, because the offset is compared with date and id and is not looked up.
  await alice.call("contacts.unblock", { id: { type: "inputUser", userId: offsetId } });
  const second = await alice.call("contacts.getBlocked", { limit: 2, offsetDate, offsetId });

  const names = [...first.users, ...second.users].map(({ userName }) => userName);
  expect(names.sort()).toEqual(["boris", "carol", "daria"]);
  // One person is left for a page of two, so there is no further page to point to.
  expect(second).not.toHaveProperty("nextOffsetDate");
});
