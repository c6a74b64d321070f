/*
 * Puts a participant who does not keep to the app's behaviour among people who use it, and checks
 * that their messages still arrive and that reports judge them fairly. That participant is either
 * a bare wire client, which calls the server and its hub directly, or an app instance that sends
 * handmade envelopes and has a method replaced. Wire clients become contacts through befriend,
 * whose conversation id the tests then use. Irregular traffic is sent first and an ordinary
 * message follows, whose arrival is the proof.
 */
import { expect, it } from "vitest";
import { uuid } from "../../src/platform/random";
import {
  backendForMessengers,
  directChat,
  expectBodies,
  type Messenger,
  newUser,
  soon,
} from "../support/messengers";
import { keyNamed, type Person, signUp } from "../support/wireClient";

// An ordinary account whose client does as it likes, among people with the app.

const backend = backendForMessengers();

/**
 * The request must exist before the app can accept it, and the chat is resolved after that. The id
 * returned comes from the app user's side and serves both.
 */
async function befriend(mallory: Person, { app, userId }: Messenger): Promise<string> {
  await mallory.call("contacts.addContact", { id: { type: "inputUser", userId } });
  await app.contactActions.accept(mallory.userId);
  return app.resolveDirectConversation(mallory.userId);
}

it("nobody gets a friend's messages dropped by passing off the reader's keys as their own", async () => {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  const mallory = await signUp(backend, "mallory");
  const [withAnna, withBoris] = [await befriend(mallory, anna), await befriend(mallory, boris)];
  const chat = await directChat(anna, boris);
  const { bundles } = await mallory.call("e2ee.claimKeys", { devices: [boris] });
  // Publishes the keys claimed from Boris's phone under Mallory's account. A bundle may come
  // without a one-time key, in which case an empty list is sent.
  for (const { oneTimeKey, ...keys } of bundles) {
    const oneTimeKeys = oneTimeKey ? [{ keyId: "1", ...oneTimeKey }] : [];
    // A refusal is ignored, since the test is about what Boris can read afterwards, whether or not
    // the server accepts the keys.
    await mallory.call("e2ee.publishKeys", { ...keys, oneTimeKeys }).catch(() => undefined);
  }

  const hub = await mallory.connect();
  await anna.write(withAnna, "for Mallory");
  // What Anna encrypted for Mallory is passed on to Boris unchanged, labelled as a room key for
  // his device.
  for (const { encryptedPayload } of (await hub.heard()).envelopes) {
    const { identityKey = "" } = bundles[0] ?? {};
    const { userId, deviceId } = boris;
    const keys = [{ userId, deviceId, identityKey, encryptedPayload }];
    await hub.invoke("SendRoomKeys", { conversationId: withBoris, keys });
  }
  // Written after the forwarding, so it has to open in whatever state that left on Boris's phone.
  await anna.write(chat, "for Boris");
  await expectBodies(chat, ["for Boris"], boris);
});

it("nobody silences a member of a group by a phone that bears the same id", async () => {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  // Mallory's phone gets Anna's device id. Anything that told phones apart by that id alone would
  // confuse the two members.
  const mallory = await signUp(backend, "mallory", anna.deviceId);
  await mallory.publishKeys();
  const withMallory = await befriend(mallory, anna);
  await directChat(anna, boris);
  const group = await anna.app.groupActions.create(uuid(), "Group", [boris.userId, mallory.userId]);

  await anna.write(group, "for all");
  await expectBodies(group, ["for all"], boris);
  await anna.write(withMallory, "for Mallory");
  const { envelopes } = await (await mallory.connect()).heard();
  // The one text written to the group accounts for two envelopes, and the direct message for the
  // third.
  expect(envelopes.map(({ conversationId }) => conversationId)).toEqual([group, group, withMallory]);
});

