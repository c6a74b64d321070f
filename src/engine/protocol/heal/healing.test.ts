/*
 * Checks how devices recover from messages that they cannot decrypt, by running whole devices
 * against each other. What one device sends lands in the other's inbox and is handled when that
 * device is told to receive, so a test can take out, reorder, garble or repeat envelopes in
 * between. The clock is stopped, and tests move it on to make waiting requests fall due. Results
 * are read from rows, the store, acknowledgements and inboxes; an inbox that stays empty shows
 * that a request was not answered.
 */
import { describe, expect, it, vi } from "vitest";
import { incoming } from "../../../../tests/support/chatDatabase";
import {
  annaAndBoris,
  type Device,
  DIRECT,
  GROUP,
  holdNextCall,
  loseLine,
  until,
  withStoppedClock,
} from "../../../../tests/support/protocolWorld";
import {
  encodeForwardedRoomKeyEnvelope,
  encodeResendRequestEnvelope,
  encodeRoomKeyEnvelope,
  encodeRoomKeyRequestEnvelope,
  encodeTextEnvelope,
} from "../../../content/envelope/encode";
import { t } from "../../../foundation/i18n/translate";
import { fromBase64, toBase64 } from "../../../platform/base64";
import type { TransportEnvelope } from "../../../wire/hub";
import { parseMegolmPayload } from "../../e2ee/payloads";
import { GROUP_IN_PREFIX } from "../../e2ee/store/storage";
import {
  GIVE_UP_AFTER_MS,
  HEAL_BATCH_MS,
  KEYS_PER_SENDER_AND_DAY,
  KEYS_TRIED_PER_SESSION,
  ROUND_BACKOFF_MS,
} from "./healRules";

withStoppedClock();

const waiting = () => t("chats.undecryptableMessage");
/**
 * Only the payload is spoiled. The sender, chat and server id stay right, so the receiver can
 * still file a placeholder and ask the right person.
 */
const garbled = (envelope: TransportEnvelope) => ({ ...envelope, encryptedPayload: "noise" });

/** Lets the pause before a request pass, and completes when the request has gone out. */
async function letAsk(asker: Device, afterMs = HEAL_BATCH_MS) {
  // Once a request has gone out, its next attempt is set to a later time, and that is the sign
  // waited for here. With no open request nextHealAt is null, which fails the comparison, so this
  // helper suits only a request that stays open after it was sent.
  vi.advanceTimersByTime(afterMs);
  await until(async () => expect(await asker.db.nextHealAt()).toBeGreaterThan(Date.now()));
}

async function exchange(answerer: Device, asker: Device) {
  // The order matters: the answerer has to handle the request first, or the asker would find no
  // answer in its inbox yet.
  await answerer.receive();
  await asker.receive();
}

/**
 * Sends any plaintext to one single device. Tests use it for requests and keys that the engine
 * would not send by itself at that moment.
 */
const tell = (from: Device, to: Device, conversationId: string, plaintext: string) =>
  from.protocol.sendAddressedKeyEnvelope(conversationId, to.e2ee.userId, to.e2ee.deviceId, plaintext);

