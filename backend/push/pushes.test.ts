/*
 * Drives a running backend through its wire calls and checks what a phone gets on its /push
 * socket: which pushes wait, in what order, how many at once and whether silently. Alice and boris
 * sign up anew for each test, and boris's device registers the one token, so what others do to him
 * fills that token's queue. A test first causes pushes, then opens sockets with listen() and reads
 * them with frames(). Time passes by shifting the backend's clock.
 */
import { once } from "node:events";
import { beforeEach, describe, expect, it, onTestFinished } from "vitest";
import { WebSocket } from "ws";
import {
  backendPerTest,
  befriend,
  type Hub,
  type Person,
  refreshed,
  signUp,
} from "../../tests/support/wireClient";
import { HOUR_MS, SECOND_MS } from "../core/time";
import { MAX_UNACKNOWLEDGED } from "./pushSocket";

/**
 * Shared by everybody who registers. Claiming it takes it from the device that had it and starts
 * an empty queue, so only the last one to register is pushed to.
 */
const TOKEN = "push-token";
const backend = backendPerTest();
let alice: Person;
let boris: Person;

const register = ({ call, deviceId }: Person) =>
  call("account.registerDevice", {
    deviceId,
    push: { type: "pushFcm", token: TOKEN },
    voipPushToken: null,
    platform: "Android",
    deviceName: "Phone",
    appVersion: "1.0",
    pushDiagnostics: null,
  });

/** `frames` gives what has come so far: the pong arrives behind it. */
async function listen() {
  const socket = new WebSocket(`${backend.origin.replace("http", "ws")}/push?token=${TOKEN}`);
  // frames() hands out this one growing array, not a copy, so a later result still holds the
  // earlier frames of the same socket.
  const received: { id: string; data: Record<string, string> }[] = [];
  // Attached before the socket opens, so that pushes sent right upon opening are not missed.
  socket.on("message", (frame) => received.push(JSON.parse(frame.toString())));
  onTestFinished(() => socket.terminate());
  await once(socket, "open");
  async function frames() {
    socket.ping();
    await once(socket, "pong");
    return received;
  }
  return { frames, acknowledge: (ack: string) => socket.send(JSON.stringify({ ack })) };
}

beforeEach(async () => {
  [alice, boris] = await Promise.all([signUp(backend, "alice"), signUp(backend, "boris")]);
  await register(boris);
});

it("repeats a push until it is acknowledged", async () => {
  await alice.call("contacts.addContact", { id: boris.asInput });
  const [push] = await (await listen()).frames();
  expect(push?.data).toMatchObject({ type: "contact_invite", senderName: "alice" });

  const again = await listen();
  expect(await again.frames()).toEqual([push]);
  again.acknowledge(push!.id);
  // The pong shows that the acknowledgement, sent before the ping, has arrived. Without this wait
  // the third socket could still be handed the push.
  await again.frames();
  expect(await (await listen()).frames()).toEqual([]);
});

it("hands over a night's messages in order, as fast as they are acknowledged, and a ringing call before them", async () => {
  await Promise.all([befriend(alice, boris), boris.publishKeys()]);
  const chat = await alice.call("chat.resolveDirect", { userId: boris.asInput });
  const hub = await alice.connect();
  // Sends one message more than may be on the way unacknowledged, numbered from 0 to
  // MAX_UNACKNOWLEDGED.
  for (let n = 0; n <= MAX_UNACKNOWLEDGED; n++) {
    await hub.invoke("SendMessage", {
      ...chat,
      envelopeKind: "olm_message",
      payloads: [boris.payload(`${n}`)],
    });
  }
  // Messages wait for 14 days, pushes of other types for one hour. The call is therefore requested
  // after the shift, or it would have expired.
  await backend.shiftClock(23 * HOUR_MS);
  const caller = await refreshed(backend, alice);
  await caller.call("phone.requestCall", { userId: boris.asInput, randomId: "1", video: false });

  const phone = await listen();
  const [call, first] = await phone.frames();
  expect(call?.data.type).toBe("incoming_call");
  // The call comes on top of the limit, and the last message is held back until one is
  // acknowledged.
  expect(await phone.frames()).toHaveLength(1 + MAX_UNACKNOWLEDGED);
  phone.acknowledge(first!.id);
  const payloads = (await phone.frames()).slice(1).map(({ data }) => Number(data.encryptedPayload));
  expect(payloads).toEqual([...Array(MAX_UNACKNOWLEDGED + 1).keys()]);
  // Each further position would have the phone read its log once more.
  expect(new Set((await phone.frames()).map(({ data }) => data.pts)).size).toBe(1);
});

