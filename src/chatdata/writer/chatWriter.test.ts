/*
 * Runs the chat writer on a test SQLite database with a fixed clock, and checks both what is
 * stored and what is announced. Each test sets up its own database, writer and mocked sink, queues
 * some writes, then compares the rows read back with the calls that the sink and the hooks
 * received. Many tests queue several writes without waiting between them and so rely on the writer
 * carrying them out in the order of the calls. Conversation rows matter as much as messages here:
 * preview, time, status and unread count must follow each change.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { incoming, msgIds, openTestDb, photo } from "../../../tests/support/chatDatabase";
import { setLanguage } from "../../foundation/i18n/translate";
import { PROTOCOL_KEYS } from "../model/conversation";
import { type ChatWriter, createChatWriter } from "./chatWriter";
import type { OutgoingMessage } from "./inputs";
import type { ChatSink } from "./sink";

/**
 * Later than the small times that most messages here are given, so a row stamped by the clock can
 * be told from one that took its message's time.
 */
const NOW = 1_000_000;

async function setUp() {
  const { db, connection } = await openTestDb();
  // Checking with "satisfies" demands every method of the sink, yet leaves the fields typed as
  // mocks, so that tests can read their calls.
  const sink = {
    incomingCommitted: vi.fn(),
    outgoingAppended: vi.fn(),
    statusChanged: vi.fn(),
    edited: vi.fn(),
    deleted: vi.fn(),
    retroDecrypted: vi.fn(),
    messageRemoved: vi.fn(),
    systemAppended: vi.fn(),
    peerSecurityApplied: vi.fn(),
    conversationsChanged: vi.fn(),
    firstMessagesMoved: vi.fn(),
    conversationRemoved: vi.fn(),
    historyTrimmed: vi.fn(),
    historyCleared: vi.fn(),
  } satisfies ChatSink;
  const hooks = { reactionApplied: vi.fn(), liveBubbleDeleted: vi.fn() };
  const writer = createChatWriter({ db: async () => db, sink: () => sink, now: () => NOW, ...hooks });
  // Reads the row anew on each call. The assertion only quiets the type, so use it where the
  // conversation is known to exist.
  const chat = async () => (await db.getConversation("chat"))!;
  // Keeps expected failures out of the test output and lets a test count them.
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  return { db, connection, writer, sink, hooks, chat, warn };
}

/**
 * The body repeats the id, so a preview names the message it was taken from.
 */
function outgoing(msgId: string, fields: Partial<OutgoingMessage> = {}): OutgoingMessage {
  return { msgId, conversationId: "chat", senderId: "me", body: msgId, sentAt: 200, ...fields };
}

const fromPeer = (targetMsgId: string) => ({ conversationId: "chat", senderId: "peer", targetMsgId });

// The spy on the console is global and would otherwise outlast its test.
afterEach(() => vi.restoreAllMocks());

