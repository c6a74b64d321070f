/*
 * Tests the chat's realtime channel against a real test backend: delivery and acknowledgement,
 * refusals, lost connections, a change of origin, the update gate and an expired token. startAnna
 * builds a phone that is signed up but whose channel is not started, so that a test can first
 * change the network or the backend and then call start. The other person speaks to the backend
 * directly through the wire client. Reconnecting takes its own time, so its results are polled and
 * not read at once.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { TransportEnvelope } from "../src/wire/hub";
import { startPhone, stopPhones } from "./support/phone";
import { signUp } from "./support/signIn";
import { backendPerTest, keyNamed, signedKeys, signUp as signUpOnTheWire } from "./support/wireClient";

const PRIMARY = "https://api.zuna.test";
const FALLBACK = "https://spare.zuna.test";

const backend = backendPerTest();
const eventually = (check: () => unknown) => vi.waitFor(check, { timeout: 15_000 });
/**
 * Set by startAnna and called after each test; it is undefined until the first channel exists.
 */
let stopChannel: (() => Promise<void>) | undefined;

beforeEach(() => {
  // The spies keep the output quiet and also record the calls, which lets a test show that no
  // error was logged.
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  vi.spyOn(console, "error").mockImplementation(() => undefined);
});
afterEach(async () => {
  // The channel is stopped before the phones, so it does not go on reconnecting from a phone that
  // is gone.
  await stopChannel?.();
  stopPhones();
  vi.restoreAllMocks();
});

/** Anna's phone with the chat's channel, not yet started. */
async function startAnna() {
  const app = await startPhone(crypto.randomUUID(), {
    build: { API_BASE_URL: PRIMARY, API_FALLBACK_URLS: FALLBACK },
    load: async () => ({
      ...(await import("../src/engine/chatApi")),
      ...(await import("../src/engine/hub/chatChannel")),
      ...(await import("../src/engine/hub/hubErrors")),
      ...(await import("../src/engine/notParticipant")),
      ...(await import("../src/session/config/updateStore")),
      ...(await import("../src/session/transport/tokenStorage")),
    }),
  });
  // Both addresses lead to the same backend, so an account made through one is also known through
  // the other.
  for (const origin of [PRIMARY, FALLBACK]) app.testPlatform.network.route(origin, backend.origin);
  const userId = await signUp(app, backend, "annushka");
  const heard = {
    onMessage: vi.fn<(envelope: TransportEnvelope) => void>(),
    onDrainComplete: vi.fn(),
    onRealtimeEvent: vi.fn(),
    onConnected: vi.fn(),
  };
  const channel = app.createChatChannel(heard);
  stopChannel = channel.stop;
  return { ...app, ...heard, userId, channel };
}

it("carries envelopes and signals, and after a cut brings again what was not acknowledged", async () => {
  const anna = await startAnna();
  const boris = await signUpOnTheWire(backend, "borisych");
  const asInput = { type: "inputUser", userId: anna.userId } as const;
  // The two become contacts and publish their keys before the conversation is resolved and
  // anything is sent.
  await boris.call("contacts.addContact", { id: asInput });
  await anna.apiTransport.post("/api/contacts.acceptContact", { id: boris.asInput });
  await anna.apiTransport.post("/api/e2ee.publishKeys", signedKeys("anna"));
  await boris.publishKeys();
  const { conversationId } = (await anna.chatApi.resolveDirect(boris.userId)).data;
  const toAnna = {
    userId: anna.userId,
    deviceId: await anna.getOrCreateDeviceId(),
    identityKey: keyNamed("anna"),
  };
  const hisHub = await boris.connect();

  await anna.channel.start();
  await anna.channel.watchConversation(conversationId);
  await anna.channel.send({
    conversationId,
    envelopeKind: "olm_message",
    payloads: [boris.payload("hello")],
  });
  expect((await hisHub.heard()).envelopes).toMatchObject([{ encryptedPayload: "hello" }]);

  const answer = (encryptedPayload: string) =>
    hisHub.invoke("SendMessage", {
      conversationId,
      envelopeKind: "olm_message",
      payloads: [{ ...toAnna, encryptedPayload }],
    });
  const { messageId } = await answer("first");
  await answer("second");
  await hisHub.invoke("SetTyping", { conversationId, action: "typing" });
  // Only "first" is acknowledged. "second" stays open on purpose, so that the backend has
  // something to bring again after the cut.
  await anna.channel.ack([messageId]);
  expect(anna.onRealtimeEvent).toHaveBeenCalledWith(expect.objectContaining({ type: "userTyping" }));

  await backend.cutHub({ userId: anna.userId });
  // The first drain belongs to the start and the second to the connection after the cut, so two
  // calls mean that the redelivery is complete.
  await eventually(() => expect(anna.onDrainComplete).toHaveBeenCalledTimes(2));
  const texts = anna.onMessage.mock.calls.map(([envelope]) => envelope.encryptedPayload);
  // "second" comes twice, once live and once after the cut, while the acknowledged "first" is not
  // repeated.
  expect(texts).toEqual(["first", "second", "second"]);
  await eventually(() => expect(anna.onConnected).toHaveBeenCalledTimes(2));
});

