/*
 * Runs the queries for held changes, undecryptable messages, heal requests, the outgoing media
 * queue, key-value items and whole tables against test databases. Each test opens its own, so none
 * depends on the rows of another. Where an age limit is tested, the times come from the clock and
 * lie a day to either side of it, such as 89 and 91 days for a limit of 90. Heal requests take
 * their times from the caller, so small numbers like 50 and 70 are enough there.
 */
import { describe, expect, it } from "vitest";
import { message, msgIds, openTestDb } from "../../../../tests/support/chatDatabase";
import { now } from "../../../platform/clock";
import type { OutgoingMediaRow } from "../../model/outgoingMedia";
import type { ChatTable } from "../schema";
import type { HealReport } from "./healRequests";

const daysAgo = (days: number) => now() - days * 86_400_000;

function report(fields: Partial<HealReport>): HealReport {
  return {
    id: "heal",
    kind: "group",
    conversationId: "chat",
    ownerId: "peer",
    firstAt: 50,
    now: 1,
    ...fields,
  };
}

function upload(msgId: string, fields: Partial<OutgoingMediaRow> = {}): OutgoingMediaRow {
  return {
    msgId,
    conversationId: "chat",
    groupId: null,
    position: 0,
    enqueuedAt: 1,
    mediaKind: "photo",
    srcPath: "/src",
    pick: { mime: "image/jpeg" },
    prepared: null,
    stage: "queued",
    resumeStage: null,
    paused: false,
    randomId: "r",
    thumbRandomId: null,
    attempts: 0,
    nextAttemptAt: null,
    lastProgressAt: 1,
    lastError: null,
    ...fields,
  };
}

it("changes of a message that does not come are held for a time only", async () => {
  const { db } = await openTestDb();
  const deletion = { conversationId: "chat", senderId: "peer", placeholder: "" };
  for (const [targetMsgId, heldAt] of [["old", daysAgo(31)] as const, ["new", daysAgo(29)] as const])
    await db.holdChange("chat", "peer", targetMsgId, { deletion: { ...deletion, targetMsgId } }, heldAt);
  await db.pruneHeldChanges(daysAgo(30));
  expect((await db.listHeldChanges()).map((held) => held?.deletion?.targetMsgId)).toEqual(["new"]);
});

describe("messages that cannot be read yet", () => {
  it("keeps ciphertexts for 90 days, direct ones apart from those of a session", async () => {
    const { db } = await openTestDb();
    const row = { conversationId: "chat", senderId: "peer", senderKey: "key", sessionId: "s", payload: "p" };
    const direct = { ...row, serverId: "direct", sessionId: "", sentAt: daysAgo(1) };
    const group = { ...row, serverId: "group", sentAt: daysAgo(89) };
    // The third row repeats the server id of the second with another payload, and the fourth is
    // past the 90 days. Neither may show up below: the first payload stays, and the old row is
    // gone.
    for (const each of [
      direct,
      group,
      { ...group, payload: "again" },
      { ...row, serverId: "old", sentAt: daysAgo(91) },
    ]) {
      await db.insertUndecryptable(each);
    }

    expect(await db.getUndecryptable("chat", "key", "s")).toEqual([group]);
    expect(await db.getUndecryptableDirect("chat", "peer")).toEqual([direct]);
    // The group row has this sender and this time too, but it names a session, so the lookup for
    // direct ones must pass it by.
    expect(await db.findUndecryptableDirectAt("chat", "peer", group.sentAt)).toBeNull();
    expect(await db.countUndecryptableFor("chat", { senderId: "peer" })).toBe(1);
    await db.deleteUndecryptable("direct");
    expect(await db.countAllUndecryptable()).toBe(1);
  });

  it("lets unreadable edits ask only after the messages, however new they are", async () => {
    const { db, insert } = await openTestDb();
    const place = { conversationId: "chat", senderId: "peer", senderKey: "", sessionId: "", payload: "" };
    await insert(...["first", "second"].map((id) => message(id, { serverId: id })));
    // Adding the position to the clock gives each row a time of its own, which the lookup by time
    // below needs. No message is stored under the server ids of the two edits, unlike those of the
    // first two rows.
    for (const [at, serverId] of ["first", "second", "edit", "later edit"].entries()) {
      await db.insertUndecryptable({ ...place, serverId, sentAt: now() + at });
    }
    const times = await db.newestUndecryptableTimes("chat", "peer", 3);
    const asked = await Promise.all(times.map((time) => db.findUndecryptableDirectAt("chat", "peer", time)));
    // Rows with a stored message come before those without, and within each group the newest is
    // first. With room for three, the older edit is left out, though it is newer than both
    // messages.
    expect(asked.map((row) => row?.serverId)).toEqual(["second", "first", "later edit"]);
  });

  it("fills a placeholder, unless its sender already has a message with that id", async () => {
    const { db, insert } = await openTestDb();
    await insert(...["s1", "s2"].map((id) => message(id, { serverId: id, unparsedPayload: "{}" })));

    // The first call gives the id "real" to s1. The second finds it taken by the same sender, so
    // s2 keeps its old body and stays among the unparsed messages.
    await db.applyRetroDecrypted("s1", { msgId: "real", kind: "text", body: "hello" });
    await db.applyRetroDecrypted("s2", { msgId: "real", kind: "text", body: "again" });

    expect((await db.getRecentMessages("chat", 9)).map((m) => m.body)).toEqual(["hello", "s2"]);
    expect(await db.getUnparsedMessages()).toMatchObject([{ serverId: "s2", payload: "{}" }]);
  });

  it("puts no text into a placeholder that was deleted while it waited for its key", async () => {
    const { db, insert } = await openTestDb();
    await insert(message("s1", { serverId: "s1" }));
    await db.markMessageDeleted("chat", "peer", "s1", "law");

    await db.applyRetroDecrypted("s1", { msgId: "real", kind: "text", body: "hidden" });

    expect(await db.getMessageByServerId("s1")).toMatchObject({ msgId: "real", deleted: true, body: "" });
  });

  it("knows the first megolm index since a time, for 90 days", async () => {
    const { db } = await openTestDb();
    for (const [index, age] of [91, 89, 1].entries()) {
      await db.recordMegolmIndex({
        conversationId: "chat",
        senderKey: "k",
        sessionId: "s",
        index,
        sentAt: daysAgo(age),
      });
    }
    // Index 0 is 91 days old and no longer kept, so a search from time 0 finds 1. From two days
    // ago it finds 2, and from now on there is none.
    const since = [0, daysAgo(2), now()].map((time) => db.firstMegolmIndexSince("chat", "k", "s", time));
    expect(await Promise.all(since)).toEqual([1, 2, null]);
  });
});