describe("the writer's chain", () => {
  it("stores nothing of a batch that meets a full disk, tells nobody of it and goes on", async () => {
    const { db, connection, writer, sink, chat, warn } = await setUp();
    const { rows } = await connection.execute("PRAGMA page_count");
    // Leaves room for five more pages. That is enough for the small messages, but not for the body
    // of 6 × 50,000 = 300,000 characters.
    await connection.execute(`PRAGMA max_page_count = ${Number(rows[0]?.page_count) + 5}`);
    const tooMuch = [incoming("small"), incoming("huge", { body: "слово ".repeat(50_000) })];

    // All are queued at once, so the third write is already waiting when the second fails; a
    // broken chain would reject it or leave it hanging.
    const outcomes = await Promise.allSettled([
      writer.appendIncoming([incoming("before")]),
      writer.appendIncoming(tooMuch, { ingested: ["server-small"] }),
      writer.appendIncoming([incoming("after")]),
      writer.idle(),
    ]);

    expect(outcomes.map((each) => each.status === "rejected" && each.reason.code)).toEqual([
      false,
      "SQLITE_FULL",
      false,
      false,
    ]);
    // "small" would have fitted by itself; it is missing because it shares a transaction with
    // "huge".
    expect(msgIds(await db.getRecentMessages("chat", 9))).toEqual(["before", "after"]);
    // The mark of the envelope is undone with its messages. Were it kept, the server's message
    // would count as taken in though it is not stored.
    expect([await db.hasIngested("server-small"), (await chat()).unreadCount]).toEqual([false, 2]);
    expect(sink.incomingCommitted.mock.calls.map(([[{ message }]]) => message.msgId)).toEqual([
      "before",
      "after",
    ]);
    expect(warn).toHaveBeenCalledExactlyOnceWith(
      "[chat] запись в БД (appendIncoming) не удалась:",
      expect.any(Error),
    );
  });

  it("tells the sink after the commit and before the next task, and outlives its failure", async () => {
    const { connection, writer, sink, warn } = await setUp();
    const events: string[] = [];
    // Taken before the spy is set, or the replacement would call itself.
    const { transaction } = connection;
    vi.spyOn(connection, "transaction").mockImplementation((run) =>
      transaction(run).then(() => void events.push("commit")),
    );
    // Notes the call first and then throws, so one test covers both the order and the failure.
    sink.incomingCommitted.mockImplementation(() => {
      events.push("sink");
      throw new Error("broken");
    });

    const [committed] = await Promise.all([
      writer.appendIncoming([incoming("m")]),
      writer.enqueue("read", () => events.push("next task")),
    ]);

    expect(events).toEqual(["commit", "sink", "next task"]);
    // The messages are committed by the time the sink throws, so the caller still gets them and
    // only a warning tells of the failure.
    expect(committed).toHaveLength(1);
    expect(warn).toHaveBeenCalledExactlyOnceWith(
      "[chat] модель чтения (appendIncoming) упала:",
      expect.any(Error),
    );
  });
});

describe("incoming messages", () => {
  it("creates the conversation and counts each message once, by address and by server id", async () => {
    const { db, writer, sink, chat } = await setUp();
    // Another address, but the server id that the first "a" has, so it is dropped and the
    // conversation "other" is never created.
    const elsewhere = incoming("x", { conversationId: "other", serverId: "server-a" });
    const batch = [
      incoming("a"),
      incoming("a", { serverId: "again" }),
      elsewhere,
      incoming("a"),
      incoming("b"),
    ];

    const committed = await writer.appendIncoming(batch, { ingested: ["server-a"] });
    // All five are known by now. Nothing is committed, yet the sink is still called, because the
    // pending counts have to reach it.
    await writer.appendIncoming(batch, { pending: { chat: 3 } });

    expect(committed.map(({ message }) => message)).toMatchObject(
      (await db.getRecentMessages("chat", 9)).map(({ msgId, dbId }) => ({ msgId, dbId })),
    );
    expect(await db.getConversations()).toMatchObject([
      { type: "direct", unreadCount: 2, lastMessagePreview: "b" },
    ]);
    expect(await db.hasIngested("server-a")).toBe(true);
    expect(sink.incomingCommitted.mock.calls).toEqual([
      [committed, [{ meta: await chat(), changed: expect.arrayContaining(["id", "type"]) }], undefined],
      [[], [], { chat: 3 }],
    ]);
  });

  it("previews the newest of the messages that were written before the conversation was known", async () => {
    const { writer, chat } = await setUp();
    await writer.ensureDirectConversation("chat", "peer");
    await writer.appendIncoming([incoming("late"), incoming("later", { sentAt: 150 })]);
    // The time stays at NOW, when the conversation was created, since both messages are older. The
    // preview must not wait for a message later than that: 150 wins over 100.
    expect(await chat()).toMatchObject({ lastMessagePreview: "later", lastMessageAt: NOW, unreadCount: 2 });
  });

  it("shows the status of a message from the user's other device until the peer answers", async () => {
    const { writer, sink, chat } = await setUp();
    await writer.appendIncoming([incoming("mine", { senderId: "me", own: true })]);
    expect(await chat()).toMatchObject({
      lastMessagePreview: "Вы: mine",
      lastMessageStatus: "sent",
      unreadCount: 0,
    });

    await writer.appendIncoming([incoming("answer")]);
    // The fields that describe the user's own last message must leave the row once the peer's
    // message takes its place.
    expect(await chat()).not.toHaveProperty("lastMessageMsgId");
    expect(sink.incomingCommitted.mock.lastCall?.[1]).toStrictEqual([
      { meta: await chat(), changed: PROTOCOL_KEYS },
    ]);
  });

  it("takes a message for sent that came as failed from the device on which it had been sent", async () => {
    const { db, writer, sink, chat } = await setUp();
    await writer.ensureDirectConversation("chat", "peer");
    await writer.appendOutgoing(outgoing("mine"));
    await writer.setStatus({ msgId: "mine", status: "failed" });

    // It has the same address as the failed row, so it must update that row and not add a second
    // one. The server's time, 300, replaces the local 200.
    await writer.appendIncoming([incoming("mine", { senderId: "me", own: true, sentAt: 300 })]);
    const sent = { status: "sent", serverId: "server-mine", sentAt: 300 };
    expect(await db.getRecentMessages("chat", 9)).toMatchObject([sent]);
    expect(sink.statusChanged.mock.lastCall?.[0]).toEqual({ msgId: "mine", ...sent });
    expect(await chat()).toMatchObject({ lastMessageStatus: "sent" });
  });

  it("only ever lowers the unread count", async () => {
    const { writer } = await setUp();
    await writer.appendIncoming([1, 2, 3].map((sentAt) => incoming(`m${sentAt}`, { sentAt })));
    // Of three unread messages, reading up to 2 leaves one and reading up to 3 leaves none. Up to
    // 0 covers nothing and up to 1 comes after 2, so both change nothing and give null.
    const counts = await Promise.all([0, 2, 1, 3].map((upTo) => writer.markReadUpTo("chat", upTo)));
    expect(counts).toEqual([null, 1, null, 0]);
  });
});

