/*
 * Exercises the chat database's queries on a database that each case opens for itself. Row ids
 * follow the order of insertion from 1, so the order of the arguments to `insert` is part of
 * several expectations. Unless a case says otherwise, a message is a received one of "peer" in
 * "chat" at time 100, with its id as its body.
 */
import { describe, expect, it } from "vitest";
import { message, msgIds, openTestDb, photo } from "../../../../tests/support/chatDatabase";
import type { ReactionRow } from "../../model/reaction";

/**
 * The address and the reactor are fixed, so repeated upserts meet the same stored reaction, and
 * only emoji, time and force decide the outcome.
 */
function reaction(emoji: string[], reactedAt: number): ReactionRow {
  return {
    conversationId: "chat",
    targetSenderId: "peer",
    targetMsgId: "m",
    reactorId: "me",
    emoji,
    reactedAt,
  };
}

describe("conversations", () => {
  it("keeps type and time of an existing one, clears what is null or false and leaves the rest", async () => {
    const { db, connection } = await openTestDb();
    const first = {
      id: "chat",
      type: "group",
      title: "Old",
      avatarId: "a",
      pinnedAt: 5,
      closed: true,
    } as const;
    await db.ensureConversation(first, { lastMessageAt: 10 });

    // Type "direct" and time 20 must not replace the stored "group" and 10. The title is absent
    // here, so "Old" stays until the next call brings "New".
    await db.ensureConversation({ id: "chat", type: "direct" }, { lastMessageAt: 20 });
    await db.ensureConversation({ id: "chat", type: "direct", title: "New" }, { lastMessageAt: 20 });
    // Null clears the avatar, while undefined leaves `pinnedAt` at 5.
    await db.updateConversationInfo("chat", {
      type: "direct",
      avatarId: null,
      pinnedAt: undefined,
      closed: false,
    });
    await db.bumpLastMessageAt("chat", 9);

    expect(await db.getConversations()).toStrictEqual([
      {
        id: "chat",
        type: "group",
        title: "New",
        pinnedAt: 5,
        lastMessageAt: 10,
        lastMessagePreview: "",
        unreadCount: 0,
      },
    ]);
    // The list above leaves `closed` out, which does not tell NULL from 0, so the column itself is
    // read.
    expect((await connection.execute("SELECT closed FROM conversations")).rows).toEqual([{ closed: null }]);
  });
});

describe("reading messages", () => {
  it("pages by time and then by row id, without the cursor's own row", async () => {
    const { db, insert } = await openTestDb();
    // Row ids become d=1, b=2, c=3, a=4 and e=5, out of step with the times; b and c share time
    // 20, so only the id can order those two.
    const times = { d: 30, b: 20, c: 20, a: 10, e: 40 };
    await insert(...Object.entries(times).map(([id, sentAt]) => message(id, { sentAt })));
    await insert(message("x", { conversationId: "other", sentAt: 25 }));

    expect(msgIds(await db.getRecentMessages("chat", 3))).toEqual(["c", "d", "e"]);
    // The cursor (20, 3) is c itself: b has the same time but the lower id 2, and a is earlier.
    expect(msgIds(await db.getMessagesBefore("chat", 20, 3, 9))).toEqual(["a", "b"]);
    // After (20, 2), which is b, come c, d and e; the limit of 2 cuts off e.
    expect(msgIds(await db.getMessagesAfter("chat", 20, 2, 2))).toEqual(["c", "d"]);
    expect(msgIds(await db.getMessagesBySentAt("chat", "peer", [20, 25])).sort()).toEqual(["b", "c"]);
    expect(msgIds(await db.getMessagesByDbIds([1]))).toEqual(["d"]);
    expect(await db.getMessagesByDbIds([])).toEqual([]);
    expect(await db.existingMessageIds(["x", "y"])).toEqual(new Set(["x"]));
  });

  it.each([
    [0, undefined],
    [1, "second"],
    [2, "first"],
    [5, "first"],
  ])("finds the first of %i unread among the received messages only", async (unread, expected) => {
    const { db, insert } = await openTestDb();
    // Two messages count as received, so 1 unread gives the newer, and 5 is more than there are
    // and falls back to the older. The own, system and deleted rows must not shift this count.
    await insert(message("own", { status: "sent" }), message("first"), message("second"));
    await insert(message("line", { kind: "system" }), message("deleted"));
    await db.markMessageDeleted("chat", "peer", "deleted");
    expect((await db.getNthIncomingFromEnd("chat", unread))?.msgId).toBe(expected);
  });

  it("finds what was left unsent", async () => {
    const { db, insert } = await openTestDb();
    const sending = { senderId: "me", status: "sending" } as const;
    await insert(message("text", sending), message("media", { ...sending, kind: "media" }));
    // These are stored in the reverse of their times, so that an order by row id would fail.
    await insert(
      message("late", { status: "queued", sentAt: 2 }),
      message("early", { status: "queued", sentAt: 1 }),
    );

    expect(await db.staleSendingTextMessageIds("me")).toEqual(["text"]);
    expect(await db.sendingMediaWithoutRow()).toEqual(["media"]);
    expect(msgIds(await db.getQueuedMessages())).toEqual(["early", "late"]);
  });
});

