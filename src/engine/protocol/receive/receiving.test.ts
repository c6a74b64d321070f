/*
 * Sends envelopes from one device, hands them to another and checks what the receiver makes of
 * them: the results, the rows, the acknowledgements, the pending counts and the hooks. Each test
 * takes its own devices from annaAndBoris, fills an inbox by sending, and passes that inbox, or an
 * altered copy of it, to receive. Failures are put in with spies that reject once, and delays with
 * holdNextCall. Many tests then deliver the same envelopes again, because whatever was not
 * acknowledged has to be readable a second time.
 */
import { describe, expect, it, vi } from "vitest";
import { photo } from "../../../../tests/support/chatDatabase";
import { refusal } from "../../../../tests/support/keyServer";
import {
  annaAndBoris,
  type Device,
  DIRECT,
  GROUP,
  holdNextCall,
  until,
  withStoppedClock,
} from "../../../../tests/support/protocolWorld";
import { MAX_UNSEEN_OF_SENDER, MAX_UNSEEN_REACTIONS } from "../../../chatdata/model/bookkeeping";
import {
  encodeDeleteEnvelope,
  encodeEditEnvelope,
  encodeLiveKeyRequestEnvelope,
  encodeMediaEnvelope,
  encodeReactionEnvelope,
  encodeTextEnvelope,
} from "../../../content/envelope/encode";
import { t } from "../../../foundation/i18n/translate";
import { PlatformError } from "../../../platform/nativeModule";
import type { TransportEnvelope } from "../../../wire/hub";

// Tests that depend on time move it themselves, with advanceTimersByTime or setSystemTime.
// holdFirstBatch awaits setImmediate without moving anything, so that one has to stay real.
withStoppedClock();

const idsOf = (envelopes: readonly { id: string }[]) => envelopes.map(({ id }) => id);
const kindsOf = (results: readonly { kind: string }[]) => results.map(({ kind }) => kind);
/**
 * The body is passed a second time as the message id, so a command can name its target by its
 * text: text("typo") is what encodeEditEnvelope(DIRECT, "typo", …) changes.
 */
const text = (body: string, chat = DIRECT) => encodeTextEnvelope(chat, { body }, body);

/** Sends any plaintext, as a client that keeps to no rule could. */
async function sendRaw(from: Device, ...plaintexts: string[]) {
  // The transport conversation is DIRECT whatever the plaintext names inside, which lets a test
  // send text("moved", GROUP) with an inner conversation that differs from the outer one.
  const peer = from.store.conversations[DIRECT]?.peerUserId;
  // Each send is awaited before the next, so the receiver's inbox has the order of the arguments.
  // Tests rely on this when they pick envelopes by index.
  for (const plaintext of plaintexts)
    await from.protocol.sendPreparedEnvelope(DIRECT, peer, "no-row", plaintext);
}

/**
 * Has to be called before the delivery that it measures, since the spy sees only later calls. The
 * function that it returns is called afterwards and gives one number for each write, still passing
 * the writes through to the real writer.
 */
function batchSizes({ writer }: Device) {
  const append = vi.spyOn(writer, "appendIncoming");
  return () => append.mock.calls.map(([messages]) => messages.length);
}

