/*
 * Merges the history of one device into that of another and checks what is left. `here` is the
 * app's own database, which the merge writes to, and `there` is a separate one that stands for the
 * other device. A test fills both, then `takeIn` writes `there` to an archive, reads it into a
 * merge and settles it. The assertions look at `here`, since the archive's source is only read.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { message, openTestDb } from "../../../../tests/support/chatDatabase";
import { withFreshHistory } from "../../../../tests/support/chatHistory";
import { chatWriter } from "../../../chatdata/chatData";
import type { ChatDb } from "../../../chatdata/db/chatDb";
import { chatDbHandle } from "../../../chatdata/db/handle";
import type { ChatMessage } from "../../../chatdata/model/message";
import { now } from "../../../platform/clock";
import { currentStay } from "../../../session/account/stay";
import { createMerge } from "./mergeHistory";
import { readArchive, splitLines } from "./readArchive";
import { writeArchive } from "./writeArchive";

withFreshHistory();

const CHAT = "chat";
const REACTION = { conversationId: CHAT, targetSenderId: "peer", targetMsgId: "m", reactorId: "me" };
const text = (fields: Partial<ChatMessage> = {}) => message("m", { serverId: "s", ...fields });

let here: ChatDb;
let there: ChatDb;
beforeEach(async () => {
  here = await chatDbHandle();
  there = (await openTestDb()).db;
  for (const db of [here, there])
    await db.ensureConversation({ id: CHAT, type: "direct", peerUserId: "peer" }, { lastMessageAt: 1 });
});

async function takeIn(): Promise<void> {
  const parts: string[] = [];
  await writeArchive(there, async (part) => void parts.push(part), { userId: "anna", createdAt: 5 });
  const lines = (async function* () {
    yield* parts;
  })();
  // A merge gathers notes on one import, so each import gets a new one. `settle` comes after the
  // last row because it looks up the imported messages.
  const merge = createMerge(currentStay());
  await readArchive(splitLines(lines), merge, "anna");
  await merge.settle();
}

const edited = { body: "edited", editedAt: 200 };
const deleted = { body: "", deleted: true };
const failed: Partial<ChatMessage> = { senderId: "me", status: "failed", serverId: undefined };
const sent: Partial<ChatMessage> = { senderId: "me", status: "sent", sentAt: 150 };

async function store(
  db: ChatDb,
  { body = "m", editedAt, deleted: isDeleted, ...fields }: Partial<ChatMessage>,
) {
  // The sender is read off the built message, as `fields` may leave it to the fixture. A `body`
  // without `editedAt` is not stored, since the text changes only through the edit below.
  const { senderId } = text(fields);
  await db.clearConversationHistory(CHAT);
  await db.insertMessageWithId(text(fields));
  if (editedAt) await db.updateMessageBody(CHAT, senderId, "m", { body }, editedAt);
  if (isDeleted) await db.markMessageDeleted(CHAT, senderId, "m");
}

it.each<[string, Partial<ChatMessage>, Partial<ChatMessage>]>([
  ["a later edit", edited, { body: "earlier", editedAt: 150 }],
  ["an edit", edited, {}],
  ["a deletion", deleted, edited],
  ["a message that was sent after all", sent, failed],
])("%s wins, on whichever device it is known", async (_, newer, older) => {
  for (const [local, archived] of [
    [older, newer],
    [newer, older],
  ] as const) {
    await store(here, local);
    await store(there, archived);
    await takeIn();
    expect(await here.getRecentMessages(CHAT, 9)).toMatchObject([{ serverId: "s", ...newer }]);
  }
});

it("a deletion takes the file and the reactions along, and keeps them away", async () => {
  const unlinked = vi.spyOn(chatWriter, "applyDelete");
  await here.insertMessageWithId(text());
  await there.insertMessageWithId(text());
  for (const db of [here, there]) await db.upsertReaction({ ...REACTION, emoji: ["👍"], reactedAt: 5 });
  await there.markMessageDeleted(CHAT, "peer", "m");
  await takeIn();
  // The imported row alone does not delete the local message. `settle` finds it still undeleted
  // and sends the deletion through the writer, which takes the reactions too.
  expect(unlinked).toHaveBeenCalledOnce();
  expect(await here.getReactions(CHAT)).toEqual([]);

  // Now the other device has the message undeleted and with a reaction, while this one keeps the
  // deletion. The import must not bring the reaction back.
  await there.deleteMessageLocal(CHAT, "peer", "m");
  await there.insertMessageWithId(text());
  await there.upsertReaction({ ...REACTION, emoji: ["👍"], reactedAt: 5 });
  await takeIn();
  expect(await here.getReactions(CHAT)).toEqual([]);
});

it("the later reaction of somebody wins", async () => {
  await here.insertMessageWithId(text());
  await here.upsertReaction({ ...REACTION, emoji: ["👍"], reactedAt: 5 });
  // 6 beats the local 5. Then 4 loses to the 6 that the first round has stored, so both rounds
  // expect the same emoji.
  for (const [emoji, reactedAt] of [
    ["🔥", 6],
    ["👎", 4],
  ] as const) {
    await there.upsertReaction({ ...REACTION, emoji: [emoji], reactedAt }, true);
    await takeIn();
    expect(await here.getReactions(CHAT)).toMatchObject([{ emoji: ["🔥"] }]);
  }
});

it("a change that waits for its message finds it on the other device", async () => {
  const edit = { conversationId: CHAT, senderId: "peer", targetMsgId: "m", ...edited };
  // The edit is only there and the message only here, so importing rows cannot join them; `settle`
  // applies the edit.
  await there.holdChange(CHAT, "peer", "m", { edit }, 1);
  await here.insertMessageWithId(text());
  await takeIn();
  expect(await here.getRecentMessages(CHAT, 9)).toMatchObject([edited]);
});

it("what waits for its key waits on here, unless it has been read or its chat is deleted", async () => {
  const kept = { conversationId: CHAT, senderId: "peer", senderKey: "k", sessionId: "s", payload: "{}" };
  for (const serverId of ["s1", "s2"]) await there.insertMessageWithId(message(serverId, { serverId }));
  // `s1` is dropped because this device has the message as `m1`, and `known edit` because it is
  // marked as ingested. `s2` has only a placeholder and `edit` has no row at all, so both go on
  // waiting. `s3` belongs to a chat without a conversation row in the archive.
  for (const serverId of ["s1", "s2", "edit", "known edit"])
    await there.insertUndecryptable({ ...kept, serverId, sentAt: now() });
  await there.insertUndecryptable({ ...kept, conversationId: "deleted", serverId: "s3", sentAt: now() });
  await here.insertMessageWithId(message("m1", { serverId: "s1" }));
  await here.markIngested("known edit");
  await takeIn();
  const waiting = (await here.getAllUndecryptable()).map(({ serverId }) => serverId);
  expect(waiting.sort()).toEqual(["edit", "s2"]);
  // `settle` does not await the requests for keys, so their trace in the database has to be polled
  // for.
  await vi.waitFor(async () => expect(await here.nextHealAt()).not.toBeNull());
});

/** Messages at the times 1 to `count`. When the last `unread` were counted, there were only `counted`. */
async function fill(db: ChatDb, [count, unreadCount, counted = count]: readonly number[]): Promise<void> {
  const times = Array.from({ length: count ?? 0 }, (_, index) => index + 1);
  await db.insertMessagesWithIds(times.map((sentAt) => message(`m${sentAt}`, { sentAt })));
  // This matches no message body, so a preview of `m5` after the import must have been derived
  // anew.
  const lastMessagePreview = "in another language";
  await db.applyProtocolColumns(CHAT, { unreadCount, lastMessagePreview, lastMessageAt: counted });
}

