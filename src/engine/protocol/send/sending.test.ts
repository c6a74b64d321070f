/*
 * Runs the send protocol of simulated devices, mostly Anna's and Boris's, and compares what the
 * sender's storage says about each row with what the receiver can read. A typical test builds a
 * fresh world, replaces the next call of the channel or the storage with a failure or a held call,
 * starts the work and then checks statuses and bodies. One-time replacements are used up in the
 * order they were added, so their position decides which send or write fails. Time moves when a
 * test advances it, and a repeated attempt needs both a pending timer and that push.
 */
import { describe, expect, it, vi } from "vitest";
import { photo } from "../../../../tests/support/chatDatabase";
import {
  annaAndBoris,
  createWorld,
  type Device,
  DIRECT,
  GROUP,
  holdNextCall,
  hubRefusal,
  loseLine,
  until,
  withStoppedClock,
} from "../../../../tests/support/protocolWorld";
import { encodeMediaEnvelope } from "../../../content/envelope/encode";
import { t } from "../../../foundation/i18n/translate";
import { HubDisconnectedError } from "../../hub/hubErrors";
import { isNothingAppended } from "./nothingAppended";

// The fake clock is what makes getTimerCount usable below: a pause between attempts shows up as
// exactly one pending timer, and it ends when a test advances the time.
withStoppedClock();

/**
 * Three paragraphs of 4000 letters with a blank line between them, 12,004 characters in all. They
 * go out as three messages, and since each has its own letter, the order of the parts can be read
 * from the first characters.
 */
const THREE_PARTS = ["a", "b", "c"].map((letter) => letter.repeat(4000)).join("\n\n");
/**
 * Gives undefined for success and the error itself for failure, so one toBe covers both outcomes.
 * It also handles the rejection from the start, which matters when the work fails while the test
 * is busy elsewhere.
 */
const failureOf = (work: Promise<unknown>) => work.then(() => undefined).catch((error: Error) => error);
/** A message that got no answer waits for its next attempt. */
const untilPausing = () => until(() => expect(vi.getTimerCount()).toBe(1));
const initials = async (device: Device) => (await device.bodies()).map((body) => body[0]).join("");

