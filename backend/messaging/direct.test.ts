/*
 * Checks direct chats end to end: what is queued for each device, which updates and marks come
 * back, when keys are handed out, and what is refused. Before each test alice and boris become
 * contacts with published keys, and `hub` is alice's connection, over which `send` writes into
 * their one conversation. What has reached a person is read by connecting as them, and what they
 * were told of by `news()`. `send` looks up `hub` and `conversationId` at each call, so a test may
 * put another connection in their place.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { MAX_ENCRYPTED_PAYLOAD_LENGTH } from "../../src/wire/constants";
import type { SendMessageRequest } from "../../src/wire/hub";
import {
  addTablet,
  backendPerTest,
  befriend,
  type Hub,
  keyNamed,
  type Person,
  refreshed,
  signedKeys,
  signIn,
  signUp,
} from "../../tests/support/wireClient";
import { DAY_MS } from "../core/time";

const backend = backendPerTest();
let alice: Person;
let boris: Person;
let hub: Hub;
let conversationId: string;

beforeEach(async () => {
  // Streaks write updates of their own, and are tested by themselves.
  await backend.control("config", { streaks: { enabled: false } });
  [alice, boris] = await Promise.all([signUp(backend, "alice"), signUp(backend, "boris")]);
  // Only a device with published keys is listed, so without this step there would be nobody to
  // encrypt to.
  await Promise.all([befriend(alice, boris), alice.publishKeys(), boris.publishKeys()]);
  ({ conversationId } = await alice.call("chat.resolveDirect", { userId: boris.asInput }));
  // Fetching the updates here gets those of the setup out of the way. Tests that compare `news()`
  // with an exact list rely on it.
  await Promise.all([alice.news(), boris.news()]);
  hub = await alice.connect();
});

/**
 * `more` is spread last and so replaces any default. Its type is a bare `object`, so the compiler
 * lets wrong values through, such as `payloads: "x"`, and it is the server that has to refuse
 * them.
 */
const send = (text: string, more: object = {}) =>
  hub.invoke("SendMessage", {
    conversationId,
    envelopeKind: "olm_message",
    payloads: [boris.payload(text)],
    ...more,
  } satisfies SendMessageRequest);

/**
 * Opens a new connection, which closes an older one of the same device. It acknowledges nothing,
 * so what it returns stays in the queue.
 */
async function backlogOf(person: Person) {
  const { envelopes } = await (await person.connect()).heard();
  return envelopes.map(({ encryptedPayload }) => encryptedPayload);
}

