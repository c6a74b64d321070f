/*
 * Takes profile pictures through their life over HTTP: slots are opened, bytes are put, the
 * picture is set, served and removed. Each test starts with a new Alice and a fresh pair of
 * addresses, announced as four bytes and two.
 */
import { once } from "node:events";
import { readdirSync } from "node:fs";
import { connect } from "node:net";
import { beforeEach, expect, it, onTestFinished } from "vitest";
import type { AvatarSlots } from "../../src/wire/records";
import { backendPerTest, befriend, type Person, signUp } from "../../tests/support/wireClient";
import { DAY_MS } from "../core/time";

const backend = backendPerTest();
let alice: Person;
let slots: AvatarSlots;

/**
 * Without kept connections, no request after a restart can land on a line to the server that has
 * stopped.
 */
const headers = { connection: "close" };
const put = async (url: string, body: string) => (await fetch(url, { method: "PUT", body, headers })).status;

beforeEach(async () => {
  alice = await signUp(backend, "alice");
  slots = await alice.call("account.uploadProfilePhoto", { sizeFull: 4, sizeSmall: 2 });
});

it("takes one upload of the announced size at an address", async () => {
  const statuses = [];
  // Eight bytes exceed the announced four, but that refusal leaves the address usable. The first
  // "full" then uses it up, so the second is refused.
  for (const body of ["too long", "full", "full"]) statuses.push(await put(slots.uploadUrl, body));
  expect(statuses).toEqual([413, 200, 403]);
});

it("sets only one's own picture, and only with both sizes", async () => {
  const mallory = await signUp(backend, "mallory");
  await put(slots.uploadUrl, "full");
  await expect(alice.call("account.updateProfilePhoto", slots)).rejects.toMatchObject({ status: 400 });
  await put(slots.uploadUrlSmall, "sm");
  // Both files are there by now, so what fails is the ownership: their blobs were opened for
  // Alice.
  await expect(mallory.call("account.updateProfilePhoto", slots)).rejects.toMatchObject({ status: 400 });
});

it("tells contacts of a picture, and serves it until a month after its removal", async () => {
  const boris = await signUp(backend, "boris");
  await Promise.all([befriend(alice, boris), put(slots.uploadUrl, "full"), put(slots.uploadUrlSmall, "sm")]);
  await alice.call("account.updateProfilePhoto", slots);
  const user = { id: alice.userId, avatarId: slots.avatarId, isContact: true };
  expect((await boris.news()).at(-1)).toMatchObject({ type: "updateUser", user });

  // An id such as "l_a12" gives the provider "l" and the code "a12", from which the file names are
  // made.
  const [provider, code] = slots.avatarId.split("_");
  const { providers } = await boris.call("account.getAvatarProviders");
  const download = () => fetch(`${providers[provider!]}/${alice.userId}/${code}_sm.jpg`, { headers });
  await alice.call("account.deleteProfilePhoto");
  await backend.restart();
  // Removal gives the picture 30 more days, so 29 is still inside them and 31 is not.
  await backend.shiftClock(29 * DAY_MS);
  expect(await (await download()).text()).toBe("sm");
  await backend.shiftClock(31 * DAY_MS);
  expect((await download()).status).toBe(404);
});

it("opens a picture once for a line on which it is asked for a hundred times and never read", async () => {
  // At 1 MiB the file is within the upload limit but larger than one 512 KiB read, so it can't be
  // finished in a single piece.
  const sizeFull = 2 ** 20;
  slots = await alice.call("account.uploadProfilePhoto", { sizeFull, sizeSmall: 2 });
  await put(slots.uploadUrl, "x".repeat(sizeFull));
  const { host, hostname, port } = new URL(backend.origin);
  const path = `/avatars/${alice.userId}/${slots.avatarId.split("_")[1]}.jpg`;
  const openFiles = () => readdirSync("/dev/fd").length;
  const before = openFiles();
  const line = connect(Number(port), hostname);
  onTestFinished(() => void line.destroy());
  line.write(`GET ${path} HTTP/1.1\r\nHost: ${host}\r\n\r\n`.repeat(100));
  // The first answer has begun to arrive by now. Nobody reads on, so the rest stays stuck behind
  // it.
  await once(line, "readable");
  // A file opened for each request would add about a hundred. The margin leaves room for the
  // connection itself.
  expect(openFiles() - before).toBeLessThan(20);
});