it("tells a refusal from a connection that was lost during the call", async () => {
  const { channel, isHubDisconnected, isNotParticipantError } = await startAnna();
  await channel.start();
  // The catch turns the rejection into a value, so that both predicates can judge the same error.
  const refused = await channel.sendRoomKeys("nowhere", []).catch((error) => error);
  expect([isNotParticipantError(refused), isHubDisconnected(refused)]).toEqual([true, false]);

  // Calls follow one another without a gap, so that the cut meets one on its way.
  const callUntilCut = async (): Promise<unknown> => channel.ack([]).then(callUntilCut, (error) => error);
  // The chain of calls ends with the first error, which becomes the result. If the cut never broke
  // a call, the chain would go on until the test ran out of time.
  const [lost] = await Promise.all([callUntilCut(), backend.cutHub()]);
  expect(lost).toSatisfy(isHubDisconnected);
});

it("moves to another origin when its own is out of reach", async () => {
  const { channel, testPlatform, getApiBaseUrl } = await startAnna();
  // The route is taken away after startAnna, because the sign-up itself still went through the
  // primary address.
  testPlatform.network.route(PRIMARY, null);
  await channel.start();
  await eventually(() => expect(channel.isConnected()).toBe(true));
  expect(getApiBaseUrl()).toBe(FALLBACK);
  expect(console.error).not.toHaveBeenCalled();
});

it("shows the update gate to a build that is refused, and connects as soon as it is lifted", async () => {
  const { channel, useUpdateStore, getApiBaseUrl } = await startAnna();
  const gate = useUpdateStore.getState;
  await backend.control("config", { refuseBelow: 1_000_000 });
  await channel.start();
  expect(gate().upgradeSignal).not.toBeNull();
  // A refusal is an answer and not an outage, so the channel must not move to the fallback,
  // although that one could be reached.
  expect(getApiBaseUrl()).toBe(PRIMARY);

  await backend.control("config", { refuseBelow: 0 });
  // The signal is cleared with the epoch it has now, and the channel then connects without a
  // second call to start.
  gate().clearUpgradeSignal(gate().upgradeEpoch);
  await eventually(() => expect(channel.isConnected()).toBe(true));
});

it("comes back after a cut when the phone's clock is behind, and its token has expired unnoticed", async () => {
  const { channel, readAccessToken } = await startAnna();
  await channel.start();
  const before = await readAccessToken();
  // The backend's clock goes one hour ahead while the phone's stays, so the phone has no sign of
  // its own that the token is too old.
  await backend.shiftClock(60 * 60_000);
  await backend.cutHub();
  // The loss is awaited first; otherwise the next check could pass on the old connection, before
  // the cut was noticed.
  await eventually(() => expect(channel.isConnected()).toBe(false));
  await eventually(() => expect(channel.isConnected()).toBe(true));
  expect(await readAccessToken()).not.toBe(before);
});