describe("heal requests", () => {
  it.each<[string, Partial<HealReport>, string, object]>([
    ["the same index", { fromIndex: 5 }, "unchanged", { fromIndex: 5, stage: 2, state: "given_up" }],
    ["no index", {}, "unchanged", { fromIndex: 5, stage: 2 }],
    [
      "a lower index",
      { fromIndex: 0, firstAt: 60 },
      "widened",
      { fromIndex: 0, stage: 0, round: 3, nextAt: 60 },
    ],
    [
      "a direct message",
      { kind: "direct", firstAt: 99, now: 9 },
      "widened",
      { nextAt: 70, createdAt: 9, state: "waiting" },
    ],
  ])("answers a second report with %s", async (_, second, outcome, stored) => {
    const { db } = await openTestDb();
    expect(await db.upsertHealRequest(report({ fromIndex: 5 }))).toBe("created");
    await db.updateHealSchedule("heal", 2, 3, 70);
    await db.markHealGivenUp("heal");

    // The stored row now has index 5, stage 2, round 3 and time 70, and is given up. Index 0 is
    // lower and 60 is earlier, so both are taken and the stage starts again, while the round
    // stays. A direct report widens without any index: min(70, 99) keeps 70, and createdAt becomes
    // 9 because the request had been given up.
    expect(await db.upsertHealRequest(report(second))).toBe(outcome);
    expect(await db.getHealRequest("heal")).toMatchObject(stored);
  });

  it("nudges only the waiting requests that are not due already", async () => {
    const { db } = await openTestDb();
    for (const [id, firstAt] of Object.entries({ later: 90, due: 10, abandoned: 5 })) {
      await db.upsertHealRequest(report({ id, firstAt }));
    }
    await db.markHealGivenUp("abandoned");

    // Only the request at 90 changes, to 20. The one at 10 is due and still at its first stage.
    // The abandoned one is not waiting, which is also why the next time is 10 and not 5.
    expect(await db.nudgeHealRequests("chat", "peer", 20)).toBe(1);
    expect((await db.getDueHealRequests(20, 5)).map(({ id }) => id)).toEqual(["due", "later"]);
    expect(await db.nextHealAt()).toBe(10);
  });
});