describe("outgoing messages", () => {
  it("are stored in one trip, and then shown, though the page is left before the list follows", async () => {
    const { db, connection, writer, sink } = await setUp();
    // A transaction that never settles stands for a page left halfway. The message must be stored
    // and shown without one, and the append is not awaited, as it may never finish.
    vi.spyOn(connection, "transaction").mockReturnValue(new Promise(() => undefined));
    void writer.appendOutgoing(outgoing("m"));
    await vi.waitFor(() => expect(sink.outgoingAppended).toHaveBeenCalledOnce());
    expect(msgIds(await db.getRecentMessages("chat", 9))).toEqual(["m"]);
  });

  it("moves the conversation's status with its last message only", async () => {
    const { db, writer, sink, chat } = await setUp();
    await writer.ensureDirectConversation("chat", "peer");
    await writer.appendOutgoing(outgoing("first"));
    await writer.appendOutgoing(outgoing("last"));

    // "first" is no longer the last message, so its own row changes while the conversation keeps
    // its status and the sink gets no patch for it.
    await writer.setStatus({ msgId: "first", status: "sent", serverId: "s1", sentAt: 150 });
    await writer.setStatus({ msgId: "last", status: "queued" });

    expect(await db.getMessageByServerId("s1")).toMatchObject({
      msgId: "first",
      status: "sent",
      sentAt: 150,
    });
    expect(await chat()).toMatchObject({
      lastMessageAt: 200,
      lastMessagePreview: "Вы: last",
      lastMessageStatus: "queued",
    });
    expect(sink.statusChanged.mock.calls.map(([, , patch]) => patch?.changed)).toEqual([
      undefined,
      ["lastMessageStatus"],
    ]);
  });

  it("keeps the first row of one that is appended twice, and creates no conversation", async () => {
    const { db, writer } = await setUp();
    const input = outgoing("m");
    await writer.appendOutgoing(input);
    // The second call returns the row that the first one stored, so repeating an append does no
    // harm.
    expect(await writer.appendOutgoing(input)).toMatchObject({ dbId: 1, status: "sending" });
    expect(await db.getConversations()).toEqual([]);
  });

  it("is not hindered by a peer who uses the same message id", async () => {
    const { db, writer, chat } = await setUp();
    // The default only serves the types: had nothing been committed, the name would be undefined
    // and the comparison below would fail.
    const [{ message: theirs } = {}] = await writer.appendIncoming([
      incoming("m", { kind: "media", media: photo() }),
    ]);
    // Both rows now have the id "m" and differ only by sender. The calls that follow name no
    // sender and must touch the user's own row alone.
    await writer.appendOutgoing(outgoing("m", { kind: "media", body: "", pendingMediaKind: "voice" }));

    await writer.attachMediaMeta("m", photo({ mediaKind: "voice", durationMs: 65_000 }));
    for (const status of ["failed", "queued", "sending"] as const)
      await writer.setStatus({ msgId: "m", status });
    // Without a time from the server the message keeps its local one, 200.
    await writer.setStatus({ msgId: "m", status: "sent", serverId: "mine" });

    expect(await db.getRecentMessages("chat", 9)).toMatchObject([
      theirs,
      { status: "sent", serverId: "mine", sentAt: 200 },
    ]);
    // 65,000 ms are one minute and five seconds.
    expect((await chat()).lastMessagePreview).toBe("Вы: 🎤 01:05");
  });
});

