/*
 * Runs batches of updates through the real applier and the real chat store, and checks what ends
 * up stored, which lines the chat shows and which outside calls were made. applyBatch builds a
 * context whose chat reads and writes are real while fetches, key resets and queue flushes are
 * stubs, then begins, applies in order and flushes. It returns that context, so a test can inspect
 * the stubs or replace some through overrides. Updates for other rooms are checked through the
 * bound ports, which are put back after each test.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { annas, chats, incoming, receive, shown, withFreshHistory } from "../../../tests/support/chatHistory";
import { chatUpdateWrites, chatWriter } from "../../chatdata/chatData";
import { t } from "../../foundation/i18n/translate";
import { announceConnection } from "../../foundation/onReturn";
import { useLimitsStore } from "../../session/account/limitsStore";
import type { Update, UpdateOf } from "../../wire/updates";
import { createUpdatesApplier } from "./applier";
import type { ChatUpdateContext } from "./chats/context";
import { bindUpdatesPorts, updatesPorts } from "./ports";
import { directConversationIdOf } from "./watchedPeer";

withFreshHistory();
/**
 * A copy taken before any test binds its own ports, so that the hook below can restore them.
 */
const quietPorts = { ...updatesPorts };
afterEach(() => bindUpdatesPorts(quietPorts));

const DAY_MS = 86_400_000;
const iso = (time: number) => new Date(time).toISOString();
const inChat = { conversationId: "chat" };
const streak = { style: "fire", length: 4, best: 9, anchorAt: iso(0) };

/** Applies one batch to the real history; what would leave the device is only noted. */
async function applyBatch(updates: Update[], overrides: Partial<ChatUpdateContext> = {}) {
  const context: ChatUpdateContext = {
    chat: chatUpdateWrites,
    myUserId: () => "me",
    membersOf: (id) => chats().conversations[id]?.members ?? [],
    directoryCard: () => undefined,
    // Anna is the one user already known, so a new direct chat with anyone else needs a fetch.
    hasUser: (userId) => userId === "anna",
    directConversationIdOf,
    streakLineAllowed: () => true,
    getUsers: vi.fn(async () => []),
    rememberUsers: vi.fn(),
    outdateAnswers: vi.fn(),
    fetchOrForget: vi.fn(async () => undefined),
    mergeServerList: vi.fn(async () => true),
    resetGroupSession: vi.fn(async () => undefined),
    resetDevicesOf: vi.fn(async () => false),
    flushQueuedMessages: vi.fn(async () => undefined),
    finishArrived: async () => false,
    beforeChatDeleted: vi.fn(),
    readOnlyChanged: vi.fn(),
    ...overrides,
  };
  const applier = createUpdatesApplier(context);
  // One effects object gathers the follow-up work of the whole batch, and flush carries it out
  // after the last update. An update that fails rejects applyBatch, and flush is not reached.
  const effects = applier.begin();
  // The id is new on every call, so an update applied twice cannot be recognised by it. Tests that
  // repeat a batch depend on this.
  for (const update of updates) await applier.apply(update, effects, crypto.randomUUID());
  await applier.flush(effects);
  return context;
}

async function lines() {
  await chats().hydrateConversation("chat");
  return shown().map(({ body }) => body);
}

function createGroup() {
  const members = ["me", "anna", "boris"].map((id) => ({
    userId: id,
    displayName: id,
    role: "member" as const,
  }));
  return chats().upsertGroupConversation({ id: "chat", title: "Club", members });
}

const createDirect = () => chats().ensureDirectConversation("chat", "anna");