describe("sending a message", () => {
  it("leaves both sides with the same id and time, and the receiver with the evidence", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("hello");
    await boris.receive();

    // The empty default turns a missing row into an undefined status, so the next expectation
    // fails plainly instead of the destructuring throwing.
    const [{ msgId, serverId, sentAt, status } = {}] = await anna.rows();
    expect(status).toBe("sent");
    expect(await boris.rows()).toMatchObject([
      { msgId, serverId, sentAt, body: "hello", franking: { tag: "tag" } },
    ]);
    expect(anna.hooks.outgoingSent).toHaveBeenCalledWith(DIRECT);
  });

  it("waits for the one before it, and goes when that is refused", async () => {
    const { anna } = await annaAndBoris();
    // Must be set before the writes, since it takes the next call of send. Later calls behave as
    // usual, which is how the group message below gets through.
    const first = holdNextCall(anna.channel.send);
    // The first write is going to be rejected, and Promise.all would then stop waiting before the
    // second has settled.
    const sends = Promise.allSettled([anna.write("first"), anna.write("second")]);
    await first.called;
    // Awaited while the first direct message is still held, so the test would hang here if one
    // chat's queue blocked another's.
    await anna.write("another chat does not wait", GROUP);
    expect(await anna.statuses()).toEqual(["sending", "sending"]);

    first.fail(hubRefusal("CALMDOWN_ACTIVE"));
    await sends;
    expect(await anna.statuses()).toEqual(["failed", "sent"]);
  });

  it.each([DIRECT, GROUP])("that got no answer goes out again as the same one (%s)", async (chat) => {
    const { anna, boris } = await annaAndBoris();
    const { send } = anna.channel;
    // Taken before a one-time replacement is added, so that the replacement can still pass the
    // request on to the world's own behaviour.
    const usual = send.getMockImplementation()!;
    // The request is delivered and then the answer is lost. The repeat is therefore a duplicate
    // for the receiver, a harder case than a request that never left.
    send.mockImplementationOnce(async (request) => {
      await usual(request);
      throw new HubDisconnectedError();
    });
    const sends = Promise.all([anna.write("first", chat), anna.write("second", chat)]);
    await untilPausing();
    expect(await anna.statuses(chat)).toEqual(["sending", "sending"]);
    vi.advanceTimersByTime(2000);
    await sends;

    // Three calls are expected: the lost attempt, its repeat and the second message. The first two
    // must share one commitment, and the third must have another.
    const [lost, repeated, next] = send.mock.calls.map(([{ frankingCommitment }]) => frankingCommitment);
    expect([repeated, next]).toEqual([lost, expect.not.stringContaining(lost!)]);
    await boris.receive();
    // The first message was delivered twice, yet Boris has it once and still ahead of the second.
    expect([await anna.statuses(chat), await boris.bodies(chat)]).toEqual([
      ["sent", "sent"],
      ["first", "second"],
    ]);
  });

  it("is tried for a minute, and then fails, but not what was written after it", async () => {
    const { anna } = await annaAndBoris();
    // Moves the clock in steps of two seconds, so pass(30) makes 15 rounds. Each round waits for
    // the pause first, because its timer exists only after the failed attempt has settled;
    // advancing earlier would skip time that no timer sees.
    const pass = async (seconds: number) => {
      for (let passed = 0; passed < seconds; passed += 2) {
        await untilPausing();
        vi.advanceTimersByTime(2000);
      }
    };
    const lost = new HubDisconnectedError();
    const { send } = anna.channel;
    const usual = send.getMockImplementation()!;
    send.mockRejectedValue(lost);
    const first = failureOf(anna.write("first"));
    await pass(30);
    // Written 30 seconds after the first. When the first has used up its 60 seconds, this one must
    // go on with its own attempts rather than fail along with it.
    const second = anna.write("second");
    await pass(30);
    expect(await first).toBe(lost);
    // The first message is over by now, so the one pending timer belongs to the second.
    await untilPausing();
    expect(await anna.statuses()).toEqual(["failed", "sending"]);
    send.mockImplementation(usual);
    await pass(2);
    await second;
    expect(await anna.statuses()).toEqual(["failed", "sent"]);
  });

  it.each([
    ["a peer without keys", DIRECT, hubRefusal("E2EE_PEER_NOT_ENABLED"), "queued", false],
    ["the same refusal in a group", GROUP, hubRefusal("E2EE_PEER_NOT_ENABLED"), "failed", true],
  ])("meets %s", async (_, chat, refusal, status, fails) => {
    const { anna } = await annaAndBoris();
    anna.channel.send.mockRejectedValue(refusal);
    // In the direct chat the write resolves, because a queued message is not a failure for the
    // caller. In the group the same refusal reaches the caller unchanged.
    expect(await failureOf(anna.write("hello", chat))).toBe(fails ? refusal : undefined);
    expect(await anna.statuses(chat)).toEqual([status]);
    // By this point a row exists in both cases, so the error must not carry the mark that says
    // nothing was written.
    expect(isNothingAppended(refusal)).toBe(false);
  });

  it.each([
    ["sent", undefined],
    ["failed", hubRefusal("CALMDOWN_ACTIVE")],
  ])("says that a message is %s once the storage takes it again", async (status, failure) => {
    const { anna } = await annaAndBoris();
    if (failure) anna.channel.send.mockRejectedValueOnce(failure);
    // The real method is taken before the spy replaces it, so that the first transaction can run
    // normally and store the row.
    const { inTransaction } = anna.db;
    // The second transaction, which would record the outcome, fails. Later ones fall through to
    // the real method, so the delayed repeat succeeds.
    vi.spyOn(anna.db, "inTransaction")
      .mockImplementationOnce(inTransaction)
      .mockRejectedValueOnce(new Error("disk full"));
    // The caller learns the outcome of the send, not of the storage: undefined for a message that
    // went out although its status could not be written yet.
    expect(await failureOf(anna.write("hello"))).toBe(failure);
    expect(await anna.statuses()).toEqual(["sending"]);
    vi.advanceTimersByTime(1000);
    await anna.writer.idle();
    expect(await anna.statuses()).toEqual([status]);
  });

  it("announces a live location again when the answer was lost, and leaves no message when it is refused", async () => {
    const { anna } = await annaAndBoris();
    const share = () => anna.protocol.sendLiveLocationStart(DIRECT, "boris", "walk", "key");
    anna.channel.send.mockRejectedValueOnce(hubRefusal("CHAT_CLOSED"));
    await expect(share()).rejects.toThrow("CHAT_CLOSED");
    // Unlike a refused text, which stays as a failed row, a refused announcement takes its row
    // away again.
    expect(await anna.rows()).toEqual([]);

    anna.channel.send.mockRejectedValueOnce(new HubDisconnectedError());
    const shared = share();
    await untilPausing();
    expect(await anna.statuses()).toEqual(["sending"]);
    vi.advanceTimersByTime(2000);
    await shared;
    expect(await anna.statuses()).toEqual(["sent"]);
  });

  it("says once that the peer is no longer a contact", async () => {
    const { anna } = await annaAndBoris();
    anna.channel.send.mockRejectedValue(hubRefusal("CONTACT_NOT_FOUND"));
    await anna.write("one");
    await anna.write("two");
    // Both messages are refused, but the notice stands once, right after the first of them.
    expect(await anna.bodies()).toEqual(["one", t("chats.sendNotContact"), "two"]);
  });

  it("removes a conversation that the server no longer has", async () => {
    const { anna } = await annaAndBoris();
    anna.channel.send.mockRejectedValue(hubRefusal("CHAT_NOT_FOUND"));
    await expect(anna.write("hello")).rejects.toThrow("Чат удалён");
    // The write rejects without waiting for the storage work behind it, so the writer has to
    // finish before the store is read.
    await anna.writer.idle();
    expect(anna.store.conversations[DIRECT]).toBeUndefined();
  });

  it("repeats once for a device that it did not know, under the same commitment", async () => {
    const { world, anna } = await annaAndBoris();
    await anna.write("first");
    vi.spyOn(anna.e2ee, "devicesOf").mockResolvedValueOnce([]); // She misses the news of the tablet.
    const tablet = await world.addDevice("boris", "boris-tablet");
    const { send } = anna.channel;
    // Clearing drops the recorded calls but keeps the implementation, so index 0 below is the
    // first attempt for "second". That attempt is refused and the next one succeeds.
    send.mockClear().mockRejectedValueOnce(hubRefusal("E2EE_DEVICE_LIST_STALE"));
    await anna.write("second");
    await tablet.receive();
    expect(await tablet.bodies()).toEqual(["second"]);
    expect(send.mock.calls[1]![0].frankingCommitment).toBe(send.mock.calls[0]![0].frankingCommitment);

    // Now the refusal stays. Two calls are the attempt and its single repeat; after that the error
    // goes to the caller instead of looping.
    send.mockClear().mockRejectedValue(hubRefusal("E2EE_DEVICE_LIST_STALE"));
    await expect(anna.write("third")).rejects.toThrow("E2EE_DEVICE_LIST_STALE");
    expect(send).toHaveBeenCalledTimes(2);
  });
});