describe("a group message without its key", () => {
  it("opens in its place when the key comes late, with the edit that followed it", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("typo", GROUP);
    await anna.protocol.sendEditMessage(GROUP, "", (await anna.rows(GROUP))[0]!, { body: "fixed" });
    // A session's key is sent ahead of its first message, so the head of the inbox is the key,
    // followed by the message and its edit.
    const key = boris.inbox.shift()!;
    await boris.receive();
    expect(await boris.bodies(GROUP)).toEqual([waiting()]);

    await boris.receive([key]);
    const { msgId, serverId } = (await anna.rows(GROUP))[0]!;
    expect(await boris.rows(GROUP)).toMatchObject([{ msgId, serverId, body: "fixed" }]);
    expect(boris.sink.placeholder.mock.calls.slice(0, 2)).toEqual([
      [{ op: "hold", conversationId: GROUP, serverId, latest: true }],
      [{ op: "release", conversationId: GROUP, serverId }],
    ]);
    // The first number covers the edit too: it had no placeholder, but its ciphertext was waiting
    // as well. The null shows that the request was closed, so nobody is asked for a key that is
    // already here.
    expect([await boris.db.countAllUndecryptable(), await boris.db.nextHealAt()]).toEqual([0, null]);
  });

  // In the list of changes a text is an edit and undefined is a deletion. The second case puts an
  // edit after the deletion, and that edit must not bring the message back.
  it.each([
    ["edited", ["first", "second"], { body: "second", editedAt: expect.any(Number) }],
    ["deleted", ["first", undefined, "too late"], { body: "", deleted: true }],
  ])("opens %s when that was done under a key which came sooner", async (_, changes, outcome) => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("regretted", GROUP);
    const row = (await anna.rows(GROUP))[0]!;
    const lateKey = boris.inbox.shift()!;
    // The changes now go out in a new session whose key does reach Boris. He can read them at
    // once, while the message they refer to is still locked.
    await anna.e2ee.resetGroupSession(GROUP);
    for (const body of changes) {
      if (body) await anna.protocol.sendEditMessage(GROUP, "", row, { body });
      else await anna.protocol.sendDeleteMessage(GROUP, "", row);
    }
    await boris.receive();
    expect(await boris.bodies(GROUP)).toEqual([waiting()]);

    await boris.receive([lateKey]);
    expect(await boris.rows(GROUP)).toMatchObject([{ msgId: row.msgId, ...outcome }]);
    // The store and the preview in the chat list are checked beside the database, since a row that
    // opens late has to reach all three. A deleted message has an empty body, so the preview falls
    // back to the notice.
    expect(boris.store.messages[GROUP]).toMatchObject([outcome]);
    expect(boris.store.conversations[GROUP]?.lastMessagePreview).toBe(
      outcome.body || t("chats.deletedMessage"),
    );
  });

  it("stays as it is when it came meanwhile with another device's history", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("typo", GROUP);
    const lateKey = boris.inbox.shift()!;
    await boris.receive();
    const { msgId, serverId = "", sentAt } = (await anna.rows(GROUP))[0]!;
    const kept = (await boris.db.getUndecryptableById(serverId))!;
    const address = { conversation_id: GROUP, sender_id: "anna", msg_id: msgId, server_id: serverId };
    const edited = {
      kind: "text",
      body: "fixed",
      status: "received",
      sent_at: sentAt,
      edited_at: sentAt + 1,
    };
    await boris.db.importRows("messages", [{ ...address, ...edited }]);
    // The waiting record is written after the import, so that a readable row and a locked
    // ciphertext of the same message exist side by side. When the key comes, the ciphertext yields
    // "typo", which must not replace the later "fixed", and the record must still be cleared away.
    await boris.db.insertUndecryptable(kept);

    await boris.receive([lateKey]);
    expect((await boris.db.getMessageByServerId(serverId))?.body).toBe("fixed");
    expect(await boris.db.countAllUndecryptable()).toBe(0);
  });

  it.each([
    ["of a later build's kind", '{"v":1,"kind":"poll"}', "chats.unsupportedMessage"],
    ["of another chat", encodeTextEnvelope(DIRECT, { body: "moved" }, "moved"), "chats.crossChatMessage"],
  ] as const)(
    "shows, when it turns out to be %s, the notice that it would have got in time",
    async (...row) => {
      const [, plaintext, notice] = row;
      const { anna, boris } = await annaAndBoris();
      await anna.protocol.sendPreparedEnvelope(GROUP, undefined, "no-row", plaintext);
      // Reversed, the message comes before its key and has to take the way through a placeholder,
      // instead of being read on arrival.
      await boris.receive(boris.inbox.splice(0).toReversed());
      expect(await boris.bodies(GROUP)).toEqual([t(notice)]);
      // Only a payload of unknown kind is kept, because a later build may be able to read it. A
      // message that names another chat would be no more valid then.
      const kept =
        notice === "chats.unsupportedMessage" ? [{ payload: expect.stringContaining("poll") }] : [];
      expect(await boris.db.getUnparsedMessages()).toMatchObject(kept);
    },
  );

  it("is not acknowledged while its ciphertext cannot be kept, and neither is its edit", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("typo", GROUP);
    await anna.protocol.sendEditMessage(GROUP, "", (await anna.rows(GROUP))[0]!, { body: "fixed" });
    const [key, ...envelopes] = boris.inbox.splice(0);
    // An acknowledged envelope would not be delivered again. While the ciphertext cannot be
    // stored, an acknowledgement would therefore lose the message for good, and the edit with it.
    const keep = vi.spyOn(boris.db, "insertUndecryptable").mockRejectedValue(new Error("full"));
    await boris.receive(envelopes);
    expect(boris.acked()).toEqual([]);

    keep.mockRestore();
    // The same envelopes come a second time, again ahead of the key, as they would when delivery
    // is repeated.
    await boris.receive([...envelopes, key!]);
    expect(await boris.bodies(GROUP)).toEqual(["fixed"]);
  });

  it("opens while it still waits in the batch", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("hello", GROUP);
    // Message and key are handed over in one call, with the message first. No time passes, so no
    // request is needed to open it.
    await boris.receive(boris.inbox.toReversed());
    expect(await boris.bodies(GROUP)).toEqual(["hello"]);
  });

  it("is asked for from the first index that is missing, and the sender answers", async () => {
    const { anna, boris } = await annaAndBoris();
    for (const body of ["not delivered", "one", "two"]) await anna.write(body, GROUP);
    // The inbox holds the key and the messages with indexes 0, 1 and 2. The slice drops the key
    // and index 0, and the reversal delivers index 2 before index 1. The request must still start
    // at 1, the lowest index waiting, and not at the first one seen.
    await boris.receive(boris.inbox.splice(0).slice(2).toReversed());
    expect(await boris.db.getDueHealRequests(Number.MAX_SAFE_INTEGER, 1)).toMatchObject([{ fromIndex: 1 }]);
    await letAsk(boris);
    await exchange(anna, boris);
    expect(await boris.bodies(GROUP)).toEqual(["one", "two"]);
  });

  it("is asked for at once when its sender is heard from", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("locked", GROUP);
    await boris.receive(boris.inbox.splice(0).slice(1));
    await anna.e2ee.resetGroupSession(GROUP);
    await anna.write("readable", GROUP);
    await boris.receive();
    // The clock has not been moved past the batch pause as letAsk would do, so it is the readable
    // message that sets the request off.
    await until(() => expect(anna.inbox).toHaveLength(1));
  });

  it("leaves no placeholder beside a second copy that could be read", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("hello", GROUP);
    const lateKey = boris.inbox.shift()!;
    await anna.e2ee.resetGroupSession(GROUP);
    // The retry sends the same msgId again, now in a new session, so Boris gets two envelopes for
    // one message. When the first one opens, its msgId is already there, and the placeholder has
    // to go instead of turning into a second "hello".
    await anna.protocol.retrySendMessage(GROUP, (await anna.rows(GROUP))[0]!.msgId);
    await boris.receive();
    expect(await boris.bodies(GROUP)).toEqual([waiting(), "hello"]);
    await boris.receive([lateKey]);
    expect(await boris.bodies(GROUP)).toEqual(["hello"]);
  });
});

