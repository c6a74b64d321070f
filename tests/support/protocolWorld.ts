/*
 * Each call of `addDevice` wires one chat protocol to the key server, conversations and inboxes of
 * its world. What a device sends lands in the inboxes of the devices it is meant for and stays
 * there until their `receive` hands it to the protocol, which decrypts, stores and acknowledges
 * it. Devices of one world share the message counter and the clock of `headOf`, so their envelopes
 * have one common order. Devices have to be added inside a running test, because each registers
 * its own stop with `onTestFinished`.
 */
import { afterEach, beforeEach, onTestFinished, vi } from "vitest";
import { createChatMemory } from "../../src/chatdata/store/chatMemory";
import { emptyChatMemoryState } from "../../src/chatdata/store/chatState";
import { type ChatWriter, createChatWriter } from "../../src/chatdata/writer/chatWriter";
import { HubDisconnectedError } from "../../src/engine/hub/hubErrors";
import { createChatProtocol } from "../../src/engine/protocol/chatProtocol";
import type { ChatProtocolDeps, ChatProtocolHooks, ProtocolChannel } from "../../src/engine/protocol/deps";
import type { IncomingResult } from "../../src/engine/protocol/receive/incomingResult";
import { ANSWER_WAIT_MS } from "../../src/engine/protocol/send/sendRows";
import { currentStay } from "../../src/session/account/stay";
import type { ConversationDetails, ListedConversation, Participant } from "../../src/wire/chat";
import type { TransportEnvelope } from "../../src/wire/hub";
import { openTestDb } from "./chatDatabase";
import { createKeyServer, type TestDevice } from "./keyServer";
import { later } from "./scriptedPhone";

// Chat protocols with real encryption, database, writer and store, around a hub that delivers nothing by
// itself: a test decides what each device receives, and when. Anna and Boris have the conversation DIRECT;
// with Clara they are in GROUP.

export const DIRECT = "direct";
export const GROUP = "group";

export type World = ReturnType<typeof createWorld>;
export type Device = Awaited<ReturnType<World["addDevice"]>>;

