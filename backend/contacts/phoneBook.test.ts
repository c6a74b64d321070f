/*
 * Tests how uploaded phone books make contacts. Numbers arrive in batches chained by hashes, only
 * a confirmation puts the book in force, and two accounts match when each has saved the other's
 * number. Both accounts therefore get a known number before each test. Some tests upload a whole
 * book in one step, others stop between batch and confirmation to look at the unfinished chain.
 */
import { beforeEach, expect, it } from "vitest";
import { addTablet, backendPerTest, befriend, type Person, signUp } from "../../tests/support/wireClient";

const backend = backendPerTest();
/**
 * The third number belongs to nobody until a test assigns it.
 */
const [ALICES, BORISS, OTHER] = ["+79001110001", "+79001110002", "+79001110003"];
const BROKEN = { error: "IMPORT_HASH_INVALID" };

let alice: Person;
let boris: Person;

beforeEach(async () => {
  [alice, boris] = await Promise.all([signUp(backend, "alice"), signUp(backend, "boris")]);
  await backend.control("user", { userId: alice.userId, phoneNumber: ALICES });
  await backend.control("user", { userId: boris.userId, phoneNumber: BORISS });
});

/**
 * A null hash starts a new chain. The returned hash is the one that the next batch or the
 * confirmation must bring.
 */
const send = async ({ call }: Person, importHash: string | null, ...contacts: string[]) =>
  (await call("contacts.importContacts", { importHash, contacts })).importHash;
const confirm = ({ call }: Person, importHash: string) => call("contacts.confirmImport", { importHash });
const upload = async (person: Person, ...numbers: string[]) =>
  confirm(person, await send(person, null, ...numbers));
const contactsOf = async ({ call }: Person) =>
  (await call("contacts.getContacts")).contacts.map(({ userId, phoneNumber }) => [userId, phoneNumber]);

it("makes contacts of two who saved each other, at the confirmation and across a restart", async () => {
  // Alice's own number is in her book as well, and she must not become her own contact through it.
  await upload(alice, BORISS, ALICES);
  const first = await send(boris, null, ALICES);
  await backend.restart();
  const last = await send(boris, first, OTHER);
  // Boris has sent alice's number but not confirmed it, so there is no match yet.
  expect(await contactsOf(alice)).toEqual([]);

  await alice.news();
  await confirm(boris, last);
  await backend.restart();
  expect(await contactsOf(alice)).toEqual([[boris.userId, BORISS]]);
  expect(await contactsOf(boris)).toEqual([[alice.userId, ALICES]]);
  expect(await alice.news()).toMatchObject([{ userId: boris.userId, action: { type: "imported" } }]);
});

it("matches a number that is confirmed after both uploads", async () => {
  await upload(alice, OTHER);
  await upload(boris, ALICES);
  // Alice saved this number before boris had it. The change of his number completes the pair
  // without another upload.
  await backend.control("user", { userId: boris.userId, phoneNumber: OTHER });
  expect(await contactsOf(alice)).toEqual([[boris.userId, OTHER]]);
});

it("does not tell a contact's number to one who only guessed it", async () => {
  await befriend(alice, boris);
  await upload(alice, BORISS);
  // They are contacts by request, but boris has uploaded no book, so his number stays hidden from
  // alice.
  expect(await contactsOf(alice)).toEqual([[boris.userId, undefined]]);
});

// The calls are wrapped in functions because this table is built before beforeEach has assigned
// alice and boris.
it.each([
  ["blocked", () => alice.call("contacts.block", { id: boris.asInput })],
  ["removed", () => alice.call("contacts.deleteContacts", { id: [boris.asInput] })],
])("does not bring back somebody who was %s", async (_, part) => {
  await befriend(alice, boris);
  await part();
  await upload(alice, BORISS);
  await upload(boris, ALICES);
  // Both books now hold the other's number, yet the earlier block or removal outweighs the match.
  expect(await contactsOf(boris)).toEqual([]);
});

it("refuses a hash that is spent, foreign or made up", async () => {
  const spent = await send(alice, null, OTHER);
  // This batch replaces the hash of the chain, so the one it brought is spent from here on.
  const last = await send(alice, spent, BORISS);
  await expect(send(alice, spent, OTHER)).rejects.toMatchObject(BROKEN);
  await expect(confirm(alice, spent)).rejects.toMatchObject(BROKEN);
  await expect(confirm(alice, "")).rejects.toMatchObject(BROKEN);
  // A chain belongs to the device that sent it, so alice's valid hash means nothing on the device
  // of boris.
  await expect(confirm(boris, last)).rejects.toMatchObject(BROKEN);
  await confirm(alice, last);
  await expect(confirm(alice, last)).rejects.toMatchObject(BROKEN);
});

it("forgets the book and the running chains of all devices when the consent is withdrawn", async () => {
  const tablet = await addTablet(backend, alice);
  await upload(alice, BORISS);
  // The tablet has its own unfinished chain, which the reset on alice's other device must end too.
  const running = await send(tablet, null, BORISS);
  await alice.call("contacts.resetSaved");

  await expect(send(tablet, running, OTHER)).rejects.toMatchObject(BROKEN);
  await expect(confirm(tablet, running)).rejects.toMatchObject(BROKEN);
  // Boris now saves alice's number, but her book is gone, and one side alone makes no contact.
  await upload(boris, ALICES);
  expect(await contactsOf(boris)).toEqual([]);
});