describe("a backlog", () => {
  it("is written fifty at a time, in order, and counted as pending until then", async () => {
    const { anna, boris } = await annaAndBoris();
    const bodies = Array.from({ length: 120 }, (_, n) => `m${n}`);
    await sendRaw(anna, ...bodies.map((body) => text(body)));
    const sizes = batchSizes(boris);
    const received = boris.receive();
    // The delivery is not awaited yet, so all 120 have been noted and none written. Moving the
    // clock by the 100 ms of PENDING_PUBLISH_DELAY_MS fires the delayed publish in exactly that
    // state.
    vi.advanceTimersByTime(100);
    expect(boris.store.pendingIncoming).toEqual({ [DIRECT]: 120 });

    await received;
    expect(sizes()).toEqual([50, 50, 20]);
    expect(await boris.bodies()).toEqual(bodies);
    expect(boris.acked()).toHaveLength(120);
    // The conversation's entry is gone, not zero: noteDone deletes the count when nothing is left.
    expect(boris.store.pendingIncoming).toEqual({});
  });

  it("costs one write of the keys for fifty, and survives an envelope that does not open", async () => {
    const { anna, boris } = await annaAndBoris();
    const bodies = Array.from({ length: 53 }, (_, n) => `m${n}`);
    await sendRaw(anna, ...bodies.map((body) => text(body)));
    // Index 51 falls into the second group of fifty, with m50 before it and m52 behind it. The
    // expected bodies differ in that one place, so the neighbours must open and the notice must
    // keep the position of the broken message.
    boris.inbox[51]!.encryptedPayload = "noise";
    const writes = vi.spyOn(boris.e2ee.storage, "setAll");
    await boris.receive();
    expect(await boris.bodies()).toEqual(bodies.with(51, t("chats.undecryptableMessage")));
    expect(writes).toHaveBeenCalledTimes(3);
  });

  it("that reconnects deliver again and again is taken in once", async () => {
    const { anna, boris } = await annaAndBoris();
    await sendRaw(anna, ...Array.from({ length: 50 }, (_, n) => text(`m${n}`)));
    // The last copies are looked at while their originals wait in the batch, and handled after its write.
    const [early, late] = [boris.inbox.slice(0, 25), boris.inbox.slice(25)];
    // A hundred envelopes carry fifty messages: 25 new ones, their 25 copies, the other 25 new
    // ones, which fill the batch of fifty, and the first 25 once more. Results come in the order
    // of delivery, hence four runs of 25.
    const results = kindsOf(await boris.receive([...early, ...early, ...late, ...early]));
    expect(results).toEqual(
      ["text", "duplicate", "text", "duplicate"].flatMap((kind) => Array(25).fill(kind)),
    );
  });

  it("is written sooner when its first message has waited a second", async () => {
    const { anna, boris } = await annaAndBoris();
    await sendRaw(anna, ...["a", "b", "c", "d"].map((body) => text(body)));
    const sizes = batchSizes(boris);
    // The sink is told once for each envelope, so every envelope costs 500 ms here. By the third,
    // the first has waited two steps, which is the full second: a, b and c are written together
    // and d goes alone.
    boris.sink.typingClearFrom.mockImplementation(() => vi.setSystemTime(Date.now() + 500));
    await boris.receive();
    expect(sizes()).toEqual([3, 1]);
  });

  it("is written before a command looks for its target, and before a download looks for its row", async () => {
    const { anna, boris } = await annaAndBoris();
    const edit = encodeEditEnvelope(DIRECT, "typo", { body: "fixed" });
    const media = encodeMediaEnvelope(DIRECT, "photo", photo());
    await sendRaw(anna, text("typo"), edit, media, text("oops"), encodeDeleteEnvelope(DIRECT, "oops"));
    // The hook returns the id of the last row in the store at the moment it is called. The check
    // for "photo" at the end therefore proves that the row was there before the download was
    // started, which looking at the rows afterwards could not show.
    boris.hooks.incomingMedia.mockImplementation(() => boris.store.messages[DIRECT]?.at(-1)?.msgId);
    expect(kindsOf(await boris.receive())).toEqual(["text", "command", "media", "text", "command"]);
    // Five envelopes leave three rows, since the edit and the deletion change rows and add none.
    // Had either command run before its target was written, "typo" or "oops" would still show
    // here.
    expect(await boris.rows()).toMatchObject([
      { body: "fixed" },
      { mediaState: "missing" },
      { deleted: true },
    ]);
    expect(boris.hooks.incomingMedia).toHaveReturnedWith("photo");
  });
});