describe("a failure before the first row", () => {
  // Rejects every append until told otherwise. It returns the spy, so a test can put one
  // successful append in front of the failures.
  const fullDisk = (device: Device) =>
    vi.spyOn(device.writer, "appendOutgoing").mockRejectedValue(new Error("full"));

  // The mark tells a caller that no row holds the text. It has to hold for refusals before any
  // storage work as well as for a failed first append, and 13,000 unbroken letters are too long
  // where the 12,004 of THREE_PARTS are not.
  it.each<[string, (anna: Device) => unknown, string, string]>([
    ["a stopped chat", (anna) => anna.protocol.stop(), "hello", "чат не запущен"],
    ["a text of four parts", () => undefined, "a".repeat(13_000), "MESSAGE_TOO_LONG"],
    ["a row that is not written", fullDisk, "hello", "full"],
    ["a series that is not written", fullDisk, THREE_PARTS, "full"],
  ])("is marked for %s", async (_, prepare, body, message) => {
    const { anna } = await annaAndBoris();
    prepare(anna);
    const error = await failureOf(anna.write(body));
    expect(error?.message).toContain(message);
    expect(isNothingAppended(error)).toBe(true);
    expect(await anna.rows()).toEqual([]);
  });

  it("is not marked when the chat stops once the row exists", async () => {
    const { anna } = await annaAndBoris();
    const { appendOutgoing } = anna.writer;
    // The stop runs after the row is stored but before the sender gets it back. The error text is
    // the same as for a chat that was stopped beforehand, so only the mark tells the two apart.
    vi.spyOn(anna.writer, "appendOutgoing").mockImplementation((row) =>
      appendOutgoing(row).finally(anna.protocol.stop),
    );
    const error = await failureOf(anna.write("hello"));
    expect(error?.message).toBe("чат не запущен");
    expect(isNothingAppended(error)).toBe(false);
  });

  it("is not marked when a later part is not written, and leaves no row sending", async () => {
    const { anna } = await annaAndBoris();
    const { appendOutgoing } = anna.writer;
    // The first part is stored for real and the second append fails. The one stored row must then
    // end as failed, since nothing would carry it on.
    fullDisk(anna).mockImplementationOnce(appendOutgoing);
    expect(isNothingAppended(await failureOf(anna.write(THREE_PARTS)))).toBe(false);
    expect(await anna.statuses()).toEqual(["failed"]);
  });
});