describe("an update about a chat", () => {
  const tomorrow = Date.now() + DAY_MS;

  // Dates travel as ISO text and are stored as epoch milliseconds, so iso(7) is expected back as
  // 7.
  it.each<[Update, object]>([
    [{ ...inChat, type: "updateChatTitle", title: "New", date: iso(5) }, { title: "New" }],
    [{ ...inChat, type: "updateChatAvatar", avatarId: "a_1" }, { avatarId: "a_1" }],
    [{ ...inChat, type: "updateChatNotifySettings", muteUntil: iso(tomorrow) }, { muteUntil: tomorrow }],
    [{ ...inChat, type: "updateChatPinned", pinnedAt: iso(7) }, { pinnedAt: 7 }],
    [{ ...inChat, type: "updateChatStreak", streak }, { streak }],
    [{ ...inChat, type: "updateChatStreakStyle", style: "ice" }, { streak: { style: "ice" } }],
    [{ ...inChat, type: "updateChatStreakHidden", hidden: true }, { streakHidden: true }],
    [{ ...inChat, type: "updateChatReadOnly", readOnly: true }, { readOnly: true }],
    [{ ...inChat, type: "updateChatClosed", closed: true }, { closed: true }],
    [
      { ...inChat, type: "updateChatOutbox", deliveredUpTo: iso(9), readUpTo: iso(8) },
      { peerDeliveredUpTo: 9, peerReadUpTo: 8 },
    ],
  ])("is stored: $type", async (update, stored) => {
    await createGroup();
    await applyBatch([update]);
    await chats().rehydrate();
    expect(chats().conversations.chat).toMatchObject(stored);
  });

  it("fails with its write, but not with a step in the background", async () => {
    const created: Update = {
      ...inChat,
      type: "updateChatCreated",
      conversationType: "group",
      title: "Club",
    };
    // The group is created although the fetch fails, because that fetch does not decide the
    // outcome of the batch.
    await applyBatch([created], { fetchOrForget: () => Promise.reject(new Error("offline")) });
    expect(chats().conversations.chat?.title).toBe("Club");

    // A lost write has to reject the batch; if it were swallowed, the update would pass as applied
    // with nothing stored.
    vi.spyOn(chatWriter, "upsertGroupConversation").mockRejectedValue(new Error("disk full"));
    await expect(applyBatch([created])).rejects.toThrow("disk full");
  });

  it("fetches the unknown peers of new direct chats in one call, and whether the chats are muted or pinned", async () => {
    const { getUsers, mergeServerList } = await applyBatch(
      ["anna", "boris", "vera", undefined].map((peerUserId) => ({
        type: "updateChatCreated",
        conversationId: `with ${peerUserId}`,
        conversationType: "direct",
        peerUserId,
      })),
    );
    // Four updates make three chats, as the one without a peer is skipped. Anna is known through
    // hasUser, so the single fetch asks for boris and vera.
    expect(Object.keys(chats().conversations)).toEqual(["with anna", "with boris", "with vera"]);
    expect(getUsers).toHaveBeenCalledExactlyOnceWith(["boris", "vera"]);
    expect(mergeServerList).toHaveBeenCalledOnce();
  });

  it("brings the first messages into their new chat", async () => {
    // The message is written to the draft conversation with vera first. The update names vera as
    // the peer, which links the draft to the new chat, and the message moves under the id "chat".
    const first = { msgId: "1", conversationId: "draft:vera", senderId: "me", body: "hello", sentAt: 1 };
    await chats().appendOutgoing(first);
    const created = { ...inChat, conversationType: "direct", peerUserId: "vera", readOnly: true } as const;
    await applyBatch([{ ...created, type: "updateChatCreated" }]);
    expect(shown()).toMatchObject([{ msgId: "1" }]);
    expect(chats().conversations.chat).toMatchObject({ lastMessageMsgId: "1", readOnly: true });
  });

  it("gives a direct chat that began while the device was off the time at which it did", async () => {
    // No message exists to date the chat, so its creation date has to serve as the time of its
    // last message.
    const date = "2026-01-05T10:00:00.000Z";
    const created = { ...inChat, conversationType: "direct", peerUserId: "vera", date } as const;
    await applyBatch([{ ...created, type: "updateChatCreated" }]);
    expect(chats().conversations.chat?.lastMessageAt).toBe(Date.parse(date));
  });

  it("leaves tombstones of hidden messages, with the reason if there is one", async () => {
    await receive(incoming(1), incoming(2));
    await applyBatch([
      { ...inChat, type: "updateMessagesHidden", messages: [annas(1)], notice: "copyright" },
      { ...inChat, type: "updateMessagesHidden", messages: [annas(2)], notice: "" },
    ]);
    expect((await lines()).join()).not.toContain("text");
    expect(shown().map(({ deletedNotice }) => deletedNotice)).toEqual(["copyright", undefined]);
  });

  // The user "me" is addressed directly, another member by name, and with streak lines disallowed
  // no line is written.
  it.each([
    ["me", true, ["Вы восстановили серию"]],
    ["anna", true, ["anna восстановил(а) серию"]],
    ["anna", false, []],
  ])("tells of a streak that %s restored, streaks shown: %s", async (restoredBy, allowed, expected) => {
    await createGroup();
    const update: Update = { ...inChat, type: "updateChatStreak", streak, restoredBy };
    await applyBatch([update], { streakLineAllowed: () => allowed });
    expect(await lines()).toEqual(expected);
  });
});