// The triples are messages, unread and the last one counted. With [5, 1] the received times run 5,
// 4, 3, 2, 1 and the one after the single unread is 4, so only 5 stays unread. With [5, 2, 4] the
// message at 5 was not counted: of 4, 3, 2, 1 two are unread, reading ends at 2, and 3, 4 and 5
// stay unread. The further of the two devices' marks wins.
it.each([
  ["on the other device", [3, 3], [5, 1], 1],
  ["on this device", [5, 1], [5, 4], 1],
  ["on neither", [0, 0], [5, 2], 2],
  ["before the last came during the export", [0, 0], [5, 2, 4], 3],
])("what was read %s is read, and the list shows the newest message", async (_, own, other, unreadCount) => {
  await fill(here, own);
  await fill(there, other);
  await takeIn();
  expect(await here.getConversation(CHAT)).toMatchObject({
    unreadCount,
    lastMessagePreview: "m5",
    lastMessageAt: 5,
  });
});

it("a deletion of an unread message is no sign that the user has read on", async () => {
  await fill(here, [3, 3]);
  await fill(there, [4, 3]);
  // The deleted `m2` is left out of the received times, which are then 4, 3, 1. With 3 unread no
  // time is left to mark as read, so all four messages count as unread until `settle` applies the
  // deletion and 3 remain.
  await there.markMessageDeleted(CHAT, "peer", "m2");
  await takeIn();
  expect(await here.getConversation(CHAT)).toMatchObject({ unreadCount: 3 });
});

it("a line about a change is there once, though an earlier build has named it after its place in the log", async () => {
  const line = { senderId: "", kind: "system", body: "Anna joined" } as const;
  await here.insertMessageWithId(message("update:1+1", line));
  // These names differ from each other and from the local one, so matching by msgId would leave
  // three lines.
  for (const id of ["update:9+9", "participant:added:anna"])
    await there.insertMessageWithId(message(id, line));
  await takeIn();
  expect(await here.getRecentMessages(CHAT, 9)).toMatchObject([{ msgId: "update:1+1" }]);
});