describe("changes to a message", () => {
  it("shows an edit of the newest message in the preview, if it took effect", async () => {
    const { db, writer, chat } = await setUp();
    await writer.appendIncoming([incoming("a"), incoming("b")]);

    await writer.applyEdit({ ...fromPeer("b"), body: "edited", editedAt: 20 }, { ingested: "edit" });
    // Edited at 10, which is before the edit at 20 that is already stored, so it must change
    // nothing even though it arrives later.
    await writer.applyEdit({ ...fromPeer("b"), body: "stale", editedAt: 10 });
    await writer.applyEdit({ ...fromPeer("a"), body: "not the last", editedAt: 30 });
    await writer.appendSystem({ conversationId: "chat", body: "line", sentAt: 500 });
    // The system line is the newest row by time, but previews pass over such lines, so "b" is
    // still the message that the list shows.
    await writer.applyEdit({ ...fromPeer("b"), body: "behind a line", editedAt: 40 });

    expect(await chat()).toMatchObject({
      lastMessagePreview: "behind a line",
      lastMessageAt: 100,
      unreadCount: 2,
    });
    expect(await db.hasIngested("edit")).toBe(true);
  });

  it("hands on the files of a deleted message and ends its live location once", async () => {
    const { writer, sink, hooks, chat } = await setUp();
    await writer.appendIncoming([
      incoming("photo", { kind: "media", media: photo(), mediaPath: "/file" }),
      incoming("live", { kind: "live_location", live: { sessionId: "session" } }),
    ]);

    // A known message without files gives an empty record, an unknown one gives undefined. The
    // second deletion of "live" still reaches the sink but must not end the session again.
    for (const id of ["photo", "live", "live", "unknown"]) await writer.applyDelete({ ...fromPeer(id) });

    expect(sink.deleted.mock.calls.map(([{ known }]) => known)).toEqual([
      { mediaPath: "/file" },
      {},
      {},
      undefined,
    ]);
    expect(hooks.liveBubbleDeleted).toHaveBeenCalledExactlyOnceWith({
      conversationId: "chat",
      senderId: "peer",
      sessionId: "session",
    });
    expect((await chat()).lastMessagePreview).toBe("Сообщение удалено");
  });

  it("gives the previews of a new language once", async () => {
    const { writer, sink, chat } = await setUp();
    await writer.appendIncoming([incoming("photo", { kind: "media", media: photo() })]);
    await writer.appendSystem({ conversationId: "chat", body: "line", sentAt: 500 });
    setLanguage("en");
    // The second pass finds the previews already in that language and announces nothing.
    for (let start = 0; start < 2; start++) await writer.translatePreviews("en");
    // The language is shared by all tests, and the others expect Russian. Reading the chat only
    // after this also shows that the preview is stored as text and not translated when read.
    setLanguage("ru");
    expect((await chat()).lastMessagePreview).toBe("📷 Photo · photo");
    expect(sink.conversationsChanged).toHaveBeenCalledTimes(1);
  });

  it("falls back to the message before a removed one, and to nothing", async () => {
    const { writer, sink, chat } = await setUp();
    await writer.appendIncoming([incoming("theirs", { sentAt: 150 })]);
    await writer.appendOutgoing(outgoing("mine"));
    // Later than all the messages, so each fallback below has to pass over it.
    await writer.appendSystem({ conversationId: "chat", body: "line", sentAt: 500 });
    await writer.appendIncoming([incoming("newest", { sentAt: 400 })]);
    const remove = (senderId: string, msgId: string) =>
      writer.removeMessage({ conversationId: "chat", senderId, msgId });

    await remove("peer", "theirs");
    // It was not the last message, so preview and time stay and only the count falls.
    expect(sink.messageRemoved.mock.lastCall?.[1].changed).toEqual(["unreadCount"]);
    await remove("peer", "newest");
    expect(await chat()).toMatchObject({
      lastMessageAt: 200,
      lastMessagePreview: "Вы: mine",
      lastMessageStatus: "sending",
    });
    await remove("me", "mine");
    // Only the system line is left, which gives no preview. The time stays at 200, so the
    // conversation keeps its place in the list, and the status fields are gone.
    expect(await chat()).toEqual({
      id: "chat",
      type: "direct",
      lastMessageAt: 200,
      lastMessagePreview: "",
      unreadCount: 0,
    });
    // Strict, unlike the comparison above: the announced row may not carry cleared fields as
    // undefined when the stored row lacks them.
    expect(sink.messageRemoved.mock.lastCall?.[1].meta).toStrictEqual(await chat());
  });

  it("turns a placeholder into what it held", async () => {
    const { writer, sink, chat } = await setUp();
    await writer.appendIncoming([incoming("s", { serverId: "s" })]);
    const content = {
      conversationId: "chat",
      serverId: "s",
      msgId: "m",
      kind: "media",
      body: "",
      media: photo(),
    } as const;

    // The placeholder is found by its server id, since the message id inside the content, "m",
    // differs from the "s" under which it was stored.
    await writer.applyRetroDecrypt(content);

    const patch = { meta: await chat(), changed: ["lastMessagePreview"] };
    expect(sink.retroDecrypted).toHaveBeenCalledWith({ ...content, mediaState: "missing" }, patch);
    expect(patch.meta.lastMessagePreview).toBe("📷 Фото");
  });

  it("stores a reaction together with the mark of its envelope", async () => {
    const { db, writer, hooks } = await setUp();
    const row = {
      conversationId: "chat",
      targetSenderId: "me",
      targetMsgId: "m",
      reactorId: "peer",
      emoji: ["👍"],
      reactedAt: 1,
    };
    await writer.applyReaction(row, { ingested: "envelope" });
    expect([await db.getReactions("chat"), await db.hasIngested("envelope")]).toEqual([[row], true]);
    expect(hooks.reactionApplied).toHaveBeenCalledWith(row, false);
  });
});