describe("a group message", () => {
  it("does not count a room key as shared, nor go out, before the hub has the key", async () => {
    const { anna, boris } = await annaAndBoris();
    // The key fails to reach the hub, so the message "lost" must stay back too: without the key
    // Boris could not read it.
    anna.channel.sendRoomKeys.mockImplementationOnce(loseLine);
    await expect(anna.write("lost", GROUP)).rejects.toThrow();
    await anna.write("one", GROUP);
    await anna.write("two", GROUP);
    // One key and then two messages. Had the failed attempt counted as shared, no key would come
    // first; had the successful one not counted, a second key would stand before "two".
    expect(boris.inbox.map(({ envelopeKind }) => envelopeKind)).toEqual([
      "olm_room_key",
      "megolm_message",
      "megolm_message",
    ]);
    await boris.receive();
    expect(await boris.bodies(GROUP)).toEqual(["one", "two"]);
  });

  it("gives the key again to the devices that the server names, and fails when it names them once more", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("one", GROUP);
    // Boris loses the first key together with "one", so he can read "two" only if the key is given
    // to him again.
    boris.inbox.length = 0;
    const devices = [{ userId: "boris", deviceId: "boris-phone" }, { userId: "clara" }];
    const refusal = hubRefusal("E2EE_DEVICE_LIST_STALE", { userIds: ["boris"], devices });
    // Refuses the first attempt alone. The repeat goes out after the named devices have been given
    // the key.
    anna.channel.send.mockRejectedValueOnce(refusal);
    await anna.write("two", GROUP);
    await boris.receive();
    expect(await boris.bodies(GROUP)).toEqual(["two"]);

    // With a lasting refusal the repeat is refused too, and the caller gets the server's own
    // error.
    anna.channel.send.mockRejectedValue(refusal);
    expect(await failureOf(anna.write("three", GROUP))).toBe(refusal);
  });
});

it("a message that is cancelled while it waits behind another never goes out", async () => {
  const { anna, boris } = await annaAndBoris();
  const first = holdNextCall(anna.channel.send);
  const sends = [anna.write("first"), anna.write("regretted")];
  await first.called;
  // The writes are not awaited, so the second row may not exist yet, and the cancellation needs
  // it.
  await until(async () => expect(await anna.rows()).toHaveLength(2));
  await anna.protocol.cancelUnsent(DIRECT, (await anna.rows())[1]!);
  first.proceed();
  // The cancelled write has to resolve as well; a rejection would fail the test here.
  await Promise.all(sends);
  await boris.receive();
  expect(await boris.bodies()).toEqual(["first"]);
});

it.each([
  ["at once", undefined],
  ["when the line is back", new HubDisconnectedError()],
  ["once the server takes so many changes again", hubRefusal("FLOOD_WAIT")],
])("a cancelled message that had arrived is deleted on all devices, %s", async (_, failure) => {
  const { anna, boris } = await annaAndBoris();
  const { send } = anna.channel;
  const usual = send.getMockImplementation()!;
  send.mockImplementationOnce(async (request) => {
    await usual(request);
    return loseLine();
  });
  // Added after the replacement above, so it meets the second call of send, which is the deletion
  // and not the message.
  if (failure) send.mockRejectedValueOnce(failure);
  await failureOf(anna.write("regretted"));
  // As if the app had been closed in between.
  vi.spyOn(anna.writer, "removeMessage").mockRejectedValueOnce(new Error("closed"));
  // Removing the row fails the first time, and the cancellation must still end with no row on
  // Anna's side and a deletion on its way to Boris.
  await anna.protocol.cancelUnsent(DIRECT, (await anna.rows())[0]!);
  if (failure) {
    await untilPausing();
    vi.advanceTimersByTime(1000);
  }
  // Two entries: the message that had arrived and the deletion that follows it.
  await until(() => expect(boris.inbox).toHaveLength(2));
  await boris.receive();
  expect([await anna.rows(), await boris.rows()]).toMatchObject([[], [{ deleted: true, body: "" }]]);
});