describe("a group key", () => {
  it("that is forwarded is taken only when it was asked for", async () => {
    const { world, anna, boris } = await annaAndBoris();
    const clara = await world.addDevice("clara");
    await anna.write("hello", GROUP);
    await clara.receive();
    const message = boris.inbox.splice(0)[1]!;
    const { senderKey, sessionId } = parseMegolmPayload(message.encryptedPayload);
    const { sessionKey } = (await clara.e2ee.exportGroupKeyAt(GROUP, senderKey, sessionId, 0))!;
    const forward = () =>
      tell(clara, boris, GROUP, encodeForwardedRoomKeyEnvelope(GROUP, sessionId, sessionKey, senderKey));

    await forward();
    // The forwarded key is handled before the message. At that moment nothing waits for this
    // session, so no request exists and the key is dropped. The message that follows creates the
    // request, which is why the same key is taken the second time.
    await boris.receive([...boris.inbox.splice(0), message]);
    expect(await boris.bodies(GROUP)).toEqual([waiting()]);
    await forward();
    await boris.receive();
    expect(await boris.bodies(GROUP)).toEqual(["hello"]);
  });

  it("is not kept when its sender floods the phone with keys, until a message needs it", async () => {
    const { anna, boris } = await annaAndBoris();
    // The loop runs from 0 up to and including the limit, so it sends 201 keys, each of a new
    // session. The first 200 are kept and the last one is surplus.
    for (let count = 0; count <= KEYS_PER_SENDER_AND_DAY; count++) {
      await anna.e2ee.resetGroupSession(GROUP);
      const { roomKeys } = await anna.e2ee.encryptGroupMessage(GROUP, ["boris"], "never sent");
      await anna.channel.sendRoomKeys(GROUP, roomKeys);
    }
    await boris.receive();
    const kept = await boris.e2ee.storage.keysWithPrefix(GROUP_IN_PREFIX);
    expect(kept).toHaveLength(KEYS_PER_SENDER_AND_DAY);

    await anna.write("real", GROUP);
    await boris.receive();
    await letAsk(boris);
    // The answer comes as a forwarded key that was asked for. acceptGroupKey does not count such
    // keys, so it gets through although the day's limit has been reached.
    await exchange(anna, boris);
    expect(await boris.bodies(GROUP)).toEqual(["real"]);
  });

  it("that opens none of the waiting messages is soon tried no more, but another sender's is", async () => {
    const { world, anna, boris } = await annaAndBoris();
    const clara = await world.addDevice("clara");
    await anna.write("hello", GROUP);
    await clara.receive();
    const message = boris.inbox.splice(0)[1]!;
    await boris.receive([message]);
    const { senderKey, sessionId } = parseMegolmPayload(message.encryptedPayload);
    const keyFrom = async (device: Device, index: number) =>
      (await device.e2ee.exportGroupKeyAt(GROUP, senderKey, sessionId, index))!.sessionKey;

    // The spy is set after the message has arrived, so the first failed attempt is not among the
    // counted calls.
    const open = vi.spyOn(boris.e2ee, "decryptGroupWithIndex");
    // The message has index 0 and these keys start at 1 to 20, so none can open it. Each is a
    // different key and is tried once, until ten have been tried; the other ten cause no attempt.
    for (let index = 1; index <= 2 * KEYS_TRIED_PER_SESSION; index++) {
      const late = encodeRoomKeyEnvelope(GROUP, sessionId, await keyFrom(anna, index), true);
      await tell(anna, boris, GROUP, late);
    }
    await boris.receive();
    expect(open).toHaveBeenCalledTimes(KEYS_TRIED_PER_SESSION);

    // Tried keys are counted by sender and session together. Clara's key, which starts at index 0,
    // is therefore still tried after Anna has used up her ten.
    const whole = encodeForwardedRoomKeyEnvelope(GROUP, sessionId, await keyFrom(clara, 0), senderKey);
    await tell(clara, boris, GROUP, whole);
    await boris.receive();
    expect(await boris.bodies(GROUP)).toEqual(["hello"]);
  });

  it("is given out while messages arrive, and to each who asks in a line of their own", async () => {
    const { world, anna, boris } = await annaAndBoris();
    const clara = await world.addDevice("clara");
    await anna.write("hello", GROUP);
    const { senderKey, sessionId } = parseMegolmPayload(boris.inbox.splice(0)[1]!.encryptedPayload);
    clara.inbox.splice(0);
    const ask = (asker: Device) =>
      tell(asker, anna, GROUP, encodeRoomKeyRequestEnvelope(GROUP, "request", senderKey, sessionId, 0));

    // Before answering, Anna asks the server when the asker joined. Holding the first such call
    // stops the answer to Boris's first request. His second request waits behind it, while Clara's
    // answer and the direct message get through.
    const slow = holdNextCall(anna.api.getConversation);
    for (const asker of [boris, boris, clara]) await ask(asker);
    await boris.write("hi");
    await anna.receive();
    expect(await anna.bodies()).toEqual(["hi"]);
    await until(() => expect(clara.inbox).toHaveLength(1));
    expect(boris.inbox).toEqual([]);

    slow.proceed();
    // Both held requests are answered once the line moves again; none was dropped for having
    // waited.
    await until(() => expect(boris.inbox).toHaveLength(2));
  });

  it.each([
    ["the owner's late key", 0, true],
    ["the owner's answer", 0, false],
    ["the owner's answer, however far away it claims to start", 0x80, false],
  ])("that a member has made up gives way to %s", async (_, indexHighByte, keyArrives) => {
    const { world, anna, boris } = await annaAndBoris();
    const clara = await world.addDevice("clara");
    await anna.write("hello", GROUP);
    const [key, message] = boris.inbox.splice(0);
    const { senderKey, sessionId } = parseMegolmPayload(message!.encryptedPayload);
    const { sessionKey } = (await anna.e2ee.exportGroupKeyAt(GROUP, senderKey, sessionId, 0))!;
    // A version byte, the index, the ratchet, and the public key that is the session's id.
    const bytes = fromBase64(sessionKey).with(1, indexHighByte).fill(7, 5, 133);
    const madeUp = toBase64(bytes).replace(/=+$/, "");
    await tell(clara, boris, GROUP, encodeForwardedRoomKeyEnvelope(GROUP, sessionId, madeUp, senderKey));
    // The message goes first, so that the session has been asked for and the made-up key is
    // accepted. The public key in it is genuine, so it is filed under the right session, but its
    // ratchet opens nothing.
    await boris.receive([message!, ...boris.inbox.splice(0)]);

    // Both ways end with a key from the owner: the sender key it belongs to equals that of the
    // device that carried it. This sets fromOwner, which was false for Clara's key.
    if (keyArrives) boris.inbox.push(key!);
    else await letAsk(boris);
    await exchange(anna, boris);
    expect(await boris.bodies(GROUP)).toEqual(["hello"]);
  });

  // The numbers are the position of the first message sent after Boris joined, and the index he
  // asks from. With 1 he joined at "after", so the answer starts at index 1. With 2 there is no
  // such message, and he gets a date far ahead. In the last case 2 ** 32 passes the comparison
  // with the allowed index 1, but cut to 32 bits it would be 0 and open "before" as well.
  it.each([
    ["from the first message since the asker joined", 1, 0, [false, true]],
    ["not at all to one who joined after the last", 2, 0, [false, false]],
    ["not at all to one whom the server does not list", undefined, 0, [false, false]],
    ["not at all from an index that wraps round to the first", 1, 2 ** 32, [false, false]],
  ])("is given %s", async (_, joinedBefore, fromIndex, opened) => {
    const { world, anna, boris } = await annaAndBoris();
    for (const body of ["before", "after"]) await anna.write(body, GROUP);
    const messages = boris.inbox.splice(0).slice(1);
    // Boris is the second participant in the list. Removing him stands for a member whom the
    // server no longer knows.
    if (joinedBefore === undefined) world.participants.splice(1, 1);
    else world.participants[1]!.joinedAt = messages[joinedBefore]?.createdAt ?? "2999-01-01T00:00:00Z";
    await boris.receive(messages);

    const { senderKey, sessionId } = parseMegolmPayload(messages[0]!.encryptedPayload);
    const request = encodeRoomKeyRequestEnvelope(GROUP, "request", senderKey, sessionId, fromIndex);
    await tell(boris, anna, GROUP, request);
    await exchange(anna, boris);
    expect((await boris.bodies(GROUP)).map((body) => body !== waiting())).toEqual(opened);
  });
});