describe("a change of members", () => {
  // keyDropped counts calls of resetGroupSession and fetched those of fetchOrForget. A departure
  // drops the group key, while an addition does not. A deleted account leaves without a line. When
  // the user is the one added, or the action is neither a join nor a departure, such as a mute,
  // the group is fetched instead of edited in place.
  it.each([
    ["boris", "deleted", { members: ["me", "anna"], lines: 1, keyDropped: 1, fetched: 0 }],
    ["boris", "accountDeleted", { members: ["me", "anna"], lines: 0, keyDropped: 1, fetched: 0 }],
    ["me", "deleted", { members: undefined, lines: 0, keyDropped: 1, fetched: 0 }],
    ["vera", "added", { members: ["me", "anna", "boris", "vera"], lines: 1, keyDropped: 0, fetched: 0 }],
    ["me", "added", { members: ["me", "anna", "boris"], lines: 0, keyDropped: 0, fetched: 1 }],
    ["boris", "muted", { members: ["me", "anna", "boris"], lines: 0, keyDropped: 0, fetched: 1 }],
  ])("%s %s", async (userId, type, expected) => {
    await createGroup();
    const action = { type } as UpdateOf<"updateChatParticipants">["action"];
    const context = await applyBatch([
      { ...inChat, type: "updateChatParticipants", userId, byUserId: "anna", action, date: iso(5) },
    ]);
    expect({
      members: chats().conversations.chat?.members?.map((member) => member.userId),
      lines: (await lines()).length,
      keyDropped: vi.mocked(context.resetGroupSession).mock.calls.length,
      fetched: vi.mocked(context.fetchOrForget).mock.calls.length,
    }).toEqual(expected);
  });

  it("is told of once when it is read again from another place in the log, also by a later build", async () => {
    await createGroup();
    const who = { userId: "boris", byUserId: "boris", date: iso(5) };
    const left: Update = { ...inChat, ...who, type: "updateChatParticipants", action: { type: "deleted" } };
    const renamed: Update = { ...inChat, type: "updateChatTitle", title: "New", date: iso(6) };
    await applyBatch([left, renamed]);
    // Lines left by the first pass. The second pass repeats both updates under new ids and must
    // add nothing.
    const told = await lines();
    await applyBatch([left, renamed]);
    expect(await lines()).toEqual(told);

    const { conversationId } = inChat;
    // A line already in the history, under an id of its own. The title update at time 4 gives the
    // same text and time, so it must not add a second line. It sorts before the others, which date
    // from 5 and 6.
    const earlier = {
      conversationId,
      lineId: "update:1+0",
      body: t("chats.system.titleChanged", { title: "Old" }),
      sentAt: 4,
    };
    await chats().appendSystem(earlier);
    await applyBatch([{ ...renamed, title: "Old", date: iso(4) }]);
    expect(await lines()).toEqual([earlier.body, ...told]);
  });

  it("is not applied until the key that the leaver holds is dropped", async () => {
    await createGroup();
    const who = { userId: "boris", byUserId: "boris", date: iso(5) };
    const left: Update = { ...inChat, ...who, type: "updateChatParticipants", action: { type: "deleted" } };
    // If this failure were ignored, the leaver would be off the list while the old group key
    // stayed in use.
    const resetGroupSession = () => Promise.reject(new Error("disk full"));
    await expect(applyBatch([left], { resetGroupSession })).rejects.toThrow("disk full");
  });
});

it("writes each line at the time of its change, and once, wherever the log is read from", async () => {
  await createDirect();
  const updates: Update[] = [
    { type: "updateE2eeDevicesChanged", userId: "anna", date: iso(5) },
    { ...inChat, type: "updateChatStreak", streak, restoredBy: "anna", date: iso(6) },
  ];
  // Announces at once, as when sessions were really dropped, so each pass tries to write the line
  // about changed keys.
  const resetDevicesOf: ChatUpdateContext["resetDevicesOf"] = (_, announce) => announce();
  await applyBatch(updates, { resetDevicesOf });
  await applyBatch(updates, { resetDevicesOf });
  await chats().hydrateConversation("chat");
  expect(shown().map(({ sentAt }) => sentAt)).toEqual([5, 6]);
});