describe("the chat list", () => {
  const asked = () => outgoing("asks", { sentAt: 200 });
  // The time given here is the server's and replaces the 200 of the device, which may reorder the
  // chat.
  const sentAt = (time: number) => ({ msgId: "asks", status: "sent", serverId: "s", sentAt: time }) as const;
  const says = (time: number) => incoming("says", { sentAt: time });

  // In the first case the question moves from 200 to 180 and falls behind the answer at 190; in
  // the second it moves to 220 and passes the answer at 210. In the third, "goes on" at 201 stays
  // in front of 300, because a message on its way comes after all that are sent.
  it.each<[string, (writer: ChatWriter) => Promise<unknown>[], object]>([
    [
      "the answer that the server took last, though it came first",
      (writer) => [
        writer.appendOutgoing(asked()),
        writer.appendIncoming([says(190)]),
        writer.setStatus(sentAt(180)),
      ],
      { lastMessagePreview: "says", lastMessageAt: 190, unreadCount: 1 },
    ],
    [
      "the question that the server took last",
      (writer) => [
        writer.appendOutgoing(asked()),
        writer.appendIncoming([says(210)]),
        writer.setStatus(sentAt(220)),
      ],
      { lastMessagePreview: "Вы: asks", lastMessageAt: 220, lastMessageStatus: "sent" },
    ],
    [
      "what is still on its way, while earlier messages are being sent",
      (writer) => [
        writer.appendOutgoing(asked()),
        writer.appendOutgoing(outgoing("goes on", { sentAt: 201 })),
        writer.setStatus(sentAt(300)),
      ],
      { lastMessagePreview: "Вы: goes on", lastMessageStatus: "sending" },
    ],
    [
      "a deletion behind a system line, and no more unread message",
      (writer) => [
        writer.appendIncoming([says(100)]),
        writer.appendSystem({ conversationId: "chat", body: "line" }),
        writer.applyDelete(fromPeer("says")),
      ],
      { lastMessagePreview: "Сообщение удалено", unreadCount: 0 },
    ],
    [
      "that a message stays unread when an older one is deleted",
      (writer) => [
        writer.appendIncoming([incoming("read", { sentAt: 90 })]),
        writer.markReadUpTo("chat", 90),
        writer.appendIncoming([says(100)]),
        writer.applyDelete(fromPeer("read")),
      ],
      { lastMessagePreview: "says", unreadCount: 1 },
    ],
  ])("shows %s", async (_, work, expected) => {
    const { writer, chat } = await setUp();
    // Creates the conversation, which an outgoing message would not do. It is the user's own, so
    // it adds nothing to the unread count.
    await writer.appendIncoming([incoming("first", { sentAt: 1, own: true })]);
    // The calls are all made before the first has finished, so a status follows its message only
    // because the writer keeps their order.
    await Promise.all(work(writer));
    expect(await chat()).toMatchObject(expected);
  });

  it("keeps nothing of a cleared history", async () => {
    const { writer, sink, chat } = await setUp();
    await writer.appendIncoming([incoming("theirs")]);
    await writer.appendOutgoing(outgoing("mine"));
    await writer.setStatus({ msgId: "mine", status: "failed" });
    // A failed message is the last one here, so its status has to go along with the preview; only
    // the time remains.
    await writer.clearHistory("chat");
    expect(await chat()).toEqual({
      id: "chat",
      type: "direct",
      lastMessageAt: 200,
      lastMessagePreview: "",
      unreadCount: 0,
    });
    expect(sink.historyCleared.mock.lastCall?.[1].meta).toStrictEqual(await chat());
  });
});