it("nobody makes a forger of a reader who reports what the phone shows", async () => {
  const [mallory, boris] = [await newUser(backend, "mallory"), await newUser(backend, "borislav")];
  const chat = await directChat(mallory, boris);
  // The conversationId inside the envelope can differ from the chat it is sent to, which is how
  // the "moved" text claims to belong elsewhere.
  const send = (kind: string, members: object, conversationId = chat) => {
    const envelope = JSON.stringify({ v: 1, kind, conversationId, ...members });
    return mallory.app.sendPreparedEnvelope(chat, boris.userId, "no-row", envelope);
  };
  await mallory.write(chat, "hello");
  await mallory.write(chat, "good evening");
  const { msgId: targetMsgId } = await boris.find(chat, "hello");

  // The name starts with a right-to-left override and the address below has spaces around it, so
  // the text shown may differ from the text sent. Both must still be judged genuine.
  const card = { displayName: "\u202eBob", phones: ["1"] };
  const location = { lat: 1, lon: 2, address: "  somewhere  " };
  // None of the six envelopes from here to "moved" gets its own text into the report. The expected
  // list has a single notice of rejection for them, and "hello" remains unedited.
  await send("edit", { targetMsgId, clientMsgId: "another", body: "a threat" });
  await send("text", { clientMsgId: "", targetMsgId: "another", body: "a threat" });
  await send("contact", { clientMsgId: "contact", ...card, body: "kind words" });
  await send("sticker", { clientMsgId: "sticker", sticker: { pack: "p", id: "1" }, body: "kind words" });
  await send("location", { clientMsgId: "location", location, body: "kind words" });
  await send("text", { clientMsgId: "moved", body: "kind words" }, "another chat");
  await send("contact", { clientMsgId: "trimmed contact", ...card });
  await send("location", { clientMsgId: "trimmed place", location });

  // The first copy of this edit cannot be opened. The one that is sent again has no proof.
  const { encryptForUsers } = mallory.app.e2ee;
  mallory.app.e2ee.encryptForUsers = async (...args) => {
    // Restored before the first call does its work, so one copy is spoiled and the next attempt
    // encrypts normally.
    mallory.app.e2ee.encryptForUsers = encryptForUsers;
    return (await encryptForUsers(...args)).map((copy) => ({ ...copy, encryptedPayload: "noise" }));
  };
  await mallory.edit(chat, "good evening", "a late threat");

  await boris.find(chat, "a late threat");
  const thread = await boris.messages(chat);
  await boris.app.reportActions.reportMessages({ conversationId: chat, selected: thread, thread }, "abuse");
  // Without a report the default leaves peer undefined, and the comparison fails on an empty list
  // instead of on a missing property.
  const [{ peer } = { peer: undefined }] = await backend.reports();
  const messages = peer?.type === "inputReportMessages" ? peer.messages : [];
  // Entries without text are listed by their msgId, hence "trimmed contact" and "trimmed place".
  expect(messages.map(({ msgId, text, verdict }) => [text ?? msgId, verdict])).toEqual([
    ["hello", "genuine"],
    ["a late threat", "unchecked"],
    [expect.stringContaining("отклонено"), "unchecked"],
    ["trimmed contact", "genuine"],
    ["trimmed place", "genuine"],
  ]);
});

it("what nobody can open makes a phone ask for a few keys at a time, and holds up no message", async () => {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  const mallory = await signUp(backend, "mallory");
  await mallory.publishKeys();
  await befriend(mallory, anna);
  await directChat(anna, boris);
  const group = await anna.app.groupActions.create(uuid(), "Group", [boris.userId, mallory.userId]);
  await anna.write(group, "first");
  await boris.find(group, "first");

  const hub = await mallory.connect();
  const keys = await Promise.all(
    [anna, boris].map(async ({ userId, deviceId }) => {
      const { devices } = await mallory.call("e2ee.getDevices", { userId: { type: "inputUser", userId } });
      return { userId, deviceId, identityKey: devices[0]!.identityKey, encryptedPayload: "noise" };
    }),
  );
  await hub.invoke("SendRoomKeys", { conversationId: group, keys, megolmSessionId: "held" });
  // Outside, every message names the session "held", for which keys were handed out. Inside, the
  // payloads name 300 different sessions, "0" to "299", that no phone has a key for.
  const flood = Array.from({ length: 300 }, (_, n) => {
    const payload = { algorithm: "megolm.v1", senderKey: keyNamed("mallory"), sessionId: `${n}`, body: "" };
    return hub.invoke("SendMessage", {
      conversationId: group,
      envelopeKind: "megolm_message",
      encryptedPayload: JSON.stringify(payload),
      megolmSessionId: "held",
      service: true,
    });
  });
  await Promise.all(flood);
  const requestsOf = async ({ userId }: Messenger) =>
    (await hub.heard()).envelopes.filter(
      ({ senderId, envelopeKind }) => senderId === userId && envelopeKind === "olm_room_key",
    );
  // At least one request must have come, or the upper limit at the end would be met by a phone
  // that asks for nothing. That limit of 25 is far below one request for each of the 300 sessions.
  await soon(async () => expect(await requestsOf(boris)).not.toEqual([]));
  await anna.write(group, "second");
  await expectBodies(group, ["first", "second"], boris);
  // On a slow machine it may have had several turns by now.
  expect((await requestsOf(boris)).length).toBeLessThanOrEqual(25);
});