describe("delivery", () => {
  it("gives each device its own ciphertext under the id and time that the sender is told", async () => {
    // The sender's own other devices need a copy too, so one message here has to carry two
    // payloads that count.
    const tablet = await addTablet(backend, alice);
    await tablet.publishKeys();
    const hubs = await Promise.all([boris.connect(), tablet.connect()]);
    // The last payload is for the very device that sends. It must neither fail the message nor
    // come back, hence the empty list for `hub` below.
    const payloads = [boris.payload("for boris"), tablet.payload("for the tablet"), alice.payload("surplus")];
    const { messageId, createdAt } = await send("", { payloads, frankingCommitment: "c0mm" });

    const shared = { id: messageId, createdAt, senderDeviceId: alice.deviceId, frankingCommitment: "c0mm" };
    // The results stand in the order boris, tablet, alice's phone. `toMatchObject` ignores further
    // fields, so a franking tag is demanded for boris and left open for the tablet.
    expect(await Promise.all([...hubs, hub].map((each) => each.heard()))).toMatchObject([
      { envelopes: [{ ...shared, encryptedPayload: "for boris", frankingTag: expect.any(String) }] },
      { envelopes: [{ ...shared, encryptedPayload: "for the tablet" }] },
      { envelopes: [] },
    ]);
  });

  it("repeats what is unacknowledged, in order, across a restart", async () => {
    const sent = await Promise.all(["one", "two", "three"].map((text) => send(text)));
    // Delivery and read marks name a message by its time alone. Two messages with the same time
    // could not be told apart by them, even when sent at once.
    expect(new Set(sent.map(({ createdAt }) => createdAt)).size).toBe(3);
    // Only the middle one is acknowledged. An id that the queue does not hold must not spoil the
    // acknowledgement of the other.
    await (await boris.connect()).invoke("AckMessages", [sent[1]!.messageId, "unknown"]);
    await backend.restart();
    expect(await backlogOf(boris)).toEqual(["one", "three"]);
  });

  it("only answers a message again whose answer was lost, even if it would be refused by now", async () => {
    // The commitment is what marks a repeated message: the second copy below has another text but
    // the same "c1".
    const first = await send("first copy", { frankingCommitment: "c1" });
    // These two share "c2" and still both arrive, so a service envelope is not taken for a repeat
    // of another. The next two have no commitment at all and are not taken for repeats either.
    await Promise.all(["one", "two"].map((text) => send(text, { frankingCommitment: "c2", service: true })));
    await Promise.all(["three", "four"].map((text) => send(text)));
    await backend.restart();
    await boris.call("contacts.block", { id: alice.asInput });
    hub = await alice.connect();
    // The answer carries the first id and time, although the restart and the block lie between.
    // The refusal of "c3" just after shows that the block does hold for anything new.
    expect(await send("second copy", { frankingCommitment: "c1" })).toEqual(first);
    await expect(send("new", { frankingCommitment: "c3" })).rejects.toMatchObject({
      error: "CONTACT_NOT_FOUND",
    });
    // "second copy" is absent: the repeat was answered without being queued.
    expect(await backlogOf(boris)).toEqual(["first copy", "one", "two", "three", "four"]);
  });

  it("drains a backlog of ten thousand whole and in order", async () => {
    // Each text is padded to 500 characters, which makes five million in all. The index in front
    // lets the comparison notice a lost, doubled or misplaced message.
    const texts = Array.from({ length: 10000 }, (_, index) => `message ${index}`.padEnd(500));
    // All at once they would go out in one frame, which takes longer than a busy server allows.
    for (let sent = 0; sent < texts.length; sent += 500)
      await Promise.all(texts.slice(sent, sent + 500).map((text) => send(text)));
    expect(await backlogOf(boris)).toEqual(texts);
  }, 120_000);

  it("closes a device's older connection", async () => {
    const older = await boris.connect();
    const newer = await boris.connect();
    // If the server left the older connection open, this would wait until the test times out.
    await older.closed;
    await send("hello");
    expect((await newer.heard()).envelopes).toHaveLength(1);
  });

  it("keeps keys and queue of a signed-out device, unlisted, until it is back", async () => {
    await send("before");
    await boris.call("auth.logOut");
    // The signed-out device was the only one boris had, so nobody is left to encrypt to.
    await expect(send("meanwhile")).rejects.toMatchObject({ error: "E2EE_PEER_NOT_ENABLED" });
    // The sender hears nothing of the sign-out. The update comes only with the return.
    expect(await alice.news()).toEqual([]);

    // The same device id brings the old device back. No keys are published here, so those from
    // before must still be there.
    const back = await signIn(backend, "boris", boris.deviceId);
    expect(await alice.news()).toMatchObject([{ type: "updateE2eeDevicesChanged", userId: boris.userId }]);
    // "meanwhile" was refused, so it must not turn up now either.
    expect(await backlogOf(back)).toEqual(["before"]);
  });

  it("keeps an envelope for as long as its device stays signed in", async () => {
    await send("old");
    // The sign-in is renewed after 89 days, and the envelope outlasts that. Then 91 days pass
    // without renewal, and signing in again under the same device id finds an empty queue.
    await backend.shiftClock(89 * DAY_MS);
    expect(await backlogOf(await refreshed(backend, boris))).toEqual(["old"]);
    await backend.shiftClock(91 * DAY_MS);
    expect(await backlogOf(await signIn(backend, "boris", boris.deviceId))).toEqual([]);
  });

  it("shows the chat to the peer with the first message, and again after a deletion", async () => {
    const listed = async () => (await boris.call("chat.getConversations")).conversations;
    // A service envelope alone must not make the chat appear in the peer's list.
    await send("a reaction", { service: true });
    expect(await listed()).toEqual([]);

    await send("first");
    await boris.call("chat.deleteConversation", { conversationId, revoke: false });
    expect(await listed()).toEqual([]);
    const { createdAt } = await send("second");

    const created = { type: "updateChatCreated", peerUserId: alice.userId, readOnly: false };
    // An array has to match in length too, so these three are all the updates: none for the
    // service envelope, and a second creation after the deletion.
    expect(await boris.news()).toMatchObject([created, { type: "updateChatDeleted" }, created]);
    expect(await listed()).toMatchObject([{ id: conversationId, lastMessageAt: createdAt }]);
  });
});