describe("news of a peer's security", () => {
  it("tells of changed keys only when sessions were dropped, and then sends what was queued", async () => {
    await createDirect();
    // As at a start, when the catch-up comes before the list of chats is read.
    await chats().clear({ keepDisk: true });
    // The three updates meet three outcomes in turn: a failure, dropped sessions, and nothing
    // dropped. Just the second writes a line and flushes the queue, and the failure of the first
    // does not stop the batch.
    const resetDevicesOf = vi
      .fn<ChatUpdateContext["resetDevicesOf"]>(async () => false)
      .mockRejectedValueOnce(new Error("a broken record"))
      .mockImplementationOnce((_, announce) => announce());
    const changed: Update = { type: "updateE2eeDevicesChanged", userId: "anna" };
    const { flushQueuedMessages } = await applyBatch([changed, changed, changed], { resetDevicesOf });
    expect(await lines()).toEqual(["Ключи шифрования собеседника изменились"]);
    expect(flushQueuedMessages).toHaveBeenCalledOnce();
  });

  it("tells of an unconfirmed new phone as of a confirmed one after a week", async () => {
    await createDirect();
    const notice = (level: "confirmed" | "unconfirmed", at: string): Update => ({
      type: "updatePeerSecurity",
      userId: "anna",
      event: "phoneChanged",
      level,
      at,
    });
    const daysAgo = (days: number) => iso(Date.now() - days * DAY_MS);
    await applyBatch([
      notice("confirmed", daysAgo(9)),
      notice("unconfirmed", daysAgo(8)),
      notice("unconfirmed", daysAgo(6)),
      notice("unconfirmed", "never"),
    ]);
    // Four notices give three lines, oldest first. At eight days the unconfirmed notice has passed
    // the week and reads like the confirmed one; at six days it still has a text of its own. A
    // time that cannot be parsed gives no line.
    const [confirmed, old, recent, ...more] = await lines();
    expect([old, more]).toEqual([confirmed, []]);
    expect(recent).not.toBe(confirmed);
  });
});

it("reads the contacts again when that has failed, as no later update names them", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const refresh = vi.fn().mockRejectedValueOnce(new Error("503"));
  bindUpdatesPorts({ contacts: { ...quietPorts.contacts, refresh } });
  await applyBatch([{ type: "updateContact", userId: "anna", action: { type: "accepted" } }]);
  // The expectation follows without an await, so the second read has to start within this call.
  announceConnection();
  expect(refresh).toHaveBeenCalledTimes(2);
});

describe("an update for another room", () => {
  /** Every call of a port, as "room.name". */
  function notePortCalls(): string[] {
    const calls: string[] = [];
    // Every function of every port becomes a recorder that returns nothing, so no real work runs
    // and the list keeps the order of the calls.
    for (const [room, port] of Object.entries(quietPorts)) {
      const noted = Object.keys(port).map((name) => [name, () => void calls.push(`${room}.${name}`)]);
      bindUpdatesPorts({ [room]: Object.fromEntries(noted) });
    }
    // The limits live in a store and not behind a port, so they are noted separately in the same
    // list, which lets a test check their place among the port calls.
    vi.spyOn(useLimitsStore.getState(), "refresh").mockImplementation(async () => void calls.push("limits"));
    return calls;
  }

  const contact = (type: "deleted" | "unblocked" | "accepted"): Update => ({
    type: "updateContact",
    userId: "anna",
    action: { type },
  });
  const call: Update = {
    type: "updatePhoneCall",
    phoneCall: { type: "phoneCallRequested", id: "call", adminId: "anna", video: false, date: iso(0) },
  };

  // The last column is the exact list of calls in order. Contacts are flushed first, so an unblock
  // that comes before a deletion still ends as refresh, then markBlockedStale, once each.
  // JSON.parse returns any, which lets a kind outside the Update union through the compiler.
  it.each<[string, Update[], string[]]>([
    [
      "contacts once a batch",
      [contact("unblocked"), contact("deleted"), contact("deleted"), contact("unblocked")],
      ["contacts.refresh", "contacts.markBlockedStale"],
    ],
    ["only the blocked list for an unblock", [contact("unblocked")], ["contacts.markBlockedStale"]],
    ["only the contacts for a new one", [contact("accepted")], ["contacts.refresh"]],
    ["no mood photos while that feature is off", [{ type: "updateMoodPhotos" }], []],
    [
      "the limits too for premium",
      [{ type: "updatePayment", product: "premium" }],
      ["payments.refreshPhonePayment", "limits", "payments.emitPaymentSignal"],
    ],
    [
      "no limits for another payment",
      [{ type: "updatePayment", product: "phoneVerification" }],
      ["payments.refreshPhonePayment", "payments.emitPaymentSignal"],
    ],
    ["the calls", [call], ["calls.apply"]],
    ["nothing for an unknown kind", [JSON.parse('{"type":"updateWeather"}')], []],
  ])("reaches %s", async (_, updates, expected) => {
    const calls = notePortCalls();
    await applyBatch(updates);
    expect(calls).toEqual(expected);
  });
});