describe("while a batch is being written", () => {
  const bodies = Array.from({ length: 50 }, (_, n) => `m${n}`);
  // The target is the last message of the batch of fifty, so it has no row until the write of that
  // batch has gone through.
  const deletion = encodeDeleteEnvelope(DIRECT, "m49");

  /** Delivers a full batch and the rest, and completes when the rest has been opened beside the batch's write. */
  async function holdFirstBatch(
    rest: (batch: TransportEnvelope[], sent: TransportEnvelope[]) => TransportEnvelope[],
    ...plaintexts: string[]
  ) {
    const { anna, boris } = await annaAndBoris();
    await sendRaw(anna, ...bodies.map((body) => text(body)), ...plaintexts);
    // The first splice takes the fifty out, so the second finds only the extra plaintexts. The two
    // must stay in this order.
    const [batch, sent] = [boris.inbox.splice(0, 50), boris.inbox.splice(0)];
    const append = vi.fn(boris.writer.appendIncoming);
    // The writer gets the mock before the next line arms it, so the call that is held is the write
    // of the first batch. Later calls go through.
    boris.writer.appendIncoming = append;
    const write = holdNextCall(append);
    const envelopes = [...batch, ...rest(batch, sent)];
    const received = boris.receive(envelopes);
    // One call for each envelope is the sign that the rest has been opened too, although the write
    // of the batch has not ended.
    await until(() => expect(boris.sink.typingClearFrom).toHaveBeenCalledTimes(envelopes.length));
    // Whatever could go ahead of the batch has the time to.
    for (let turn = 0; turn < 50; turn++) await new Promise(setImmediate);
    // Acknowledgements are otherwise sent by a timer. Flushing them here makes the empty list mean
    // that none was due, not that none had been sent yet.
    await boris.protocol.flushAcks();
    expect([await boris.rows(), boris.acked()]).toEqual([[], []]);
    // The unfinished delivery is returned inside an object. Returned by itself from an async
    // function it would be awaited, and the caller could never let the held write go on.
    return { boris, write, received, envelopes };
  }

  it("the next envelopes are opened, but a command waits for it", async () => {
    const { boris, write, received } = await holdFirstBatch((_, sent) => sent, text("next"), deletion);
    write.proceed();
    await received;
    // A deleted message keeps its row with an empty body, so m49 turns into "" at its place and
    // "next" still comes last.
    expect(await boris.bodies()).toEqual([...bodies.with(49, ""), "next"]);
  });

  it("a command is held back with it when the write fails", async () => {
    const { boris, write, received, envelopes } = await holdFirstBatch((_, sent) => sent, deletion);
    write.fail(new Error("full"));
    await received;
    // The deletion must stay unacknowledged along with its target. If it were acknowledged now, it
    // would not come again, and m49 would be written by the second delivery and stay visible.
    expect(boris.acked()).toEqual([]);
    await boris.receive(envelopes);
    expect(await boris.bodies()).toEqual(bodies.with(49, ""));
  });

  it("a second delivery of its envelopes is recognised, and leaves no pending count behind", async () => {
    const { boris, write, received } = await holdFirstBatch((batch) => batch.slice(0, 2));
    // Lets a waiting publish go out while the write is still held, so that the empty count at the
    // end is reached from a real one.
    vi.advanceTimersByTime(100);
    write.proceed();
    expect(kindsOf(await received).slice(50)).toEqual(["duplicate", "duplicate"]);
    // Fifty-two envelopes arrived, but the two copies must not raise the unread count. They were
    // noted as arrived as well, so they also have to be taken off the pending count.
    await until(() => expect(boris.store.conversations[DIRECT]?.unreadCount).toBe(50));
    vi.advanceTimersByTime(100);
    expect(boris.store.pendingIncoming).toEqual({});
  });
});

it("a full storage is told to the user until the message that it refused is stored", async () => {
  const { anna, boris } = await annaAndBoris();
  await sendRaw(anna, text("first"));
  // Only the next write is refused. The second delivery of the same envelope reaches the real
  // writer, and its success is what takes the advice away.
  vi.spyOn(boris.writer, "appendIncoming").mockRejectedValueOnce(new PlatformError("SQLITE_FULL", "full"));
  const [envelope] = boris.inbox;
  await boris.receive();
  expect(boris.store.storageAdvice).toBe("common.databaseFailed");
  await boris.receive([envelope!]);
  expect([boris.store.storageAdvice, await boris.bodies()]).toEqual([undefined, ["first"]]);
});