it("a message that an earlier run left is failed once the storage can be read, but none that is being sent", async () => {
  const { anna } = await annaAndBoris();
  anna.protocol.stop();
  const left = { msgId: "left", conversationId: DIRECT, senderId: "anna", body: "left", sentAt: 1 };
  // Written straight through the writer, so the row says it is being sent while no send is under
  // way, just as after a run that ended too early.
  await anna.writer.appendOutgoing(left);
  // The search for such rows fails at the start and is repeated a second later. By then a new
  // message is in flight, and it must not be taken for a leftover.
  vi.spyOn(anna.db, "staleSendingTextMessageIds").mockRejectedValueOnce(new Error("disk I/O error"));
  anna.protocol.start(anna.channel);
  const held = holdNextCall(anna.channel.send);
  const sending = anna.write("being sent");
  await held.called;

  vi.advanceTimersByTime(1000);
  await until(async () => expect(await anna.statuses()).toEqual(["failed", "sending"]));
  // The wait above ends at the first match. Letting the writer finish and looking again catches a
  // late write that would fail the message in flight.
  await anna.writer.idle();
  expect(await anna.statuses()).toEqual(["failed", "sending"]);
  held.proceed();
  await sending;
});

describe("a series", () => {
  it("stops at a failed part, and its retry takes the rest along in order", async () => {
    const { anna, boris } = await annaAndBoris();
    const { send } = anna.channel;
    // The first part goes out, the second is lost, and the third is never tried but fails as well,
    // so that it cannot overtake the second.
    send.mockImplementationOnce(send.getMockImplementation()!).mockImplementationOnce(loseLine);
    const replyTo = { msgId: "earlier", senderId: "boris" };
    await expect(
      anna.protocol.sendTextMessage(DIRECT, "boris", { body: THREE_PARTS }, replyTo),
    ).rejects.toThrow();
    expect(await anna.statuses()).toEqual(["sent", "failed", "failed"]);

    // The retry happens at a later time than the first part was sent, and the order a, b, c must
    // survive that.
    vi.setSystemTime(Date.now() + 5000);
    await anna.protocol.retrySendMessage(DIRECT, (await anna.rows())[1]!.msgId);
    await boris.receive();
    const rows = await boris.rows();
    expect(await initials(boris)).toBe("abc");
    // The quote belongs to the first part alone; the retried parts must not repeat it.
    expect(rows.map((row) => row.replyTo)).toEqual([replyTo, undefined, undefined]);
    // The set shrinks to a single string only if all three parts, the retried ones included, share
    // one group.
    expect([...new Set(rows.map((row) => row.groupId))]).toEqual([expect.any(String)]);
  });

  it("never sends the parts that were cancelled before their turn", async () => {
    const { anna, boris } = await annaAndBoris();
    const first = holdNextCall(anna.channel.send);
    const sending = anna.write(THREE_PARTS);
    await first.called;
    // Cancelling the second part takes the third along, hence two entries. The first is already
    // with the hub and stays.
    expect(await anna.protocol.cancelUnsent(DIRECT, (await anna.rows())[1]!)).toHaveLength(2);
    first.proceed();
    await sending;
    await boris.receive();
    expect([await initials(anna), await initials(boris)]).toEqual(["a", "a"]);
  });

  it("writes no status after a stop, sends nothing as the next user, and is failed by the next start", async () => {
    const { anna } = await annaAndBoris();
    const first = holdNextCall(anna.channel.send);
    const sending = failureOf(anna.write(THREE_PARTS));
    await first.called;
    anna.protocol.stop();
    // The user changes while the first part is still unanswered. The two waiting parts must not go
    // out under the new session.
    anna.session.userId = "clara";
    anna.protocol.start(anna.channel);
    first.proceed();
    await sending;
    expect(anna.channel.send).toHaveBeenCalledOnce();
    // Neither the late answer to the stopped run nor the start as clara has touched the rows. They
    // are settled once anna starts again.
    expect(await anna.statuses()).toEqual(["sending", "sending", "sending"]);

    anna.protocol.stop();
    anna.session.userId = "anna";
    anna.protocol.start(anna.channel);
    await until(async () => expect(await anna.statuses()).toEqual(["failed", "failed", "failed"]));
  });

  it("replaces a failed row that is too long for one message, but only once its parts are stored", async () => {
    const { anna } = await annaAndBoris();
    // Stored directly, because a write would have split this text into parts.
    await anna.writer.appendOutgoing({
      msgId: "long",
      conversationId: DIRECT,
      senderId: "anna",
      body: THREE_PARTS,
      sentAt: 1,
    });
    // The first new part cannot be stored. The old row must still be there in full afterwards, or
    // the text would be lost.
    vi.spyOn(anna.writer, "appendOutgoing").mockRejectedValueOnce(new Error("full"));
    await expect(anna.protocol.retrySendMessage(DIRECT, "long")).rejects.toThrow("full");
    expect(await anna.bodies()).toEqual([THREE_PARTS]);

    await anna.protocol.retrySendMessage(DIRECT, "long");
    expect([await initials(anna), await anna.statuses()]).toEqual(["abc", ["sent", "sent", "sent"]]);
  });
});

