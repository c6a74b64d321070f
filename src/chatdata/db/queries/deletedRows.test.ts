/*
 * Checks that the rows of a deleted conversation count as gone although they still lie in the
 * tables. A helper stores a history and deletes it, which leaves just a mark with a row id for
 * each table. The tests then query, store or export in the time before the erasing, and several of
 * them ask again once it is done, when the answer must be the same. The last test cuts a history
 * off at a time instead of deleting all of it.
 */
import { describe, expect, it } from "vitest";
import { message, msgIds, openTestDb, photo } from "../../../../tests/support/chatDatabase";
import type { ChatMessage } from "../../model/message";
import type { ChatDb } from "../chatDb";
import { createSql } from "../sql";
import { eraseSlice, ROWS_PER_SLICE } from "./deletedRows";

const REACTION = {
  conversationId: "chat",
  targetSenderId: "peer",
  targetMsgId: "text",
  reactorId: "me",
  emoji: ["👍"],
  reactedAt: 200,
};

const TEXT_COLUMNS = { kind: "text", body: "text", sent_at: 100, status: "received" };
const media = { kind: "media", media: photo({ blobId: "blob" }), mediaPath: "/photo" } as const;
const own = (status: ChatMessage["status"]) => ({ senderId: "me", status });
const OLD = [
  message("text", { serverId: "s1", body: "https://word", groupId: "series", status: "received" }),
  message("photo", { ...media, status: "received" }),
  message("unparsed", { serverId: "s2", unparsedPayload: "{}" }),
  message("sent", own("sent")),
  message("queued", own("queued")),
  message("sending", own("sending")),
  message("upload", { ...own("sending"), kind: "media" }),
  message("line", { kind: "system", body: "Anna joined" }),
];

/** The conversation "chat" is deleted, and none of its rows has been erased yet. */
async function afterDeletion(history = OLD) {
  const { connection, db } = await openTestDb();
  // The message of the other conversation is stored first, so its row id lies below the mark. A
  // mark counts for its own conversation alone, and this row must survive the erasing.
  await db.insertMessagesWithIds([
    message("other", { conversationId: "other", senderId: "boris" }),
    ...history,
  ]);
  await db.upsertReaction(REACTION);
  await db.deleteConversationCascade("chat");
  const sql = createSql(connection);
  async function eraseAll() {
    // Each call removes up to one slice, and completes with false once no mark is left.
    while (await eraseSlice(sql));
  }
  return { db, sql, eraseAll, stored: () => sql.number("SELECT count(*) FROM messages") };
}