describe("an acknowledgement", () => {
  // Each row names the writer method that fails once, the plaintext that leads to it and the
  // bodies expected after the second delivery; the photo has no caption, so its body is empty. The
  // const assertion keeps the method names as literal types, which spyOn needs.
  it.each([
    ["a message", "appendIncoming", text("second"), ["first", "second"]],
    ["a photo", "appendIncoming", encodeMediaEnvelope(DIRECT, "photo", photo()), ["first", ""]],
    ["an edit", "applyEdit", encodeEditEnvelope(DIRECT, "first", { body: "edited" }), ["edited"]],
  ] as const)(
    "waits for the commit of %s, whose second delivery can still be read",
    async (_, write, plaintext, bodies) => {
      const { anna, boris } = await annaAndBoris();
      await sendRaw(anna, text("first"));
      await boris.receive();
      await sendRaw(anna, plaintext);
      // A receive without arguments empties the inbox, so index 0 is the envelope just sent and
      // not "first". It is kept in a variable because the next receive takes it out as well.
      const envelope = boris.inbox[0]!;
      vi.spyOn(boris.writer, write).mockRejectedValueOnce(new Error("full"));
      await boris.receive();
      expect(boris.acked()).not.toContain(envelope.id);
      // A download needs a committed row to report to, so the hook must stay silent after the
      // failed write. For the text and the edit this holds anyway; it is the photo that the check
      // is for.
      expect(boris.hooks.incomingMedia).not.toHaveBeenCalled();

      await boris.receive([envelope]);
      expect(boris.acked()).toContain(envelope.id);
      expect(await boris.bodies()).toEqual(bodies);
    },
  );

  it.each([
    ["an edit", encodeEditEnvelope(DIRECT, "typo", { body: "fixed" }), { body: "fixed" }],
    ["a deletion", encodeDeleteEnvelope(DIRECT, "typo"), { deleted: true }],
  ])("of %s waits for a target whose write has failed", async (_, command, row) => {
    const { anna, boris } = await annaAndBoris();
    await sendRaw(anna, text("typo"), command);
    const envelopes = boris.inbox.splice(0);
    vi.spyOn(boris.writer, "appendIncoming").mockRejectedValueOnce(new Error("full"));
    await boris.receive(envelopes);
    // The command itself met no error, yet it is not acknowledged either: its target is not
    // stored, and it would have nothing to change.
    expect(boris.acked()).toEqual([]);

    await boris.receive(envelopes);
    expect([await boris.rows(), boris.acked()]).toMatchObject([[row], idsOf(envelopes)]);
  });

  it("of a deletion waits when the storage kept it from opening, but not when it can never open", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("oops");
    await boris.receive();
    await anna.protocol.sendDeleteMessage(DIRECT, "boris", (await anna.rows())[0]!);
    const deletion = boris.inbox[0]!;
    // The ciphertext is good, but the keys cannot be saved, so this failure may pass. The deletion
    // has to be left unacknowledged to be opened later.
    vi.spyOn(boris.e2ee.storage, "setAll").mockRejectedValueOnce(new Error("full"));
    await boris.receive();
    expect(boris.acked()).not.toContain(deletion.id);

    // The second envelope is the same ciphertext under a new id. Once the first has been opened
    // its message key is used up, so the copy can never open and must be acknowledged, or it would
    // come back for ever.
    await boris.receive([deletion, { ...deletion, id: "replay" }]);
    expect(await boris.rows()).toMatchObject([{ deleted: true }]);
    // The first acknowledgement belongs to "oops" and is cut off.
    expect(boris.acked().slice(1)).toEqual([deletion.id, "replay"]);
  });

  it("answers a second delivery without a second row, unless the first still waits in the batch", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("hello");
    const envelope = boris.inbox[0]!;
    expect(kindsOf(await boris.receive([envelope, envelope]))).toEqual(["text", "duplicate"]);
    expect(kindsOf(await boris.receive([envelope]))).toEqual(["duplicate"]);
    // Three deliveries give two acknowledgements. The copy beside its original is not answered on
    // its own, as the original is not written at that point; the one that comes after the commit
    // is.
    expect([await boris.bodies(), boris.acked()]).toEqual([["hello"], [envelope.id, envelope.id]]);
  });

  it("is not given, and nothing written, for what arrived before a stop", async () => {
    const { anna, boris } = await annaAndBoris();
    await sendRaw(anna, text("batched"), text("decrypting"), text("waiting"));
    const envelopes = boris.inbox.splice(0);
    const decrypt = vi.fn(boris.e2ee.decryptFrom);
    // The right side is evaluated first, so the mock's first call runs the real decryption.
    // holdNextCall then takes the second call, which leaves one message in the batch, one in
    // decryption and one not begun when the stop comes.
    boris.e2ee.decryptFrom = decrypt.mockImplementationOnce(boris.e2ee.decryptFrom);
    const second = holdNextCall(decrypt);
    envelopes.forEach(boris.protocol.onMessage);
    await second.called;
    boris.protocol.stop();
    boris.protocol.start(boris.channel);
    // The held decryption ends only after the stop and the new start, so its result belongs to a
    // period that is over and must be neither written nor acknowledged.
    second.proceed();

    const sizes = batchSizes(boris);
    envelopes.forEach(boris.protocol.onMessage);
    await until(async () => {
      await boris.protocol.flushAcks();
      expect(boris.acked()).toEqual(idsOf(envelopes));
    });
    // One write of three shows that all three came from the second delivery. Anything carried over
    // from before the stop would show as another size, a repeated body or an additional id among
    // the acknowledgements.
    expect([await boris.bodies(), sizes()]).toEqual([["batched", "decrypting", "waiting"], [3]]);
  });

  it("is given for key traffic that failed, and for kinds that this build does not know", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("hello");
    const envelope = { ...boris.inbox[0]!, encryptedPayload: "noise" };
    const key = { ...envelope, id: "key", envelopeKind: "olm_room_key" } as const;
    await boris.receive([key, { ...envelope, id: "new", envelopeKind: "hologram" as never }]);
    // Both are acknowledged and neither leaves a row. The failed key is also not recorded as
    // ingested, so the acknowledgement alone settles it.
    expect([boris.acked(), await boris.db.hasIngested("key"), await boris.rows()]).toEqual([
      ["key", "new"],
      false,
      [],
    ]);
  });
});