describe("a direct message that does not open", () => {
  async function withPlaceholder() {
    const devices = await annaAndBoris();
    await devices.anna.write("hello");
    await devices.boris.receive(devices.boris.inbox.splice(0).map(garbled));
    return { ...devices, row: (await devices.anna.rows())[0]! };
  }

  it("is sent again on request and takes its place", async () => {
    const { anna, boris, row } = await withPlaceholder();
    await letAsk(boris);
    await exchange(anna, boris);
    // The repeated message keeps its msgId and its time of sending, so it stays at its place in
    // the chat and does not move to the end.
    expect(await boris.rows()).toMatchObject([{ msgId: row.msgId, sentAt: row.sentAt, body: "hello" }]);
    expect(await boris.db.nextHealAt()).toBeNull();
  });

  it("is given up after two weeks, and can be asked for again", async () => {
    const { anna, boris, row } = await withPlaceholder();
    // The clock jumps over the whole two weeks at once, yet the request that fell due at their
    // beginning still goes out, once.
    await letAsk(boris, GIVE_UP_AFTER_MS);
    expect(anna.inbox.splice(0)).toHaveLength(1);
    // Six hours is the longest pause between rounds, so the next attempt is surely due. It lies
    // past the limit, and the message is given up without another request.
    vi.advanceTimersByTime(ROUND_BACKOFF_MS[3]);
    await until(async () => expect(await boris.bodies()).toEqual([t("chats.unavailableMessage")]));
    expect(anna.inbox).toEqual([]);

    // The server id is right but the chat is not, so nothing is asked for.
    expect(await boris.protocol.requestPlaceholderAgain(GROUP, row.serverId!)).toBe(false);
    expect(await boris.protocol.requestPlaceholderAgain(DIRECT, row.serverId!)).toBe(true);
    expect([await boris.bodies(), anna.inbox.length]).toEqual([[waiting()], 1]);
    await anna.receive();
    expect(boris.inbox, "older than a week").toEqual([]);
  });

  it("is not made a placeholder again when the answer comes while the user's request is still going out", async () => {
    const { anna, boris, row } = await withPlaceholder();
    await tell(boris, anna, DIRECT, encodeResendRequestEnvelope(DIRECT, "request", [row.sentAt]));
    // Anna already has a request to answer, sent by hand above. Boris's own one is held while it
    // goes out, so her answer arrives in the middle of it. What runs after the hold must not mark
    // the message as waiting again.
    const request = holdNextCall(boris.channel.sendRoomKeys);
    const asking = boris.protocol.requestPlaceholderAgain(DIRECT, row.serverId!);
    await request.called;
    await exchange(anna, boris);
    request.proceed();
    await asking;
    expect(await boris.bodies()).toEqual(["hello"]);
  });

  it("stays open when its request, which could not be closed, is given up", async () => {
    const { anna, boris } = await withPlaceholder();
    await letAsk(boris);
    // The answer can be shown, but the waiting record cannot be removed, so the request lives on
    // and is given up two weeks later. That must not turn the readable message into an unavailable
    // one.
    vi.spyOn(boris.db, "deleteUndecryptable").mockRejectedValue(new Error("full"));
    await exchange(anna, boris);
    await letAsk(boris, GIVE_UP_AFTER_MS);
    vi.advanceTimersByTime(ROUND_BACKOFF_MS[3]);
    // The stored counter is the sign that giving up has happened. Waiting for the writer
    // afterwards lets a wrong change to the row reach the database before it is checked.
    await until(async () => expect(await boris.db.getKv("heal.stats")).toContain('"givenUp":1'));
    await boris.writer.idle();
    expect(await boris.bodies()).toEqual(["hello"]);
  });

  it("is sent again only to the peer, and to one device once a minute for each chat", async () => {
    const { world, anna, boris } = await withPlaceholder();
    const clara = await world.addDevice("clara");
    await anna.protocol.fetchConversation("other");
    await anna.write("hello", "other");
    boris.inbox.splice(0);
    // Clara is not the peer and gets nothing. Boris is answered at once in both chats, refused
    // after 59,999 ms, and answered again one millisecond later. The refused request thus does not
    // start the minute anew.
    for (const [asker, chat, afterMs] of [
      [clara, DIRECT, 0],
      [boris, DIRECT, 0],
      [boris, "other", 0],
      [boris, DIRECT, 59_999],
      [boris, DIRECT, 1],
    ] as const) {
      vi.setSystemTime(Date.now() + afterMs);
      const { sentAt } = (await anna.rows(chat))[0]!;
      await tell(asker, anna, chat, encodeResendRequestEnvelope(chat, "request", [sentAt]));
      await anna.receive();
    }
    expect(clara.inbox).toEqual([]);
    expect(boris.inbox.map(({ conversationId }) => conversationId)).toEqual([DIRECT, "other", DIRECT]);
  });

  it("is no way to fetch what the user has failed to send", async () => {
    const { anna, boris } = await annaAndBoris();
    // The send fails, but the row stays in Anna's database with its time of sending, so a request
    // can name it. It must not be answered, since Anna has not sent that text.
    anna.channel.send.mockImplementationOnce(loseLine);
    await expect(anna.write("better unsaid")).rejects.toThrow();
    const { sentAt } = (await anna.rows())[0]!;
    await tell(boris, anna, DIRECT, encodeResendRequestEnvelope(DIRECT, "request", [sentAt]));
    await anna.receive();
    expect(boris.inbox).toEqual([]);
  });

  it("is not answered with the notice of a device that could not open it either", async () => {
    const { world, anna, boris } = await annaAndBoris();
    const tablet = await world.addDevice("anna", "anna-tablet");
    await anna.write("hello");
    // Anna's tablet holds only a placeholder for the message. If it answered from that row, Boris
    // would get the notice as though Anna had written it.
    for (const device of [boris, tablet]) await device.receive(device.inbox.splice(0).map(garbled));
    await tell(
      boris,
      tablet,
      DIRECT,
      encodeResendRequestEnvelope(DIRECT, "request", [(await anna.rows())[0]!.sentAt]),
    );
    await tablet.receive();
    expect(boris.inbox).toEqual([]);
  });
});