describe("a message is refused, and nothing queued,", () => {
  // The end lies so far ahead that the restriction holds throughout the test.
  const calmDowns = [{ kind: "messageSend", until: "2100-01-01T00:00:00.000Z" }];
  const megolm = { envelopeKind: "megolm_message", encryptedPayload: "x", megolmSessionId: "s" };

  // Each row has a name, the expected error and an attempt. The attempts are functions because the
  // table is built before `beforeEach` has filled in the people and the chat.
  it.each<[string, string, () => Promise<unknown>]>([
    ["in an unknown chat", "CHAT_NOT_FOUND", () => send("x", { conversationId: "__proto__" })],
    ["with a wrong type", "INPUT_INVALID", () => send("x", { payloads: "x" })],
    ["of a group's kind", "CHAT_ENVELOPE_KIND_INVALID", () => send("x", megolm)],
    ["when too large", "CHAT_PAYLOAD_TOO_LARGE", () => send("x".repeat(MAX_ENCRYPTED_PAYLOAD_LENGTH + 1))],
    ["when it misses a device", "E2EE_DEVICE_LIST_STALE", () => send("x", { payloads: [] })],
    ["for former keys", "E2EE_DEVICE_LIST_STALE", () => boris.publishKeys("new").then(() => send("x"))],
    [
      "after a block",
      "CONTACT_NOT_FOUND",
      () => boris.call("contacts.block", { id: alice.asInput }).then(() => send("x")),
    ],
    [
      "during a restriction",
      "CALMDOWN_ACTIVE",
      () => backend.control("user", { userId: alice.userId, calmDowns }).then(() => send("x")),
    ],
    [
      "from a waiting device",
      "DEVICE_PENDING",
      () => backend.control("session", { ...alice.address, role: "pending" }).then(() => send("x")),
    ],
    [
      "from an outsider",
      "CHAT_NOT_PARTICIPANT",
      async () => {
        // `send` now speaks for the outsider, but still names the conversation of alice and boris.
        hub = await (await signUp(backend, "mallory")).connect();
        return send("x");
      },
    ],
  ])("%s", async (_, error, attempt) => {
    await expect(attempt()).rejects.toMatchObject({ error });
    // The error alone would not show that a message was refused before it was queued, so the queue
    // is checked as well.
    expect(await backlogOf(boris)).toEqual([]);
  });
});