describe("what a peer must not get away with", () => {
  it("without a commitment a message and an edit are dropped; a reaction and a deletion are not", async () => {
    const { anna, boris } = await annaAndBoris();
    await sendRaw(anna, text("kept"), text("gone"));
    await boris.receive();
    const edit = encodeEditEnvelope(DIRECT, "kept", { body: "forged" });
    const reaction = encodeReactionEnvelope(DIRECT, { senderId: "anna", msgId: "kept" }, ["👍"]);
    await sendRaw(anna, text("forged"), edit, reaction, encodeDeleteEnvelope(DIRECT, "gone"));
    // Only the commitment is removed and the ciphertext is untouched, so all four still open and
    // the difference in outcome comes from their kinds.
    const bare = boris.inbox.map((envelope) => ({ ...envelope, frankingCommitment: undefined }));
    await boris.receive(bare);
    expect(await boris.bodies()).toEqual(["kept", ""]);
    expect(await boris.db.getReactions(DIRECT)).toHaveLength(1);
    expect(boris.acked()).toEqual(expect.arrayContaining(idsOf(bare)));
    // What was dropped is remembered as well as what was applied: all four are recognised when
    // they come again, and none is judged a second time.
    expect(kindsOf(await boris.receive(bare))).toEqual(bare.map(() => "duplicate"));
  });

  it("a message that is declared a command, to get past a writing ban, is dropped; an edit is not", async () => {
    const { anna, boris } = await annaAndBoris();
    await sendRaw(anna, text("kept"));
    await boris.receive();
    await sendRaw(
      anna,
      text("banned"),
      '{"v":1,"kind":"poll"}',
      encodeEditEnvelope(DIRECT, "kept", { body: "edited" }),
    );
    // The flag is set on the outside only. What counts is the kind found after opening: the text
    // and the unknown "poll" are skipped, while the edit really is a command and takes effect.
    const declared = boris.inbox.map((envelope) => ({ ...envelope, service: true as const }));
    expect(kindsOf(await boris.receive(declared))).toEqual(["skipped", "skipped", "command"]);
    expect(await boris.bodies()).toEqual(["edited"]);
    expect(boris.acked()).toEqual(expect.arrayContaining(idsOf(declared)));
  });

  // The three rows go through the three refusals of readContent: an inner conversation that
  // differs from the outer one, a kind that is not a message, and a plaintext that could not be
  // parsed.
  it.each([
    ["a message of another conversation", text("moved", GROUP), "chats.crossChatMessage"],
    ["key traffic in a message", encodeLiveKeyRequestEnvelope(DIRECT, "walk"), "chats.unrenderableMessage"],
    ["a kind of a later build", JSON.stringify({ v: 1, kind: "poll" }), "chats.unsupportedMessage"],
  ] as const)("%s shows as a notice", async (_, plaintext, key) => {
    const { anna, boris } = await annaAndBoris();
    await sendRaw(anna, plaintext);
    await boris.receive();
    expect(await boris.bodies()).toEqual([t(key)]);
  });

  it("filling the phone with what nobody sees leaves only the latest of it, and all that shows", async () => {
    const { anna, boris } = await annaAndBoris();
    const reactTo = (msgId: string, emoji = "👍") =>
      encodeReactionEnvelope(DIRECT, { senderId: "anna", msgId }, [emoji]);
    await sendRaw(anna, text("real"), reactTo("real", "❤️"));
    const made = Array.from({ length: MAX_UNSEEN_OF_SENDER + 20 }, (_, n) => `made up ${n}`);
    const earlier = Array.from(
      { length: MAX_UNSEEN_REACTIONS - MAX_UNSEEN_OF_SENDER },
      (_, n) => `earlier ${n}`,
    );
    const like = { conversationId: DIRECT, targetSenderId: "anna", reactorId: "anna", emoji: ["👍"] };
    // The index serves as the time, so these reactions are older than any that is sent below and
    // are the first to go when there are too many.
    for (const [reactedAt, targetMsgId] of earlier.entries())
      await boris.db.upsertReaction({ ...like, targetMsgId, reactedAt });
    await sendRaw(
      anna,
      ...made.flatMap((id) => [encodeEditEnvelope(DIRECT, id, { body: "x" }), reactTo(id)]),
    );
    // Neither the edit with this body nor the reaction with this target id appears in the expected
    // lists, so oversized ones are not kept at all.
    const long = "x".repeat(20_000);
    await sendRaw(anna, encodeEditEnvelope(DIRECT, "long", { body: long }), reactTo(long));
    await boris.receive();

    const held = await boris.db.listHeldChanges();
    // MAX_UNSEEN_OF_SENDER + 20 edits came for messages that do not exist, so the oldest 20 are
    // gone. Both sides are sorted because the order of the list is not part of the rule.
    expect(held.map((change) => change?.edit?.targetMsgId).toSorted()).toEqual(made.slice(20).toSorted());
    const reactions = await boris.db.getReactions(DIRECT);
    // The unseen reactions add up to MAX_UNSEEN_REACTIONS + 20, so the 20 oldest of the earlier
    // ones are dropped. The one on "real" belongs to a visible message and is outside the count.
    expect(reactions.map(({ targetMsgId }) => targetMsgId)).toEqual([...earlier.slice(20), "real", ...made]);

    await anna.write("unreadable", GROUP);
    // The first envelope is the room key. It is thrown away here, so nothing sent with it can be
    // opened.
    const [, message] = boris.inbox.splice(0);
    const commands = made.map((id) => ({ ...message!, id, service: true as const }));
    await boris.receive([message!, ...commands]);
    // The unreadable commands are cut to the limit, and the message comes on top of it. It arrived
    // before all of them, and still must not be pushed out, because its row is visible.
    expect(await boris.db.countAllUndecryptable()).toBe(1 + MAX_UNSEEN_OF_SENDER);
    expect(await boris.db.getUndecryptableById(message!.id)).not.toBeNull();
  });

  it.each([
    ["in time", (envelopes: TransportEnvelope[]) => envelopes],
    ["before their key", (envelopes: TransportEnvelope[]) => envelopes.toReversed()],
  ])("a group edit that is sent once more, %s, does not undo a newer one", async (_, ordered) => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("first", GROUP);
    const row = (await anna.rows(GROUP))[0]!;
    for (const body of ["second", "third"]) await anna.protocol.sendEditMessage(GROUP, "", row, { body });
    // The inbox holds the room key, "first", "second" and "third", so this is the older of the two
    // edits.
    const [, , edit] = boris.inbox;
    // A minute ahead makes the copy look newer than "third" by server time. Ordering by that time
    // alone would bring "second" back.
    const createdAt = new Date(Date.now() + 60_000).toISOString();
    await boris.receive(ordered([...boris.inbox.splice(0), { ...edit!, id: "again", createdAt }]));
    expect(await boris.bodies(GROUP)).toEqual(["third"]);

    boris.protocol.stop();
    boris.protocol.start(boris.channel);
    // The same copy has to be refused after a stop and a new start too, and on the way that a push
    // takes.
    await boris.protocol.ingestFromPush({ ...edit!, id: "by push", createdAt });
    expect(await boris.bodies(GROUP)).toEqual(["third"]);
  });

  it.each([
    ["behind the key", [0, 1, 2]],
    ["before the key", [2, 1, 0]],
  ])("another member's group message, sent again under one's own name %s, is dropped", async (_, order) => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("I will pay", GROUP);
    // The inbox is the room key and the message, so the copy becomes index 2. The order [2, 1, 0]
    // delivers the copy first and the key last.
    const copy = { ...boris.inbox[1]!, id: "copy", senderId: "clara", senderDeviceId: "clara-phone" };
    const envelopes = [...boris.inbox, copy];
    await boris.receive(order.map((index) => envelopes[index]!));
    await anna.receive([copy]);
    for (const reader of [anna, boris]) {
      expect(await reader.rows(GROUP)).toMatchObject([{ senderId: "anna", body: "I will pay" }]);
      // The copy is acknowledged, and no healing is planned for it: a forged name must not make
      // the phone ask for a message again.
      expect([reader.acked(), await reader.db.nextHealAt()]).toEqual([
        expect.arrayContaining(["copy"]),
        null,
      ]);
    }
  });

  it("a new olm session under a key that is known as another user's is refused", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("first");
    await boris.receive();
    // Without her stored sessions and the cached ones, anna's next message has to begin a new olm
    // session. Leaving the caches in place would let her go on with the old one.
    await anna.e2ee.storage.remove(await anna.e2ee.storage.keysWithPrefix("session."));
    anna.e2ee.resetProcessCaches();
    await anna.write("relabelled");
    await boris.receive([{ ...boris.inbox[0]!, senderId: "clara", senderDeviceId: "clara-phone" }]);
    expect(await boris.bodies()).toEqual(["first"]);
  });

  it("a group message that comes again under a new id shows once", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("hello", GROUP);
    // The new id gets past a check by envelope id, so the repetition has to be recognised by the
    // message itself, for the row and for the unread count alike.
    await boris.receive([...boris.inbox, { ...boris.inbox[1]!, id: "again" }]);
    expect([await boris.bodies(GROUP), boris.store.conversations[GROUP]?.unreadCount]).toEqual([
      ["hello"],
      1,
    ]);
  });

  it("a command reaches neither the receiver's messages nor a conversation that it does not name", async () => {
    const { anna, boris } = await annaAndBoris();
    await boris.write("mine");
    const { msgId } = (await boris.rows())[0]!;
    await sendRaw(
      anna,
      text("hers"),
      encodeDeleteEnvelope(DIRECT, msgId),
      encodeDeleteEnvelope(GROUP, "hers"),
    );
    await boris.receive();
    // The first deletion names a message that boris wrote, the second came through DIRECT but
    // names GROUP. Both are without effect.
    expect(await boris.bodies()).toEqual(["mine", "hers"]);
  });
});