it("a new build reads what an earlier one could not, and only a new build tries", async () => {
  const { boris } = await annaAndBoris();
  // This first run finds nothing to read and marks build "1" or whichever is set as done.
  await boris.protocol.reparseUnsupported();
  const unparsedPayload = encodeTextEnvelope(DIRECT, { body: "hello" }, "real");
  await boris.writer.appendIncoming([
    incoming("s1", { conversationId: DIRECT, serverId: "s1", unparsedPayload }),
  ]);
  await boris.protocol.reparseUnsupported();
  // Until the payload can be read, the row goes by its server id. The real msgId is inside the
  // payload and replaces it later.
  expect(await boris.rows()).toMatchObject([{ msgId: "s1" }]);

  boris.session.build = "2";
  await boris.protocol.reparseUnsupported();
  expect(await boris.rows()).toMatchObject([{ msgId: "real", body: "hello" }]);
});

it("a message that only a later build can read stays deleted", async () => {
  const { boris } = await annaAndBoris();
  const address = { conversationId: DIRECT, senderId: "anna" };
  const unparsedPayload = encodeTextEnvelope(DIRECT, { body: "regretted" }, "real");
  await boris.writer.appendIncoming([incoming("s1", { ...address, serverId: "s1", unparsedPayload })]);
  // No row bears the msgId "real" yet, as the message is filed under "s1". The deletion has to be
  // remembered until a later build finds that msgId in the payload.
  await boris.writer.applyDelete({ ...address, targetMsgId: "real" });
  boris.session.build = "2";
  await boris.protocol.reparseUnsupported();
  expect(await boris.rows()).toMatchObject([{ msgId: "real", body: "", deleted: true }]);
});