describe("changing messages", () => {
  it("applies edits in the order of their times and keeps the original's franking beside the edit's", async () => {
    const { db, insert } = await openTestDb();
    const proof = (key: string) => ({ key, commitment: "c", tag: "t", bodyDigest: "d" });
    await insert(message("m", { franking: { v: 2, ...proof("original") } }));

    await db.updateMessageBody("chat", "peer", "m", { body: "newer" }, 200, proof("newer"));
    // An equal time still replaces the body, so of two edits at 200 the later call wins. The one
    // at 100 is dropped, and the one at 300 names a sender that does not match the message.
    await db.updateMessageBody("chat", "peer", "m", { body: "same time" }, 200, proof("same"));
    await db.updateMessageBody("chat", "peer", "m", { body: "older" }, 100, proof("older"));
    await db.updateMessageBody("chat", "stranger", "m", { body: "forged" }, 300);

    expect(await db.getMessageByMsgId("m")).toMatchObject({
      body: "same time",
      editedAt: 200,
      franking: { key: "original", edit: proof("same") },
    });
  });

  it("keeps a tombstone empty, without reactions and with its first notice", async () => {
    const { db, insert } = await openTestDb();
    await insert(message("m"));
    await db.upsertReaction(reaction(["👍"], 1));

    await db.markMessageDeleted("chat", "peer", "m", "law");
    // A repeated deletion without a notice must leave "law" in place; the edits, with and without
    // a time, and the report must not change the row either.
    await db.markMessageDeleted("chat", "peer", "m");
    await db.updateMessageBody("chat", "peer", "m", { body: "back" }, 200);
    await db.updateMessageBody("chat", "peer", "m", { body: "back" });
    await db.markMessagesReported("chat", [{ senderId: "peer", msgId: "m" }], 5);

    expect(await db.getMessageByMsgId("m")).toEqual(
      message("m", { dbId: 1, body: "", deleted: true, deletedNotice: "law" }),
    );
    expect(await db.getReactions("chat")).toEqual([]);
  });

  it("remembers a withdrawn reaction, so that an older one returns only by force", async () => {
    const { db } = await openTestDb();
    // An empty list is stored as a row with its time: `getReactions` hides it, `getReaction`
    // returns it, and the reaction at 10 loses against its 20.
    await db.upsertReaction(reaction([], 20));
    await db.upsertReaction(reaction(["👍"], 10));
    expect(await db.getReactions("chat")).toEqual([]);
    expect(await db.getReaction("chat", "peer", "m", "me")).toEqual(reaction([], 20));

    // Force overrides the later time and sets the stored one back to 10, so the next reaction at
    // 10 is accepted without force.
    await db.upsertReaction(reaction(["👍"], 10), true);
    await db.upsertReaction(reaction(["🔥"], 10));
    expect(await db.getReactions("chat")).toEqual([reaction(["🔥"], 10)]);
  });
});