it.each([
  ["sent", undefined],
  ["queued", hubRefusal("E2EE_PEER_NOT_ENABLED")],
  ["failed", hubRefusal("CONTACT_NOT_FOUND")],
])("the rest of a caption waits for its media message and ends %s with it", async (status, refusal) => {
  const { anna } = await annaAndBoris();
  const row = { msgId: "photo", conversationId: DIRECT, senderId: "anna", body: "", sentAt: 1, groupId: "g" };
  await anna.writer.appendOutgoing({ ...row, kind: "media", media: photo() });
  // Resolves once the text is stored, without sending it. It stays in "sending" until the media
  // message with this id has an outcome.
  await anna.protocol.sendCaptionContinuation(DIRECT, "photo", "g", [{ body: "rest" }]);
  expect(await anna.statuses()).toEqual(["sending", "sending"]);

  if (refusal) anna.channel.send.mockRejectedValue(refusal);
  await failureOf(
    anna.protocol.sendPreparedEnvelope(
      DIRECT,
      "boris",
      "photo",
      encodeMediaEnvelope(DIRECT, "photo", photo()),
    ),
  );
  // The text settles after the media call has returned, hence the wait. The slice leaves out the
  // notice row that CONTACT_NOT_FOUND adds to the chat.
  await until(async () => expect((await anna.statuses()).slice(0, 2)).toEqual([status, status]));
});

it("the rest of a caption outlasts a lost connection, and fails once its photo is given up", async () => {
  const { anna } = await annaAndBoris();
  await anna.protocol.sendCaptionContinuation(DIRECT, "photo", "g", [{ body: "rest" }]);
  anna.channel.send.mockImplementation(loseLine);
  const envelope = encodeMediaEnvelope(DIRECT, "photo", photo());
  // A lost line is no final answer for the photo, so the text goes on waiting instead of failing
  // with it.
  await failureOf(anna.protocol.sendPreparedEnvelope(DIRECT, "boris", "photo", envelope));
  expect(await anna.statuses()).toEqual(["sending"]);
  // Ties the waiting text to another media id. The call without a successor, below, is what gives
  // the text up.
  await anna.protocol.passCaptionRest("photo", "next photo");
  expect(await anna.statuses()).toEqual(["sending"]);
  await anna.protocol.passCaptionRest("next photo");
  expect(await anna.statuses()).toEqual(["failed"]);
});

it("the rest of a caption goes out although its photo was sent before it was stored", async () => {
  const { anna } = await annaAndBoris();
  const { appendOutgoing } = anna.writer;
  // Sends the photo while the text is still being stored. Its success comes before there is a row
  // to release, so the text would wait for ever if it relied on a later signal.
  vi.spyOn(anna.writer, "appendOutgoing").mockImplementationOnce(async (text) => {
    const envelope = encodeMediaEnvelope(DIRECT, "photo", photo());
    await anna.protocol.sendPreparedEnvelope(DIRECT, "boris", "photo", envelope);
    return appendOutgoing(text);
  });
  await anna.protocol.sendCaptionContinuation(DIRECT, "photo", "g", [{ body: "rest" }]);
  await until(async () => expect(await anna.statuses()).toEqual(["sent"]));
});