describe("the outgoing media queue", () => {
  it("keeps its order, takes changes field by field and survives a damaged row", async () => {
    const { db, connection } = await openTestDb();
    const failed = upload("b", { position: 1, paused: true, lastError: "NETWORK" });
    await db.insertOutgoingMedia([failed, upload("a"), upload("gone")]);
    const prepared = { localPath: "/local", mime: "image/jpeg", size: 3 };

    // A msgId among the changes must not rename the row, and a null must be written rather than
    // skipped, or the old error would stay.
    await db.updateOutgoingMedia("b", { msgId: "other", paused: false, lastError: null, prepared });
    await db.deleteOutgoingMedia(["gone"]);
    // Broken JSON is stored past the queries. The row must still be listed, with a general MIME
    // type, and must not make the whole list fail.
    await connection.execute("UPDATE outgoing_media SET pick = '{' WHERE msg_id = 'a'");

    expect(await db.listOutgoingMedia()).toEqual([
      upload("a", { pick: { mime: "application/octet-stream" } }),
      upload("b", { position: 1, prepared }),
    ]);
  });
});

describe("key-value items", () => {
  it.each([
    ["pins:", ["a_b", "axb", "a\\b"]],
    ["a_", ["pins:1", "axb", "a\\b"]],
    ["a\\", ["pins:1", "a_b", "axb"]],
    ["%", ["pins:1", "a_b", "axb", "a\\b"]],
  ])("takes the prefix %s literally", async (prefix, left) => {
    const { db } = await openTestDb();
    // As a LIKE pattern, a_ would also match axb, and % would match all four keys. A backslash
    // could be taken for an escape.
    const keys = ["pins:1", "a_b", "axb", "a\\b"];
    for (const key of keys) await db.setKv(key, key);
    await db.deleteKvByPrefix(prefix);
    expect((await Promise.all(keys.map(db.getKv))).filter(Boolean)).toEqual(left);
  });
});

describe("whole tables", () => {
  it("carries messages page by page into another database, where they can be searched", async () => {
    const [source, target] = [await openTestDb(), await openTestDb()];
    await source.insert(message("one"), message("two"), message("three"));
    await target.insert(message("two", { body: "stays" }));

    // With two rows a page, the three messages come as two, one and none, and the empty page ends
    // the loop. Each page begins after the last __rowid.
    for (let page = await source.db.exportPage("messages", 0, 2); page.length > 0; ) {
      // The ids of the source are dropped, so the target gives its own. The added column name
      // holds SQL, and it must neither get into the statement nor stop the import.
      const rows = page.map(({ id: _, ...row }) => ({ ...row, "x) VALUES (1); --": 1 }));
      await target.db.importRows("messages", [...rows, { unknown: 1 }]);
      page = await source.db.exportPage("messages", page.at(-1)!.__rowid, 2);
    }

    expect((await target.db.getRecentMessages("chat", 9)).map((m) => m.body)).toEqual([
      "stays",
      "one",
      "three",
    ]);
    expect(msgIds(await target.db.searchMessages({ match: "three", limit: 9 }))).toEqual(["three"]);
  });

  it("gives a known conversation nothing but a preview that it lacks", async () => {
    const { db } = await openTestDb();
    await db.ensureConversation({ id: "chat", type: "group", title: "Now" }, { lastMessageAt: 5 });
    const row = { id: "chat", type: "group", title: "Then", last_message_at: 1 };
    await db.importTableRows(
      "conversations",
      ["first", "second"].map((text) => ({ ...row, last_message_preview: text })),
    );
    // The first row fills the empty preview, so the second finds it filled and changes nothing.
    // The title stays in both cases.
    expect(await db.getConversation("chat")).toMatchObject({ title: "Now", lastMessagePreview: "first" });
  });

  it("refuses a table that it does not have", async () => {
    const { db } = await openTestDb();
    await expect(db.exportTablePage("sqlite_schema" as ChatTable, 0, 1)).rejects.toThrow("no table");
    await expect(db.importTableRows("kv; --" as ChatTable, [{ key: "k" }])).rejects.toThrow("no table");
  });

  it("wipes the history and spares the heal requests", async () => {
    const { db, insert } = await openTestDb();
    await insert(message("m"));
    await db.markIngested("server");
    await db.insertOutgoingMedia([upload("m")]);
    await db.upsertHealRequest(report({}));

    await db.wipeChatDb();

    const left = [
      db.getMessageByMsgId("m"),
      db.hasIngested("server"),
      db.listOutgoingMedia(),
      db.nextHealAt(),
    ];
    // 50 is the firstAt of the report, so the heal request is still there.
    expect(await Promise.all(left)).toEqual([null, false, [], 50]);
  });
});