it("puts what is written on this device behind all other messages, however slow its clock is", async () => {
  const { db, writer } = await setUp();
  await writer.appendIncoming([incoming("newest", { sentAt: NOW + 500 })]);
  await writer.appendOutgoing(outgoing("mine"));
  await writer.appendSystem({ conversationId: "chat", body: "line" });
  // The device's clock is 500 ms behind the newest message, so both later rows are raised to that
  // message's time. With equal times, the order of writing decides.
  expect((await db.getRecentMessages("chat", 9)).map(({ body, sentAt }) => [body, sentAt])).toEqual([
    ["newest", NOW + 500],
    ["mine", NOW + 500],
    ["line", NOW + 500],
  ]);
});

describe("system lines", () => {
  it("shows a notice once until the peer writes again, and never without a conversation", async () => {
    const { writer } = await setUp();
    const notify = () => writer.appendSystemOnce("chat", "not a contact", "me");
    expect(await notify()).toBe(false);

    await writer.appendIncoming([incoming("hello")]);
    expect(await notify()).toBe(true);
    // Neither an own message nor another system line allows the notice again; only a message from
    // the peer does. The times above NOW put these rows behind the notice, which the clock stamps.
    await writer.appendOutgoing(outgoing("mine", { sentAt: NOW + 1 }));
    await writer.appendSystem({ conversationId: "chat", body: "another line", sentAt: NOW + 2 });
    expect(await notify()).toBe(false);

    await writer.appendIncoming([incoming("answer", { sentAt: NOW + 3 })]);
    expect(await notify()).toBe(true);
  });

  it("warns once wherever the peer is, and marks their messages of that time, stored or late", async () => {
    const { db, writer } = await setUp();
    await writer.ensureDirectConversation("chat", "peer");
    await writer.upsertGroupConversation({
      id: "with",
      members: [{ userId: "peer", displayName: "P", role: "member" }],
    });
    await writer.upsertGroupConversation({ id: "without" });
    await writer.appendIncoming([incoming("before", { sentAt: 9 }), incoming("stored", { sentAt: 10 })]);
    const notice = {
      userId: "peer",
      lineId: "line",
      body: "taken over",
      sentAt: 50,
      window: { from: 10, to: 20 },
    };

    // The group without the peer among its members gets no line.
    const { lines, mark } = await writer.applyPeerSecurity(notice);
    expect(lines.map((line) => line.conversationId).sort()).toEqual(["chat", "with"]);
    // The same line id is known by now, so no line is added, but the mark is still returned.
    expect(await writer.applyPeerSecurity(notice)).toMatchObject({ lines: [], mark });

    // Both ends of the window belong to it: 10 and 20 are marked, 9 and 21 are not. The message at
    // 15 is inside but comes from somebody else.
    const late = await writer.appendIncoming([
      incoming("late", { sentAt: 20 }),
      incoming("after", { sentAt: 21 }),
      incoming("another's", { sentAt: 15, senderId: "third" }),
    ]);
    expect(late.map(({ message }) => message.suspicious)).toEqual([true, undefined, undefined]);
    expect(msgIds((await db.getRecentMessages("chat", 9)).filter((m) => m.suspicious))).toEqual([
      "stored",
      "late",
    ]);
  });

  it("fails, and only once, what a peer with a new phone will not get", async () => {
    const { db, writer } = await setUp();
    await writer.ensureDirectConversation("chat", "peer");
    await writer.updateStoreColumns("chat", () => ({ peerDeliveredUpTo: 10 }));
    const own = (msgId: string, sentAt: number) => incoming(msgId, { senderId: "me", own: true, sentAt });
    // With delivery known up to 10 and the notice at 50, only "lost" is left to fail: "delivered"
    // lies on the mark, "regretted" is deleted, "sent again" arrives once more at 70, and "later"
    // was sent after the notice.
    const sent = [own("delivered", 10), own("lost", 20), own("regretted", 30), own("sent again", 40)];
    await writer.appendIncoming([...sent, own("later", 60)]);
    await writer.applyDelete({ conversationId: "chat", senderId: "me", targetMsgId: "regretted" });
    await writer.appendIncoming([{ ...own("sent again", 70), serverId: "again" }]);
    const notice = { userId: "peer", lineId: "line", body: "new phone", sentAt: 50, losesUndelivered: true };
    const failed = async () =>
      msgIds((await db.getRecentMessages("chat", 9)).filter(({ status }) => status === "failed"));

    await writer.applyPeerSecurity(notice);
    expect(await failed()).toEqual(["lost"]);
    await writer.setStatus({ msgId: "lost", status: "sent", serverId: "lost" });
    // Repeating the notice must not fail a message that has been sent successfully since.
    await writer.applyPeerSecurity(notice);
    expect(await failed()).toEqual([]);
  });

  it("marks what a device that was off for months gets of a time before the latest notice", async () => {
    const { writer } = await setUp();
    // Eighty days are 6,912,000,000 ms, far more than NOW, so this time is negative; it is
    // compared like any other.
    const sentAt = NOW - 80 * 24 * 3_600_000;
    const notice = { lineId: "line", body: "taken over", sentAt: NOW, window: { from: sentAt, to: sentAt } };
    // The second notice concerns another user and must not displace the window kept for the peer.
    for (const userId of ["peer", "third"]) await writer.applyPeerSecurity({ ...notice, userId });
    expect(await writer.appendIncoming([incoming("late", { sentAt })])).toMatchObject([
      { message: { suspicious: true } },
    ]);
  });
});