describe("a conversation that the store does not hold", () => {
  it("is fetched, and names the notification", async () => {
    const { anna, boris } = await annaAndBoris();
    await boris.writer.removeConversation(GROUP);
    await anna.protocol.sendStickerMessage(GROUP, "", { pack: "cats", id: "one" });
    const notice = {
      kind: "sticker",
      emoji: "🐱",
      conversationId: GROUP,
      conversationType: "group",
      chatTitle: "Trio",
    };
    // The first result is that of the room key, so the sticker's is the last. The store no longer
    // held the conversation, so the title has to come from the one that was fetched.
    expect((await boris.receive()).at(-1)).toEqual(notice);
  });

  it("is asked for once, and not brought back, when the user has left it", async () => {
    const { anna, boris } = await annaAndBoris();
    await boris.writer.removeConversation(GROUP);
    boris.api.getConversation.mockRejectedValue(refusal("CHAT_NOT_PARTICIPANT"));
    await anna.write("one", GROUP);
    await anna.write("two", GROUP);
    await boris.receive();
    expect(boris.api.getConversation).toHaveBeenCalledOnce();
    // The three are one room key and two messages. They are acknowledged although nothing is
    // shown, or they would be delivered again and again.
    expect([boris.store.conversations[GROUP], boris.acked().length]).toEqual([undefined, 3]);
  });

  it("loses no edit when it cannot be fetched, since its history may still be on the way", async () => {
    const { anna, boris } = await annaAndBoris();
    await boris.writer.removeConversation(DIRECT);
    boris.api.getConversation.mockRejectedValue(new Error("offline"));
    await sendRaw(anna, encodeEditEnvelope(DIRECT, "old", { body: "new" }));
    await boris.receive();
    // Unlike a refusal, being offline says nothing about membership, so the edit is held for a
    // message that may still arrive.
    expect(await boris.db.getHeldChange(DIRECT, "anna", "old")).toMatchObject({ edit: { body: "new" } });
  });

  it("is asked for again when a later message shows that the user is back in it", async () => {
    const { anna, boris } = await annaAndBoris();
    boris.protocol.forgetConversationNotMine(GROUP, "chat.readHistory");
    await boris.writer.idle();
    // The message has to be later than the moment at which the conversation was forgotten, as only
    // a later one shows that the user is back.
    vi.setSystemTime(Date.now() + 60_000);
    await anna.write("welcome back", GROUP);
    await boris.receive();
    expect(await boris.bodies(GROUP)).toEqual(["welcome back"]);
  });
});