describe("marks", () => {
  it("tell the author once for a batch, and never for a service envelope", async () => {
    // Sent one after the other, so that their times rise in this order.
    const sent = [await send("one"), await send("two"), await send("reaction", { service: true })];
    await boris.call("chat.ackMessages", { ids: sent.map(({ messageId }) => messageId) });
    // Three acknowledged ids give one update. It names the time of "two", since the reaction
    // behind it does not count.
    expect(await alice.news()).toEqual([
      { type: "updateChatOutbox", conversationId, deliveredUpTo: sent[1]!.createdAt },
    ]);
  });

  it("do not reach an author who has blocked the reader", async () => {
    const { createdAt } = await send("hello");
    await alice.call("contacts.block", { id: boris.asInput });
    // Takes away whatever came before the marks, so that the empty list at the end speaks of them
    // alone.
    await alice.news();
    // The marks lie 3, 2 and then 1 ms before the message. Each is later than the last, so none
    // could be passed over merely for being old.
    for (const early of [3, 2, 1]) {
      const maxDate = new Date(Date.parse(createdAt) - early).toISOString();
      await boris.call("chat.readHistory", { conversationId, maxDate });
    }
    expect(await alice.news()).toEqual([]);
  });

  it("only grow, and never reach a message that is not written yet", async () => {
    const first = await send("one");
    // A date far ahead is cut back. If it were kept as it is, "two" would count as read before it
    // was written.
    await boris.call("chat.readHistory", { conversationId, maxDate: "2100-01-01T00:00:00.000Z" });
    await boris.call("chat.readHistory", { conversationId, maxDate: "2020-01-01T00:00:00.000Z" });
    const second = await send("two");

    const { participants } = await alice.call("chat.getReadParticipants", { conversationId });
    const readUpTo = participants[0]!.readUpTo!;
    // Times in this ISO form sort as text in the order of time, so plain string comparison will
    // do.
    expect([readUpTo >= first.createdAt, readUpTo < second.createdAt]).toEqual([true, true]);
    // A single update: the date in 2020 moved nothing and so told the author nothing.
    expect(await alice.news()).toEqual([{ type: "updateChatOutbox", conversationId, readUpTo }]);
  });
});

describe("keys", () => {
  it("hands a one-time key out once, though it is uploaded again, and nothing to a stranger", async () => {
    const claim = (person: Person) => person.call("e2ee.claimKeys", { devices: [boris.address] });
    const mallory = await signUp(backend, "mallory");
    // A direct chat in which nothing was written gives no right to keys: `mayShareKeys` asks for a
    // contact or a last message.
    await mallory.call("chat.resolveDirect", { userId: boris.asInput });
    expect((await claim(mallory)).bundles).toEqual([]);
    await expect(mallory.call("e2ee.getDevices", { userId: boris.asInput })).rejects.toMatchObject({
      error: "CONTACT_NOT_FOUND",
    });

    // That the key is still there shows that the stranger's claim did not use it up.
    expect((await claim(alice)).bundles[0]).toMatchObject({
      ...boris.address,
      oneTimeKey: { key: keyNamed("once") },
    });
    // The same key ids go up once more. `addOneTimeKeys` skips those it remembers as claimed.
    await boris.call("e2ee.uploadOneTimeKeys", { oneTimeKeys: signedKeys(boris.deviceId).oneTimeKeys });
    // The bundle itself still comes, only without a one-time key.
    expect((await claim(alice)).bundles[0]).not.toHaveProperty("oneTimeKey");
  });

  it.each([
    ["signed by another key", { signingKey: signedKeys("other").signingKey }],
    ["whose signature is of another prekey", { signedPrekey: keyNamed("other") }],
    ["with an identity key that is none", { identityKey: "short" }],
    ["with a one-time key that is none", { oneTimeKeys: [{ keyId: "1", key: "short" }] }],
  ])("refuses a bundle %s, and keeps the one before", async (_, fault) => {
    // One field of a good bundle is replaced, so the refusal can only be due to that field.
    const published = boris.call("e2ee.publishKeys", { ...signedKeys("new"), ...fault });
    await expect(published).rejects.toMatchObject({ error: "INPUT_INVALID" });
    expect(await boris.call("e2ee.getStatus")).toMatchObject({ identityKey: keyNamed(boris.deviceId) });
  });

  // Of the ids 0 to 1999 the last 500 stay, 1500 to 1999. A claim takes the newest, 1999, and
  // leaves 499.
  it("keeps only the newest of a flood of one-time keys", async () => {
    const oneTimeKeys = Array.from({ length: 2000 }, (_, index) => ({
      keyId: `${index}`,
      key: keyNamed(`${index}`),
    }));
    await boris.call("e2ee.uploadOneTimeKeys", { oneTimeKeys });
    const { bundles } = await alice.call("e2ee.claimKeys", { devices: [boris.address] });
    expect(bundles[0]?.oneTimeKey).toEqual({ key: keyNamed("1999") });
    expect(await boris.call("e2ee.getStatus")).toMatchObject({ oneTimeKeysLeft: 499 });
  });
});