describe("conversations", () => {
  it("writes and announces only the columns that change", async () => {
    const { writer, sink, chat, warn } = await setUp();
    expect(await writer.updateStoreColumns("chat", () => ({ closed: true }), "setClosed")).toBeNull();
    expect(warn).toHaveBeenCalledWith("[chat] setClosed(chat): строки чата в базе нет — колонки не записаны");

    await writer.upsertGroupConversation({ id: "chat", title: "Title", avatarId: "avatar" });
    expect(sink.conversationsChanged.mock.lastCall?.[0][0].meta).toStrictEqual(await chat());
    // Forgets the announcement of the creation, so that only the changes below are counted.
    sink.conversationsChanged.mockClear();

    // The two nulls differ in effect: the avatar is removed, while the title stays, as the update
    // below shows by not counting "Title" as a change.
    await writer.upsertGroupConversation({ id: "chat", title: null, avatarId: null });
    // None of these values changes the stored row, so the result is null and the sink hears
    // nothing.
    expect(
      await writer.updateStoreColumns("chat", () => ({ type: "direct", closed: false, members: [] })),
    ).toBeNull();
    expect(await writer.updateStoreColumns("chat", () => ({ title: "Title", pinnedAt: 5 }))).toStrictEqual(
      await chat(),
    );

    expect(await chat()).not.toHaveProperty("avatarId");
    expect(sink.conversationsChanged.mock.calls.map(([[patch]]) => patch.changed)).toEqual([
      ["avatarId"],
      ["pinnedAt"],
    ]);
  });

  it("deletes what the full list lacks, unless it was active just before the request", async () => {
    const { db, writer, sink, chat } = await setUp();
    // Five minutes before the request. A chat active at that very moment is kept, one that is a
    // millisecond older is deleted if the list lacks it.
    const cutoff = NOW - 300_000;
    await writer.appendIncoming([
      incoming("a", { conversationId: "stale", sentAt: cutoff - 1 }),
      incoming("b", { conversationId: "recent", sentAt: cutoff }),
      incoming("c"),
    ]);
    // The server's list says neither closed nor pinned, so both columns must be gone afterwards.
    await writer.updateStoreColumns("chat", () => ({ closed: true, pinnedAt: 1 }));
    const listed = {
      conversationType: "direct",
      createdAt: "",
      lastMessageAt: new Date(500).toISOString(),
      closed: false,
    };

    await writer.reconcileServerConversations(
      ["chat", "new"].map((id) => ({ id, ...listed })),
      NOW,
    );

    expect(sink.conversationRemoved).toHaveBeenCalledExactlyOnceWith("stale");
    expect(await db.existingMessageIds(["a", "b", "c"])).toEqual(new Set(["b", "c"]));
    // The time comes from the server's list, 500 instead of 100, while preview and unread count
    // remain those of the stored message.
    expect(await chat()).toEqual({
      id: "chat",
      type: "direct",
      lastMessageAt: 500,
      lastMessagePreview: "c",
      unreadCount: 1,
    });
    // "recent" is not among them: it was kept without any change.
    expect(sink.conversationsChanged.mock.lastCall?.[0]).toMatchObject([
      { meta: await chat() },
      { meta: await db.getConversation("new") },
    ]);
  });

  it("keeps a cleared conversation in the list, and the others' messages", async () => {
    const { db, writer, sink, chat } = await setUp();
    await writer.appendIncoming([incoming("a"), incoming("b", { conversationId: "other" })]);

    await writer.clearHistory("chat");
    // There is no such conversation, so this must pass without an error and without a call to the
    // sink.
    await writer.clearHistory("unknown");

    expect(await db.existingMessageIds(["a", "b"])).toEqual(new Set(["b"]));
    expect(await chat()).toMatchObject({ lastMessagePreview: "", unreadCount: 0, lastMessageAt: 100 });
    expect(sink.historyCleared).toHaveBeenCalledExactlyOnceWith(
      "chat",
      expect.objectContaining({ meta: await chat() }),
    );
  });
});