it("a message from the user's other device is stored as sent, and notifies nobody", async () => {
  const { world, anna } = await annaAndBoris();
  const tablet = await world.addDevice("anna", "anna-tablet");
  await anna.write("hello");
  expect([kindsOf(await tablet.receive()), await tablet.statuses()]).toEqual([["skipped"], ["sent"]]);
});

it("a hook that throws leaves a placeholder, and the envelope is acknowledged", async () => {
  const { anna, boris } = await annaAndBoris();
  // storeMessage calls this hook inside its try, so the error takes the way of an envelope that
  // could not be read. The first result is the room key's.
  boris.hooks.groupCallChanged.mockImplementation(() => {
    throw new Error("broken");
  });
  await anna.protocol.sendGroupCallStart(GROUP, crypto.randomUUID());
  expect(kindsOf(await boris.receive())).toEqual(["skipped", "undecryptable"]);
  expect(boris.acked()).toHaveLength(2);
});

it("live locations and group calls reach their hooks", async () => {
  const { anna, boris } = await annaAndBoris();
  const key = `${"A".repeat(43)}=`;
  await anna.protocol.sendLiveLocationStart(DIRECT, "boris", "walk", key);
  await anna.protocol.sendAddressedKeyEnvelope(
    DIRECT,
    "boris",
    "boris-phone",
    encodeLiveKeyRequestEnvelope(DIRECT, "walk"),
  );
  await anna.protocol.sendGroupCallStart(GROUP, crypto.randomUUID());
  await boris.receive();
  const { liveLocation, groupCallChanged } = boris.hooks;
  expect(liveLocation.acceptStartKey).toHaveBeenCalledWith(DIRECT, "walk", key);
  expect(liveLocation.answerKeyRequest).toHaveBeenCalledWith(DIRECT, "walk", "anna", "anna-phone");
  expect(groupCallChanged).toHaveBeenCalledWith(GROUP);
});