describe("media and links", () => {
  it("lists media by kind, with the uploads that have no descriptor yet", async () => {
    const { db, insert } = await openTestDb();
    // The file name of "named" contains the text that the search for photos looks for, but JSON
    // escapes its quotes, so it does not match. "upload" has no descriptor and is found by its
    // pending kind.
    await insert(
      message("photo", { kind: "media", media: photo() }),
      message("note", { kind: "media", media: photo({ mediaKind: "videoNote" }) }),
      message("named", {
        kind: "media",
        media: photo({ mediaKind: "file", fileName: '"mediaKind":"photo"' }),
      }),
      message("upload", { kind: "media", pendingMediaKind: "video", sentAt: 200 }),
    );
    const kinds = ["photo", "video"] as const;

    expect(msgIds(await db.getMediaMessages("chat", kinds, undefined, 9))).toEqual(["upload", "photo"]);
    // This cursor is the upload's own position, row 4 at time 200.
    expect(msgIds(await db.getMediaMessages("chat", kinds, { sentAt: 200, dbId: 4 }, 9))).toEqual(["photo"]);
    expect(msgIds(await db.getMediaIndex("chat", kinds))).toEqual(["photo", "upload"]);
    expect(await db.getMediaSentAts("chat", ["video"])).toEqual([200]);
    expect(await db.countMediaMessages("chat", ["file", "audio"])).toBe(1);
  });

  it("catches links in the text and in the entities", async () => {
    const { db, insert } = await openTestDb();
    const entities = [{ type: "link", offset: 0, length: 1, url: "https://example.org" }];
    await insert(message("WWW.example.org"), message("plain"), message("labelled", { entities }));

    expect(msgIds(await db.getLinkCandidates("chat", undefined, 9))).toEqual(["labelled", "WWW.example.org"]);
    expect(await db.getLinkCandidateTexts("chat")).toContainEqual({ body: "labelled", entities });
    expect(await db.getLinkCandidateTimes("chat")).toContainEqual({ body: "WWW.example.org", sentAt: 100 });
  });

  it("clears a path only when told to", async () => {
    const { db, insert } = await openTestDb();
    await insert(
      message("m", { kind: "media", media: photo(), mediaPath: "/file", mediaThumbPath: "/thumb" }),
    );
    await db.updateMediaState("chat", "peer", "m", "downloaded", undefined, null);
    const stored = await db.getMessageByMsgId("m");
    expect([stored?.mediaState, stored?.mediaPath, stored?.mediaThumbPath]).toEqual([
      "downloaded",
      "/file",
      undefined,
    ]);
  });

  it("takes the files only of the messages that have exactly that blob", async () => {
    const { db, insert } = await openTestDb();
    const thumb = { blobId: "a_b", iv: "iv", sha256: "hash", size: 1 };
    // Beside the wanted id stand those that a looser match would confuse with it: "_" read as a
    // wildcard, another case, and a longer id with the same start.
    const blobs = ["a_b", "axb", "A_B", "a_bc"];
    await insert(
      ...blobs.map((id) => message(id, { kind: "media", media: photo({ blobId: id }), mediaPath: `/${id}` })),
    );
    await insert(message("by thumbnail", { kind: "media", media: photo({ thumb }) }));
    const manyOthers = Array.from({ length: 1500 }, (_, i) => `other-${i}`);

    const hits = await db.markMediaDeletedByBlobIds(["a_b", "%", ...manyOthers], "unavailable");

    expect(hits.map((hit) => [hit.msgId, hit.mediaPath])).toEqual([
      ["a_b", "/a_b"],
      ["by thumbnail", undefined],
    ]);
    // Cleared paths fall back to the state, so the two hits show "unavailable" and the other three
    // keep their files.
    expect((await db.getRecentMessages("chat", 9)).map((m) => m.mediaPath ?? m.mediaState)).toEqual([
      "unavailable",
      "/axb",
      "/A_B",
      "/a_bc",
      "unavailable",
    ]);
  });
});