/** Stops the clock and silences the console for every test of the file. */
export function withStoppedClock(): void {
  beforeEach(() => {
    // Only these three are faked. `setImmediate` and `performance.now` stay real, and `until` and
    // `receive` depend on that to let pending work go on while the clock stands still.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
    vi.spyOn(console, "warn").mockImplementation(() => undefined);
    vi.spyOn(console, "log").mockImplementation(() => undefined);
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
}

/** Like `vi.waitFor`, but leaves the stopped clock alone. */
export async function until(check: () => unknown): Promise<void> {
  // Measured with `performance.now`, since `Date` may be stopped and the deadline would then never
  // come.
  const deadline = performance.now() + 15_000;
  for (;;) {
    // Gives the event loop a full turn before each try. A wait on `setTimeout` would hang here
    // while the clock is stopped.
    await new Promise(setImmediate);
    try {
      await check();
      return;
    } catch (error) {
      // Only a throw or a rejection means "not yet"; a check that returns false counts as passed.
      // At the deadline the last error goes to the test, so it shows which expectation was still
      // failing.
      if (performance.now() > deadline) throw error;
    }
  }
}

/**
 * The details come last and so can replace the empty message. `hubRefusal("blocked")` has the
 * message `HubException: {"type":"error","error":"blocked","message":""}`.
 */
export const hubRefusal = (error: string, details?: object) =>
  new Error(`HubException: ${JSON.stringify({ type: "error", error, message: "", ...details })}`);

/** For a call at which the line breaks, to come back only when a message has been given up. */
export async function loseLine(): Promise<never> {
  // Moves the date without firing any timer that is due by then.
  vi.setSystemTime(Date.now() + ANSWER_WAIT_MS);
  throw new HubDisconnectedError();
}

export const answerOf = <Data>(data: Data) => ({ status: 200, headers: {}, data });

/** The next call of the mock waits: `proceed` lets it run as usual, `fail` refuses it. */
export function holdNextCall<Args extends unknown[], Result>(mock: {
  getMockImplementation(): ((...args: Args) => Promise<Result>) | undefined;
  mockImplementationOnce(run: (...args: Args) => Promise<Result>): unknown;
}) {
  // Read before the one-time implementation is queued, so that `proceed` runs what the mock did
  // until now. The mock must therefore have an implementation already.
  const usual = mock.getMockImplementation()!;
  const called = later();
  const gate = later<Error | undefined>();
  mock.mockImplementationOnce(async (...args) => {
    called.resolve();
    const refusal = await gate.promise;
    if (refusal) throw refusal;
    return usual(...args);
  });
  // `called` resolves once the call has arrived, so a test can act while it hangs. `fail` passes
  // its error through the gate as a value, and it is thrown only inside the held call, so the gate
  // itself never rejects.
  return { called: called.promise, proceed: () => gate.resolve(undefined), fail: gate.resolve };
}

export function createWorld() {
  const keys = createKeyServer();
  // By device id. Each array is the very one its device empties in `receive`, so it has to be
  // changed in place and never replaced.
  const inboxes = new Map<string, TransportEnvelope[]>();
  const since = (userId: string): Participant => ({
    userId,
    role: "member",
    joinedAt: "2020-01-01T00:00:00Z",
  });
  // This array is both returned to the test and put into each answer about GROUP, so a change made
  // in place shows up the next time a device fetches the group.
  const participants = ["anna", "boris", "clara"].map(since);
  const engines: TestDevice[] = [];
  let sequence = 0;
  let latestAt = 0;

  // Every id other than GROUP is answered as a direct chat. The peer depends on who asks: Anna
  // gets Boris, and anybody else gets Anna.
  function detailsOf(id: string, userId: string): ConversationDetails {
    const common = { id, avatarId: null, closed: false, users: [] };
    if (id === GROUP)
      return { ...common, conversationType: "group", peerUserId: null, title: "Trio", participants };
    const peerUserId = userId === "anna" ? "boris" : "anna";
    return { ...common, conversationType: "direct", peerUserId, title: null, participants: [] };
  }

  function headOf(from: TestDevice, conversationId: string) {
    // Keeps times strictly rising even when the clock stands still: three envelopes at 5000 get
    // 5000, 5001 and 5002. Once the clock is at 9000, the next one gets 9000.
    latestAt = Math.max(latestAt + 1, Date.now());
    return {
      id: `s${++sequence}`,
      conversationId,
      conversationType: conversationId === GROUP ? "group" : "direct",
      senderId: from.userId,
      senderDeviceId: from.deviceId,
      createdAt: new Date(latestAt).toISOString(),
    } as const;
  }

  // The sender's identity comes from the device the channel was made for, not from the request.
  function channelOf(from: TestDevice) {
    return {
      isConnected: vi.fn(() => true),
      keepOpen: () => () => undefined,
      ack: vi.fn<ProtocolChannel["ack"]>(async () => undefined),
      send: vi.fn<ProtocolChannel["send"]>(async (request) => {
        const { conversationId, envelopeKind, service, frankingCommitment } = request;
        // Made once per send, so all copies of a message, and the answer to the sender, carry the
        // same id and time.
        const head = {
          ...headOf(from, conversationId),
          envelopeKind,
          service,
          frankingCommitment,
          frankingTag: "tag",
        };
        // An `olm_message` brings a payload for each device it addresses. Any other kind has a
        // single payload, which goes to every device of the world but the sending one, whoever
        // belongs to the conversation.
        const copies =
          request.envelopeKind === "olm_message"
            ? request.payloads
            : [...inboxes.keys()]
                .filter((id) => id !== from.deviceId)
                .map((deviceId) => ({ ...request, deviceId }));
        for (const { deviceId, encryptedPayload } of copies)
          inboxes.get(deviceId)?.push({ ...head, encryptedPayload });
        return { messageId: head.id, createdAt: head.createdAt };
      }),
      whenConnected: async () => {},
      ping: vi.fn<ProtocolChannel["ping"]>(async () => undefined),
      sendRoomKeys: vi.fn<ProtocolChannel["sendRoomKeys"]>(async (conversationId, roomKeys) => {
        // Unlike the copies of a message, each room key is an envelope with an id and time of its
        // own. Keys for a device without an inbox are dropped.
        for (const { deviceId, encryptedPayload } of roomKeys) {
          inboxes
            .get(deviceId)
            ?.push({ ...headOf(from, conversationId), envelopeKind: "olm_room_key", encryptedPayload });
        }
      }),
    };
  }

  /** A started device that knows both conversations, and of which the other devices have heard. */
  async function addDevice(userId: string, deviceId?: string) {
    const e2ee = await keys.addDevice(userId, deviceId);
    // Comes after the key server has learned of the new device, so that the list fetched by the
    // earlier ones includes it.
    for (const other of engines) await other.devicesOf(userId, { force: true });
    engines.push(e2ee);
    const { db, writer, store, actions } = await openHistory();
    const inbox: TransportEnvelope[] = [];
    inboxes.set(e2ee.deviceId, inbox);
    const channel = channelOf(e2ee);
    // Read anew on each call, so a test can change the user or the build of a running device by
    // writing to `session`.
    const session = { userId, build: "1" };
    const results: IncomingResult[] = [];
    const hooks = recordingHooks(results);
    // Tests get these bare mocks, while the protocol gets the wrapped calls below. Replacing an
    // implementation therefore leaves the sign-out behaviour in place.
    const api = {
      getConversation: vi.fn(async (id: string) => answerOf(detailsOf(id, userId))),
      getConversations: vi.fn(async () => answerOf({ conversations: [] as ListedConversation[], users: [] })),
      ackMessages: vi.fn(async (_ids: string[]) => answerOf({})),
    };
    const sink = {
      pendingIncoming: actions.setPendingIncoming,
      e2eeState: actions.setE2eeState,
      storageAdvice: actions.setStorageAdvice,
      placeholder: vi.fn(),
      typingClearFrom: vi.fn(),
      usersSeen: vi.fn(),
      conversationsListed: vi.fn(),
    };
    const state: ChatProtocolDeps["state"] = {
      myUserId: () => session.userId,
      myDeviceId: async () => e2ee.deviceId,
      conversations: () => store.conversations,
      conversation: (id) => store.conversations[id],
      ensureHydrated: actions.hydrate,
      ensureThreadLoaded: actions.hydrateConversation,
    };
    const appBuild = () => session.build;
    const protocol = createChatProtocol({
      db,
      writer,
      sink,
      state,
      // As the real transport does, these fail when the user signs out before the answer.
      api: {
        getConversation: (id) => currentStay().within(api.getConversation(id)),
        getConversations: () => currentStay().within(api.getConversations()),
        ackMessages: (ids) => currentStay().within(api.ackMessages(ids)),
      },
      e2ee,
      hooks,
      appBuild,
      now: Date.now,
    });
    await protocol.fetchConversation(DIRECT);
    await protocol.fetchConversation(GROUP);
    // Forgets the two fetches of the setup, so a test counts only calls made after it, but keeps
    // the implementation.
    api.getConversation.mockClear();
    protocol.start(channel);
    onTestFinished(protocol.stop);

    const rows = (conversationId = DIRECT) => db.getRecentMessages(conversationId, 1000);
    return {
      ...{ protocol, db, writer, store, e2ee, channel, api, sink, hooks, session, inbox, rows },

      write: (body: string, conversationId = DIRECT) =>
        protocol.sendTextMessage(conversationId, state.conversation(conversationId)?.peerUserId, { body }),

      /** Hands envelopes over as the socket does, and completes when they are stored and acknowledged. */
      async receive(envelopes = inbox.splice(0)) {
        // Results are only ever appended, so the new ones start here. With 3 results so far and 2
        // envelopes, the wait ends at 5 and the last 2 are returned.
        const first = results.length;
        for (const envelope of envelopes) protocol.onMessage(envelope);
        await until(() => {
          if (results.length < first + envelopes.length) throw new Error("envelopes are still being handled");
        });
        // A reported result need not be written yet. The writer finishes first, then one turn of
        // the event loop lets whatever waited for it run, and only then are the acknowledgements
        // flushed.
        await writer.idle();
        await new Promise(setImmediate);
        await protocol.flushAcks();
        return results.slice(first);
      },

      bodies: async (conversationId = DIRECT) => (await rows(conversationId)).map(({ body }) => body),
      statuses: async (conversationId = DIRECT) => (await rows(conversationId)).map(({ status }) => status),
      // Joins both ways of acknowledging, the hub's ids before those of the API, so the order is
      // not that of time. An id acknowledged twice appears twice.
      acked: () => [...channel.ack.mock.calls, ...api.ackMessages.mock.calls].flatMap(([ids]) => ids),
    };
  }

  return { addDevice, participants };
}

export async function annaAndBoris() {
  const world = createWorld();
  // Anna is added first, and adding Boris makes her fetch his devices, so either can write to the
  // other at once.
  return { world, anna: await world.addDevice("anna"), boris: await world.addDevice("boris") };
}

async function openHistory() {
  const { db } = await openTestDb();
  const store = emptyChatMemoryState();
  // Writer and memory need each other. The sink is looked up only when used, because `memory` does
  // not exist until the next statement has run.
  const writer: ChatWriter = createChatWriter({ db: async () => db, sink: () => memory.sink });
  const memory = createChatMemory({
    get: () => store,
    // Changes the one `store` object instead of replacing it, so the references held by the
    // protocol's state and by tests stay current.
    set: (change) => Object.assign(store, change),
    reads: db,
    writer,
  });
  await memory.actions.hydrate();
  return { db, writer, store, actions: memory.actions };
}

function recordingHooks(results: IncomingResult[]) {
  return {
    // `receive` counts these entries to know when its envelopes have been handled; without them it
    // would wait until its deadline.
    incomingIngested: (_: unknown, result: IncomingResult) => void results.push(result),
    groupCallChanged: vi.fn(),
    incomingMedia: vi.fn(),
    stickerEmoji: () => "🐱",
    outgoingSent: vi.fn(),
    reactionTakenBack: vi.fn(),
    restricted: vi.fn(),
    deleteOwnMedia: vi.fn(async () => undefined),
    retryMedia: vi.fn(async () => false),
    liveLocation: {
      acceptStartKey: vi.fn(async () => undefined),
      acceptRequestedKey: vi.fn(async () => true),
      answerKeyRequest: vi.fn(async () => undefined),
      rememberKeyIfEmpty: vi.fn(async () => undefined),
      keyFor: vi.fn(async (): Promise<string | undefined> => undefined),
    },
  } satisfies ChatProtocolHooks;
}
