/*
 * Follows encrypted media through a real backend: reserving a slot, putting the body at its
 * address, reading, forwarding, deleting and expiring. Alice owns the conversation's uploads,
 * Boris is its other member, and Vera stands outside it. Some tests also read the blob folders on
 * disk, since a refusal alone would not show that no bytes were left behind.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, it } from "vitest";
import { backendPerTest, befriend, type Person, signUp } from "../../tests/support/wireClient";
import { DAY_MS } from "../core/time";

const backend = backendPerTest();
let alice: Person;
let boris: Person;
let vera: Person;
let conversationId: string;

const headers = { connection: "close" };
const put = async (url: string, body: string) => (await fetch(url, { method: "PUT", body, headers })).status;
/**
 * The random id is the same unless given, so two calls within a test count as one request
 * repeated.
 */
const slotFor = (size: number, randomId = "r") =>
  alice.call("chat.uploadMedia", { conversationId, randomId, size });
const refusedAs = (call: Promise<unknown>, error: string) => expect(call).rejects.toMatchObject({ error });
/**
 * Drafts are listed too, so a body that was only partly written would show up.
 */
const storedFiles = () =>
  ["blobs", "blobs.drafts"].flatMap((folder) => readdirSync(join(backend.dataDir, folder)));

/**
 * The length in characters equals that in bytes only for plain ASCII, which the bodies here are.
 */
async function upload(body: string): Promise<string> {
  const { uploadUrl, blobId } = await slotFor(body.length);
  await put(uploadUrl, body);
  return blobId;
}

async function download(reader: Person, blobId: string): Promise<string> {
  const { downloadUrl } = await reader.call("chat.getMediaUrl", { blobId });
  return (await fetch(downloadUrl, { headers })).text();
}

async function chatOf(one: Person, other: Person): Promise<string> {
  await befriend(one, other);
  return (await one.call("chat.resolveDirect", { userId: other.asInput })).conversationId;
}

beforeEach(async () => {
  [alice, boris, vera] = await Promise.all([
    signUp(backend, "alice"),
    signUp(backend, "boris"),
    signUp(backend, "veronika"),
  ]);
  conversationId = await chatOf(alice, boris);
});

it("keeps nothing of a body of the wrong length, and takes one upload at an address", async () => {
  const { uploadUrl, blobId } = await slotFor(4);
  // The elements are evaluated in order, so the folders are read after both attempts. Eight bytes
  // for a slot of four give 413, and three give 400.
  expect([await put(uploadUrl, "too long"), await put(uploadUrl, "cut"), storedFiles()]).toEqual([
    413,
    400,
    [],
  ]);
  await refusedAs(download(boris, blobId), "CHAT_MEDIA_NOT_FOUND");
  // The failed attempts have not used up the address, but the first complete body does.
  expect([await put(uploadUrl, "good"), await put(uploadUrl, "evil")]).toEqual([200, 403]);

  await backend.restart();
  const { downloadUrl } = await boris.call("chat.getMediaUrl", { blobId });
  // A download address takes no upload, and the refused attempt does not spend it: the fetch below
  // still works, and only the one after that is refused.
  expect(await put(downloadUrl, "evil")).toBe(403);
  const answer = await fetch(downloadUrl, { headers });
  expect([await answer.text(), answer.headers.get("content-type")]).toEqual([
    "good",
    "application/octet-stream",
  ]);
  expect((await fetch(downloadUrl, { headers })).status).toBe(403);
});

it("gives a repeated request the same blob, which the earlier attempt can no longer overwrite", async () => {
  const [first, second] = [await slotFor(3), await slotFor(3)];
  expect([await put(second.uploadUrl, "new"), await put(first.uploadUrl, "old")]).toEqual([200, 403]);
  expect(await download(boris, first.blobId)).toBe("new");
});

it("allows for the cipher's tags on top of the account's limit, and no more", async () => {
  // The limit is 100 pieces of 1 MiB, each with a tag of 16 bytes, so 1,600 bytes come on top:
  // 104,859,200 in all.
  const largest = 104857600 + 100 * 16;
  await slotFor(largest);
  await expect(slotFor(largest + 1)).rejects.toMatchObject({
    error: "CHAT_MEDIA_TOO_LARGE",
    limit: 104857600,
  });
});

it("lets an outsider do nothing, and a member not delete another's blob", async () => {
  const blobId = await upload("secret");
  // Vera may post in `own`, so only the unreadable source can stop her. Boris can read the source
  // but is no member of `foreign`, so there the target stops him.
  const [own, foreign] = [await chatOf(vera, boris), await chatOf(vera, alice)];
  await refusedAs(
    vera.call("chat.uploadMedia", { conversationId, randomId: "r", size: 1 }),
    "CHAT_NOT_PARTICIPANT",
  );
  await refusedAs(download(vera, blobId), "CHAT_MEDIA_NOT_FOUND");
  await refusedAs(vera.call("chat.forwardMedia", { blobId, toConversationId: own }), "CHAT_MEDIA_NOT_FOUND");
  await refusedAs(
    boris.call("chat.forwardMedia", { blobId, toConversationId: foreign }),
    "CHAT_NOT_PARTICIPANT",
  );
  await refusedAs(boris.call("chat.deleteMedia", { blobIds: [blobId] }), "FORBIDDEN");
  expect(await download(boris, blobId)).toBe("secret");
});

it("tells the members of a deletion, which leaves a forwarded copy alone until it expires", async () => {
  const blobId = await upload("photo");
  const copy = await boris.call("chat.forwardMedia", { blobId, toConversationId: await chatOf(boris, vera) });
  // The unknown id neither fails the call nor appears in the update.
  await alice.call("chat.deleteMedia", { blobIds: [blobId, "unknown"] });
  expect((await boris.news()).at(-1)).toMatchObject({
    type: "updateChatMediaDeleted",
    blobIds: [blobId],
    reason: "author",
  });
  await refusedAs(download(boris, blobId), "CHAT_MEDIA_DELETED");
  expect(await download(vera, copy.blobId)).toBe("photo");

  // Media live for 90 days. A day before that only the copy is left, as the deletion has already
  // removed the original's file, and a day after it the copy is gone too.
  await backend.shiftClock(89 * DAY_MS);
  expect(storedFiles()).toEqual([copy.blobId]);
  await backend.shiftClock(91 * DAY_MS);
  expect(storedFiles()).toEqual([]);
});