describe("a deleted history that is not erased yet", () => {
  it.each<[keyof ChatDb, ...unknown[]]>([
    ["hasMessage", "s1"],
    ["unseenServerIds", ["s1"]],
    ["getMessageByMsgId", "text"],
    ["getOwnMessageByMsgId", "queued"],
    ["getMessageByServerId", "s1"],
    ["getMessageByAddress", "chat", "peer", "text"],
    ["hasSystemLine", message("other id", { kind: "system", body: "Anna joined" })],
    ["getMessagesByDbIds", [1, 2]],
    ["getMessagesBySentAt", "chat", "peer", [100]],
    ["getGroupMessages", "chat", "peer", "series"],
    ["existingMessageIds", ["text", "other"]],
    ["latestPreviewMessage", "chat"],
    ["countIncomingAfter", "chat", 0],
    ["getNthIncomingFromEnd", "chat", 1],
    ["getRecentMessages", "chat", 9],
    ["getMessagesBefore", "chat", 999, 0, 9],
    ["getMessagesAfter", "chat", 0, 0, 9],
    ["sentBetween", "chat", 0, 999],
    ["getQueuedMessages"],
    ["getSendingMessages", "chat"],
    ["staleSendingTextMessageIds", "me"],
    ["sendingMediaWithoutRow"],
    ["moveToChat", "chat", "other"],
    ["getMediaMessages", "chat", ["photo"], null, 9],
    ["countMediaMessages", "chat", ["photo"]],
    ["getLinkCandidates", "chat", null, 9],
    ["isIdOfAnotherSender", "chat", "me", "text"],
    ["markMediaDeletedByBlobIds", ["blob"]],
    ["searchMessages", { match: "word OR other", limit: 9 }],
    ["getReactions", "chat"],
    ["getReaction", "chat", "peer", "text", "me"],
    ["getUnparsedMessages"],
    ["markSuspicious", "peer", 0, 999],
    ["hasMessagesAfter", "chat", 0],
    ["rowIdsUpTo", "chat", 999],
    ["keepMessagesAfter", "chat", 999],
    ["exportPage", "messages", 0, 9],
    ["exportPage", "reactions", 0, 9],
  ])("is as good as erased to %s", async (name, ...args) => {
    const { db, eraseAll } = await afterDeletion();
    const ask = () => Reflect.apply(db[name], undefined, args);
    const meanwhile = await ask();
    await eraseAll();
    // The expected answer comes from the same method after the erasing, so the table above needs
    // no results. Methods that write, such as moveToChat, are thus run twice.
    expect(meanwhile).toEqual(await ask());
  });

  it.each<[string, (db: ChatDb) => Promise<unknown>]>([
    [
      "is older than all of it",
      (db) => db.insertMessageWithId(message("text", { senderId: "x", sentAt: 1 })),
    ],
    ["is written here", (db) => db.insertNewest(message("text", { senderId: "x", sentAt: 1 }))],
    ["is sent again", (db) => db.insertMessagesWithIds([message("text", { serverId: "again" })])],
    [
      "is restored",
      (db) =>
        db.importRows("messages", [
          { msg_id: "text", server_id: "s2", conversation_id: "chat", sender_id: "peer", ...TEXT_COLUMNS },
        ]),
    ],
    [
      "is opened late",
      async (db) => {
        // This insert needs no key of a deleted row. Opening the message then changes its id to
        // "text", so here it is the trigger on updates that has to make room.
        await db.insertMessageWithId(message("late", { serverId: "late" }));
        await db.applyRetroDecrypted("late", { msgId: "text", kind: "text", body: "text" });
      },
    ],
  ])("spares a message that %s, and does not come back with it", async (_, store) => {
    const { db, eraseAll, stored } = await afterDeletion();
    const seen = async () => ({
      window: msgIds(await db.getRecentMessages("chat", 9)),
      found: msgIds(await db.searchMessages({ match: "text OR word OR photo", limit: 9 })),
      reactions: await db.getReactions("chat"),
    });
    // It has the key of the deleted reaction and an earlier time, 1 against 200, and must be
    // stored nevertheless.
    const reaction = { ...REACTION, reactedAt: 1 };
    await store(db);
    await db.upsertReaction(reaction);

    expect(await seen()).toEqual({ window: ["text"], found: ["text"], reactions: [reaction] });
    await eraseAll();
    expect(await seen()).toEqual({ window: ["text"], found: ["text"], reactions: [reaction] });
    expect(await stored()).toBe(2);
  });

  it("does not end an export, however many of its rows lie between the others", async () => {
    const { db } = await afterDeletion(Array.from({ length: 4000 }, (_, n) => message(`${n}`)));
    await db.insertMessagesWithIds([message("new"), message("newer")]);

    // Row 1 is kept, rows 2 to 4001 are deleted, and the new ones follow. The page must be filled
    // from beyond the gap, since a caller may take an empty page for the end of the table.
    expect(await db.exportPage("messages", 0, 2)).toMatchObject([{ msg_id: "other" }, { msg_id: "new" }]);
  });

  it("goes a slice at a time, and spares a message that gets the row id of an erased one", async () => {
    const newestFirst = Array.from({ length: ROWS_PER_SLICE + 50 }, (_, n) =>
      message(`${n}`, { sentAt: 999 - n }),
    );
    const { db, sql, eraseAll, stored } = await afterDeletion(newestFirst);

    // The history has the row ids 2 to 151, newest first, and a slice takes the oldest messages,
    // so ids 52 to 151 go. 51 rows are left, and the next one gets id 52, below the mark of 151.
    // The trigger lowers the mark to 51 before the insert, or the new message would be erased with
    // the rest.
    await eraseSlice(sql);
    expect(await stored()).toBe(51);
    expect(await db.insertMessageWithId(message("new"))).toBe(52);
    await eraseAll();

    expect(msgIds(await db.getRecentMessages("chat", 9))).toEqual(["new"]);
    expect(await stored()).toBe(2);
  });
});

it("cuts a history off at a time, however its rows lie", async () => {
  const { connection, db, insert } = await openTestDb();
  await insert(
    message("photo", media),
    message("came:again"),
    message("between"),
    message("later", { sentAt: 300 }),
    message("late", { ...media, mediaPath: "/late" }),
    message("sending", own("sending")),
  );
  await db.noteRepeat(message("came:again", { sentAt: 250 }));
  await db.noteRepeat(message("between", { sentAt: 150 }));

  // Rows 2, 4 and 6 are kept while 1, 3 and 5 go, so no single row id parts them. The message
  // "came:again" stays because its repeat at 250 is after the cut, while the repeat of "between"
  // at 150 is not.
  const files = await db.keepMessagesAfter("chat", 200);

  expect(files.map(({ mediaPath }) => mediaPath).sort()).toEqual(["/late", "/photo"]);
  expect(msgIds(await db.getRecentMessages("chat", 9))).toEqual(["came:again", "sending", "later"]);
  await eraseSlice(createSql(connection));
  // This reads the table past the queries, which would hide marked rows, to see that one slice has
  // really removed them.
  expect((await connection.execute("SELECT id FROM messages")).rows).toHaveLength(3);
});