describe("keys to somebody", () => {
  // The roles are functions because alice and boris are signed up anew before each test.
  it.each([
    ["has blocked the sender", () => [boris, alice] as const],
    ["is blocked", () => [alice, boris] as const],
  ])("who %s do not go out, and those to one's own tablet do", async (_, roles) => {
    // With a message written, the lack of one can't be the reason for refusing keys, so it is the
    // block that decides. The tablet joins afterwards and therefore never gets this message.
    await send("hello");
    const tablet = await addTablet(backend, alice);
    await tablet.publishKeys();
    const [blocker, blocked] = roles();
    await blocker.call("contacts.block", { id: blocked.asInput });

    expect(await alice.call("e2ee.claimKeys", { devices: [boris.address] })).toEqual({ bundles: [] });
    const sendKeys = (person: Person) =>
      hub.invoke("SendRoomKeys", { conversationId, keys: [person.payload("a key")] });
    await expect(sendKeys(boris)).rejects.toMatchObject({ error: "CONTACT_NOT_FOUND" });
    await sendKeys(tablet);
    expect([await backlogOf(boris), await backlogOf(tablet)]).toEqual([["hello"], ["a key"]]);
  });

  it("who has ended the contact go out only where there is something to heal", async () => {
    const sendKey = () => hub.invoke("SendRoomKeys", { conversationId, keys: [boris.payload("a key")] });
    // Nothing has been written yet, so once the contact is gone there is nothing to heal and the
    // key is refused.
    await boris.call("contacts.deleteContacts", { id: [alice.asInput] });
    await expect(sendKey()).rejects.toMatchObject({ error: "CONTACT_NOT_FOUND" });

    await befriend(alice, boris);
    await send("hello");
    // The same step after a message: `lastMessageAt` is set and nobody has blocked, so
    // `mayShareKeys` now says yes.
    await boris.call("contacts.deleteContacts", { id: [alice.asInput] });
    await sendKey();
    expect(await backlogOf(boris)).toEqual(["hello", "a key"]);
  });
});

describe("realtime events", () => {
  it("show typing only while the chat is watched", async () => {
    const watcher = await boris.connect();
    // Sent before anybody watches, and with another action than the one below, so that the only
    // event heard can be told to be the later one.
    await hub.invoke("SetTyping", { conversationId, action: "recordVoice" });
    await watcher.invoke("WatchConversation", conversationId);
    await hub.invoke("SetTyping", { conversationId, action: "typing" });
    expect((await watcher.heard()).events).toEqual([
      { type: "userTyping", conversationId, userId: alice.userId, action: "typing" },
    ]);
  });

  it("show presence to contacts only, and not once it is hidden", async () => {
    const mallory = await signUp(backend, "mallory");
    const spy = await mallory.connect();
    // A stranger's request to watch is not refused. It just never brings an event.
    await Promise.all([hub, spy].map((each) => each.invoke("WatchUser", boris.userId)));
    const seenBy = async (person: Person) =>
      (await person.call("users.getStatuses", { userIds: [boris.userId] })).statuses[0]?.status.type;

    await boris.connect();
    // The event says only whose presence changed. The status has to be asked for, and the answer
    // depends on who asks.
    expect((await hub.heard()).events).toEqual([{ type: "userPresenceChanged", userId: boris.userId }]);
    expect((await spy.heard()).events).toEqual([]);
    expect([await seenBy(alice), await seenBy(mallory)]).toEqual(["userStatusOnline", "userStatusRecently"]);

    await backend.cutHub(boris.address);
    // The status need not change at the moment of the cut, so it is asked for until it does.
    await expect.poll(() => seenBy(alice)).toBe("userStatusOffline");
    await boris.call("account.setPrivacy", { lastSeen: "nobody" });
    // A contact now gets the same vague answer that the stranger got above.
    expect(await seenBy(alice)).toBe("userStatusRecently");
  });
});