describe("queued messages", () => {
  /** Anna writes before Boris has a device. */
  async function queuedForBoris(...bodies: string[]) {
    // The order matters: with no device for Boris, Anna's messages are queued, and adding his
    // device afterwards makes them sendable without sending them.
    const world = createWorld();
    const anna = await world.addDevice("anna");
    for (const body of bodies) await anna.write(body);
    const boris = await world.addDevice("boris");
    return { anna, boris };
  }

  it("are not sent when cancelled before their turn, and take the edits that meet them on their way", async () => {
    const { anna, boris } = await queuedForBoris("typo", "old text", "cancelled", "last");
    const [inFlight, waiting, cancelled] = await anna.rows();
    const first = holdNextCall(anna.channel.send);
    const flush = anna.protocol.flushQueuedMessages();
    await first.called;
    // Both edits start while the first message is held: one for a message already on its way, one
    // for a message still waiting. Each must reach Boris, whichever way it travels.
    const edits = [
      anna.protocol.sendEditMessage(DIRECT, "boris", inFlight!, { body: "fixed" }),
      anna.protocol.sendEditMessage(DIRECT, "boris", waiting!, { body: "new text" }),
    ];
    // The row outlives its cancellation because the removal fails once, and the flush must pass
    // over it all the same.
    vi.spyOn(anna.writer, "removeMessage").mockRejectedValueOnce(new Error("full"));
    await anna.protocol.cancelUnsent(DIRECT, cancelled!);
    first.proceed();
    await Promise.all([flush, ...edits]);
    await boris.receive();
    expect(await boris.bodies()).toEqual(["fixed", "new text", "last"]);
  });

  it.each([
    ["they went out", false],
    ["the storage knew that they had gone out", true],
  ])("take an edit to the peer that was begun before %s", async (_, isStorageBusy) => {
    const { anna, boris } = await queuedForBoris("typo");
    const [asQueued] = await anna.rows();
    // The message goes out, but the transaction after it fails, so the row may still look queued.
    // An edit that trusted the row would change Anna's copy alone and leave "typo" with Boris.
    if (isStorageBusy) vi.spyOn(anna.db, "inTransaction").mockRejectedValueOnce(new Error("busy"));
    await anna.protocol.flushQueuedMessages();
    await anna.protocol.sendEditMessage(DIRECT, "boris", asQueued!, { body: "fixed" });
    await boris.receive();
    expect([await anna.bodies(), await boris.bodies()]).toEqual([["fixed"], ["fixed"]]);
  });

  it("go out before what is written next", async () => {
    const { anna, boris } = await queuedForBoris("one", "two");
    // No flush is called here: the new write itself has to let the queued messages go first.
    await anna.write("three");
    await boris.receive();
    expect(await boris.bodies()).toEqual(["one", "two", "three"]);
  });

  it("go out as they were listed when they cannot be read again", async () => {
    const { anna } = await queuedForBoris("one");
    vi.spyOn(anna.db, "getMessageByAddress").mockRejectedValue(new Error("busy"));
    await anna.protocol.flushQueuedMessages();
    expect(await anna.statuses()).toEqual(["sent"]);
  });

  it.each([
    ["stay in order while the peer has no keys", hubRefusal("E2EE_PEER_NOT_ENABLED"), ["queued", "queued"]],
    ["stay when the connection drops", new HubDisconnectedError(), ["queued", "queued"]],
    ["stay when the socket is closing", "WebSocket is not in the OPEN state", ["queued", "queued"]],
    ["fail one by one for any other reason", hubRefusal("CHAT_CLOSED"), ["failed", "sent"]],
  ])("%s", async (_, refusal, statuses) => {
    const { anna } = await queuedForBoris("one", "two");
    // Refuses just the first attempt, so the second row tells what the flush did next. Still
    // "queued" means that it stopped to keep the order; "sent" means that it went on.
    anna.channel.send.mockRejectedValueOnce(refusal);
    await anna.protocol.flushQueuedMessages();
    expect(await anna.statuses()).toEqual(statuses);
  });

  it("fail when the key of their live location is gone", async () => {
    const { anna } = await annaAndBoris();
    anna.channel.send.mockRejectedValueOnce(hubRefusal("E2EE_PEER_NOT_ENABLED"));
    await anna.protocol.sendLiveLocationStart(DIRECT, "boris", "walk", "key");
    // The refusal above left the announcement queued. Without its key it cannot be announced any
    // more, so it ends as failed instead of staying in the queue.
    await anna.protocol.flushQueuedMessages();
    expect(await anna.statuses()).toEqual(["failed"]);
  });
});