// The table is built before beforeEach has set boris, so the steps are functions that read him
// later.
it.each([
  ["signs out", () => boris.call("auth.logOut")],
  ["loses the token to another user", async () => register(await signUp(backend, "carol"))],
])("delivers nothing to a phone whose user %s", async (_, leave) => {
  // One invite is queued before he leaves and one is caused afterwards: the first must be dropped
  // from the queue, the second must not enter it.
  await alice.call("contacts.addContact", { id: boris.asInput });
  await leave();
  await (await signUp(backend, "daria")).call("contacts.addContact", { id: boris.asInput });
  expect(await (await listen()).frames()).toEqual([]);
});

it("pushes a message as text only, silently when muted, and not when the sender says so", async () => {
  await Promise.all([befriend(alice, boris), boris.publishKeys()]);
  const chat = await alice.call("chat.resolveDirect", { userId: boris.asInput });
  await boris.call("chat.updateNotifySettings", { ...chat, muteUntil: "2100-01-01T00:00:00.000Z" });
  const hub = await alice.connect();
  const send = (text: string, pushTo?: string[]) =>
    hub.invoke("SendMessage", {
      ...chat,
      envelopeKind: "olm_message",
      payloads: [boris.payload(text)],
      pushTo,
    });
  const { messageId, createdAt } = await send("pushed");
  await send("not pushed", []);

  const [{ data } = { data: {} }] = await backend.pushes(TOKEN);
  expect(data).toMatchObject({
    messageId,
    encryptedPayload: "pushed",
    createdAt: `${Date.parse(createdAt)}`,
    silent: "1",
  });
  expect(new Set(Object.values(data).map((value) => typeof value))).toEqual(new Set(["string"]));
});

describe("a message that has waited comes silently once its receiver", () => {
  // Opens a new socket each time and acknowledges nothing, so each result covers the messages that
  // still wait, oldest first.
  const silentOnes = async () => {
    const pushes = (await (await listen()).frames()).filter(({ data }) => data.type === "chat_message");
    return pushes.map(({ data }) => data.silent === "1");
  };
  let hub: Hub;

  beforeEach(async () => {
    await Promise.all([befriend(alice, boris), boris.publishKeys()]);
    hub = await alice.connect();
  });

  it("has read it or deleted its chat, which may have come back", async () => {
    const chat = await alice.call("chat.resolveDirect", { userId: boris.asInput });
    const send = () =>
      hub.invoke("SendMessage", { ...chat, envelopeKind: "olm_message", payloads: [boris.payload("hi")] });
    const { createdAt } = await send();
    await send();
    // Reads up to the first message's time only: that one turns silent while the second still
    // sounds, though both were queued alike.
    await boris.call("chat.readHistory", { ...chat, maxDate: createdAt });
    expect(await silentOnes()).toEqual([true, false]);
    await boris.call("chat.deleteConversation", { ...chat, revoke: false });
    await send();
    expect(await silentOnes()).toEqual([true, true, false]);
  });

  it("has left its group, and may be back", async () => {
    const userIds = [boris.asInput];
    const { conversationId } = await alice.call("chat.createGroup", {
      randomId: "1",
      title: "Walks",
      userIds,
    });
    const key = { conversationId, megolmSessionId: "session" };
    await hub.invoke("SendRoomKeys", { ...key, keys: [boris.payload("key")] });
    const send = () =>
      hub.invoke("SendMessage", { ...key, envelopeKind: "megolm_message", encryptedPayload: "hi" });
    await send();
    expect(await silentOnes()).toEqual([false]);
    // Boris removes himself here. Being added again does not make the old message sound: its mark
    // stays true, and only the newer one gives false.
    await boris.call("chat.deleteParticipants", { conversationId, userIds });
    expect(await silentOnes()).toEqual([true]);
    await alice.call("chat.addParticipants", { conversationId, userIds });
    await send();
    expect(await silentOnes()).toEqual([true, false]);
  });
});

it("holds the test push back until its time, across a restart", async () => {
  await boris.call("account.sendTestPush");
  await backend.restart();
  // The push already waits, but its time is ten seconds off. The restart must lose neither the
  // push nor that time.
  expect(await (await listen()).frames()).toEqual([]);
  await backend.shiftClock(10 * SECOND_MS);
  expect(await (await listen()).frames()).toMatchObject([{ data: { type: "push_test" } }]);
});

it("refuses to register another device", async () => {
  await expect(register({ ...alice, deviceId: boris.deviceId })).rejects.toMatchObject({ status: 403 });
});