// With two emoji the notice carries the last. A reaction to another's message and an empty list,
// which withdraws it, are plain commands that notify nobody.
it.each([
  ["on the user's message", "boris", ["👍", "❤️"], { kind: "reaction", emoji: "❤️", targetPreview: "mine" }],
  ["on somebody else's", "anna", ["👍"], { kind: "command" }],
  ["that is withdrawn", "boris", [], { kind: "command" }],
])("a reaction %s gives its result", async (_, senderId, emoji, result) => {
  const { anna, boris } = await annaAndBoris();
  await boris.write("mine");
  await sendRaw(
    anna,
    encodeReactionEnvelope(DIRECT, { senderId, msgId: (await boris.rows())[0]!.msgId }, emoji),
  );
  expect(await boris.receive()).toMatchObject([result]);
});

describe("a push", () => {
  it("is stored and acknowledged by REST before it completes, while the chat is stopped", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("hello");
    boris.protocol.stop();
    expect(await boris.protocol.ingestFromPush(boris.inbox[0]!)).toMatchObject({
      kind: "text",
      body: "hello",
    });
    // With the chat stopped there is no channel to answer on, so the acknowledgement goes through
    // the API.
    expect(boris.api.ackMessages).toHaveBeenCalledWith(idsOf(boris.inbox));
    expect(await boris.bodies()).toEqual(["hello"]);
  });

  it("holds up nothing behind it while the server has not answered its acknowledgement", async () => {
    const { anna, boris } = await annaAndBoris();
    for (const body of ["pushed", "behind it"]) await anna.write(body);
    const answer = holdNextCall(boris.channel.ack);
    const completed = vi.fn();
    const push = boris.protocol.ingestFromPush(boris.inbox[0]!).then(completed);
    boris.protocol.onMessage(boris.inbox[1]!);
    await until(async () => expect(await boris.bodies()).toEqual(["pushed", "behind it"]));
    // The second message is already stored while the push still waits for the answer to its
    // acknowledgement: the wait belongs to the push alone and must not block the queue.
    expect(completed).not.toHaveBeenCalled();
    answer.proceed();
    await push;
  });

  it("counts among what has arrived", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("hello");
    // Deliberately not awaited: finishArrived itself has to wait until the pushed message is
    // stored.
    void boris.protocol.ingestFromPush(boris.inbox[0]!);
    expect(await boris.protocol.finishArrived()).toBe(true);
    expect(await boris.bodies()).toEqual(["hello"]);
  });

  it("that overtakes its room key is left for the socket", async () => {
    const { anna, boris } = await annaAndBoris();
    await anna.write("hello", GROUP);
    // Index 1 is the message without its key. It leaves neither a row nor an acknowledgement, so
    // the socket can bring it again behind the key, and then it opens.
    expect(await boris.protocol.ingestFromPush(boris.inbox[1]!)).toEqual({ kind: "undecryptable" });
    expect([await boris.rows(GROUP), boris.acked()]).toEqual([[], []]);
    await boris.receive();
    expect(await boris.bodies(GROUP)).toEqual(["hello"]);
  });
});

it("the end of the backlog sends the acknowledgements without waiting for their timer", async () => {
  const { anna, boris } = await annaAndBoris();
  await anna.write("hello");
  boris.protocol.onMessage(boris.inbox[0]!);
  boris.protocol.onDrainComplete();
  // The clock is not moved, so a timer could not have sent these.
  await until(() => expect(boris.acked()).toEqual(idsOf(boris.inbox)));
});