describe("edits and deletions", () => {
  it("fail when the author's own row cannot be changed", async () => {
    const { anna } = await annaAndBoris();
    await anna.write("old");
    const row = (await anna.rows())[0]!;
    // Sends still succeed here, so the rejections below show that a change the server took is
    // reported as failed when the author's own row did not follow.
    vi.spyOn(anna.db, "inTransaction").mockRejectedValue(new Error("disk full"));
    await expect(anna.protocol.sendEditMessage(DIRECT, "boris", row, { body: "new" })).rejects.toThrow(
      "disk full",
    );
    await expect(anna.protocol.sendDeleteMessage(DIRECT, "boris", row)).rejects.toThrow("disk full");
  });

  it("change the row only when the server has taken them, and wake nobody", async () => {
    const { anna } = await annaAndBoris();
    await anna.write("typo");
    const row = (await anna.rows())[0]!;
    const refusal = hubRefusal("CHAT_CLOSED");
    // One refusal for the edit and one for the deletion. The row must come out of both exactly as
    // it was.
    anna.channel.send.mockRejectedValueOnce(refusal).mockRejectedValueOnce(refusal);
    await expect(anna.protocol.sendEditMessage(DIRECT, "boris", row, { body: "fixed" })).rejects.toThrow();
    await expect(anna.protocol.sendDeleteMessage(DIRECT, "boris", row)).rejects.toThrow();
    expect(await anna.rows()).toEqual([row]);

    await anna.protocol.sendEditMessage(DIRECT, "boris", row, { body: "fixed" });
    // A precision of -1 allows a difference of less than 5 milliseconds (10 / 2), so the edit
    // carries the present time.
    expect(await anna.rows()).toMatchObject([{ body: "fixed", editedAt: expect.closeTo(Date.now(), -1) }]);
    expect(anna.channel.send).toHaveBeenLastCalledWith(
      expect.objectContaining({ service: true, pushTo: [] }),
    );
  });

  it.each([
    ["had it after all", true, expect.any(Number)],
    ["never had it", false, undefined],
  ])("of a failed message go out with its retry, to a peer who %s", async (_, arrived, editedAt) => {
    const { anna, boris } = await annaAndBoris();
    const { send } = anna.channel;
    const usual = send.getMockImplementation()!;
    send.mockImplementationOnce(async (request) => {
      if (arrived) await usual(request);
      return loseLine();
    });
    await expect(anna.write("typo")).rejects.toThrow();
    const row = (await anna.rows())[0]!;
    await anna.protocol.sendEditMessage(DIRECT, "boris", row, { body: "fixed" });
    // Still the one call of the lost message: editing a failed row changes it locally, and the new
    // text waits for the retry.
    expect(send).toHaveBeenCalledOnce();

    // The first retry is lost as well, so the edit has to survive a failed retry and go out with
    // the next one.
    send.mockImplementationOnce(loseLine);
    await anna.protocol.retrySendMessage(DIRECT, row.msgId);
    expect(await anna.statuses()).toEqual(["failed"]);
    await anna.protocol.retrySendMessage(DIRECT, row.msgId);
    await boris.receive();
    expect(await anna.statuses()).toEqual(["sent"]);
    // Boris has one row in both cases. If "typo" had reached him, "fixed" comes as an edit with a
    // time; otherwise it is simply the message, and no edit shows.
    expect((await boris.rows()).map((got) => [got.body, got.editedAt])).toEqual([["fixed", editedAt]]);
  });

  it.each(["retry", "edit"])(
    "of a failed message reach the peer when the %s comes just before",
    async (first) => {
      const { anna, boris } = await annaAndBoris();
      anna.channel.send.mockImplementationOnce(loseLine);
      await expect(anna.write("typo")).rejects.toThrow();
      const row = (await anna.rows())[0]!;
      const retry = () => anna.protocol.retrySendMessage(DIRECT, row.msgId);
      const edit = () => anna.protocol.sendEditMessage(DIRECT, "boris", row, { body: "fixed" });
      // Both calls start in the given order before either has finished, so the edit meets a retry
      // that is under way, or the retry meets an unfinished edit.
      await Promise.all((first === "retry" ? [retry, edit] : [edit, retry]).map((act) => act()));
      await boris.receive();
      expect([await anna.bodies(), await boris.bodies()]).toEqual([["fixed"], ["fixed"]]);
    },
  );

  // The expected value lists calls, then arguments: one call whose single argument is an array of
  // two blob ids. For a forward, marked here by a mere empty object, the hook is not called at
  // all.
  it.each([
    ["an upload and its poster", undefined, [[["blob", "poster"]]]],
    ["nothing of a forward", {}, []],
  ])("delete on the server %s", async (_, forwardedFrom, calls) => {
    const { anna } = await annaAndBoris();
    const media = photo({ thumb: { blobId: "poster", iv: "iv", sha256: "hash", size: 1 } });
    const row = {
      msgId: "photo",
      conversationId: DIRECT,
      senderId: "anna",
      body: "",
      sentAt: 1,
      forwardedFrom,
    };
    await anna.protocol.sendDeleteMessage(
      DIRECT,
      "boris",
      await anna.writer.appendOutgoing({ ...row, kind: "media", media }),
    );
    expect(anna.hooks.deleteOwnMedia.mock.calls).toEqual(calls);
    // The row is marked as deleted in both cases; only the request to remove the files depends on
    // the forward.
    expect(await anna.rows()).toMatchObject([{ deleted: true }]);
  });
});
