/*
 * Runs the hub and the chat channel on top of it against scripted connections, a scripted device
 * and a fake clock. `startHub` loads the app and queues the connections. Each one enters
 * `attempts` when its start is called, so the list of their states shows both how often the hub
 * connected and what became of every attempt. Tests steer from three sides: the answer to a start,
 * the state of an open socket, and the device's app state or network. Time moves only through
 * `pass`, so delays can be checked to the millisecond.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { later, scriptedPhone } from "../../../tests/support/scriptedPhone";

type Listener = (...args: unknown[]) => void;

/** A connection whose start ends, and whose socket drops, when the test says so. */
function fakeConnection(starting: () => Promise<unknown>) {
  // Holds one listener for each name. The three lifecycle setters file theirs under the state that
  // they report, which is how `become` finds them; server events lie under their own names.
  const listeners: Record<string, Listener> = {};
  const listen = (name: string) => (listener: Listener) => {
    listeners[name] = listener;
  };
  const fake = {
    state: "Disconnected",
    invoke: vi.fn(async () => "answer"),
    on: (name: string, listener: Listener) => listen(name)(listener),
    onreconnecting: listen("Reconnecting"),
    onreconnected: listen("Connected"),
    onclose: listen("Disconnected"),
    // Success calls no listener, since `onreconnected` is for automatic reconnects only. A
    // rejected start passes its error on and leaves the state at Connecting.
    async start() {
      fake.state = "Connecting";
      await starting();
      fake.state = "Connected";
    },
    // A wanted stop reaches the `onclose` listener just as a drop does, so the code under test has
    // to tell the two apart.
    stop: async () => fake.become("Disconnected"),
    become(state: "Reconnecting" | "Connected" | "Disconnected") {
      fake.state = state;
      listeners[state]?.();
    },
  };
  return fake;
}

async function startHub() {
  const app = await scriptedPhone({
    load: async () => ({
      hub: await import("./appHub"),
      ...(await import("./chatChannel")),
      ...(await import("../../chatdata/connection/connectionStore")),
    }),
  });
  vi.useFakeTimers();
  const attempts: ReturnType<typeof fakeConnection>[] = [];
  // Read anew at every start, so `answerStartsWith` also changes the outcome for connections that
  // are already queued.
  const server = { answer: (): Promise<unknown> => Promise.resolve() };
  // Every attempt uses up a connection. The longest test here, the one on growing delays, takes
  // eight.
  for (let spare = 0; spare < 20; spare++) {
    const connection = fakeConnection(() => {
      attempts.push(connection);
      return server.answer();
    });
    app.testPlatform.hub.next(connection);
  }
  const onConnected = vi.fn();
  const unheard = () => undefined;
  const reportNetworkFailure = vi.fn(async () => false);
  app.setNetworkFailureReporter(reportNetworkFailure);
  return {
    ...app,
    attempts,
    onConnected,
    reportNetworkFailure,
    chat: app.createChatChannel({
      onConnected,
      onMessage: unheard,
      onDrainComplete: unheard,
      onRealtimeEvent: unheard,
    }),
    states: () => attempts.map(({ state }) => state),
    answerStartsWith(answer: () => Promise<unknown>) {
      server.answer = answer;
    },
  };
}

/**
 * Even with 0 ms this lets pending promise callbacks run, which is enough for work that waits for
 * no timer.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const failWith = (message: string) => () => Promise.reject(new Error(message));
const succeed = () => Promise.resolve();
/**
 * Turns a failure into its message, so that answers and errors compare alike. The handler is
 * attached at once, so a call that is awaited later causes no unhandled rejection.
 */
const outcomeOf = (call: Promise<unknown>) => call.catch((error: Error) => error.message);
const NO_CONNECTION = "нет соединения с сервером";

// `void` matters: Vitest takes a function returned from `beforeEach` for a cleanup, and the spy is
// a function.
beforeEach(() => void vi.spyOn(console, "warn").mockImplementation(() => undefined));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe("the hub's owners", () => {
  it("share one connection, which ends with the last of them", async () => {
    const { hub, chat, states, useConnectionStore } = await startHub();
    await Promise.all([chat.start(), hub.attach("updates", { events: {} })]);
    await chat.stop();
    expect(states()).toEqual(["Connected"]);
    expect(useConnectionStore.getState().channels).toEqual({ "/hub/app": "online" });

    await hub.detach("updates");
    // Long enough for any retry to show: the longest delay between attempts is 60 seconds.
    await pass(120_000);
    expect(states()).toEqual(["Disconnected"]);
    expect(useConnectionStore.getState().channels).toEqual({});
  });

  it("get a new connection when they come late, or they would miss what waited for them", async () => {
    const { hub, chat, states, onConnected } = await startHub();
    await hub.attach("updates", { events: {} });
    await chat.start();
    // The second start finds the chat already among the owners, so it does not count as late and
    // the connection stays.
    await chat.start();
    expect(states()).toEqual(["Disconnected", "Connected"]);
    expect(onConnected).toHaveBeenCalledOnce();
  });

  it("leave no connection behind when they go before it was begun", async () => {
    const { chat, states } = await startHub();
    // `attach` registers the owner, then waits for the endpoint. The stop removes it during that
    // wait, and the check afterwards finds no owner left.
    await Promise.all([chat.start(), chat.stop()]);
    expect(states()).toEqual([]);
  });

  it("never hear of a start that succeeds after their stop", async () => {
    const { chat, states, onConnected, answerStartsWith } = await startHub();
    const handshake = later();
    answerStartsWith(() => handshake.promise);
    const started = chat.start();
    // Lets the start get as far as the handshake; otherwise this would repeat the case above.
    await pass();
    await chat.stop();
    handshake.resolve();
    await started;
    // The fake turns Connected once the handshake resolves, even after a stop. Disconnected
    // therefore means that the late connection was closed again.
    expect(states()).toEqual(["Disconnected"]);
    expect(onConnected).not.toHaveBeenCalled();
  });

  it("are not kept from their connection by one that throws", async () => {
    const { hub, chat, onConnected } = await startHub();
    const broken = { events: {}, onConnected: () => expect.unreachable() };
    // The broken owner is attached first and so is told first; an error that escaped would keep
    // the chat from hearing. `tellOwners` catches it and only warns.
    await Promise.all([hub.attach("updates", broken), chat.start()]);
    await pass();
    expect(onConnected).toHaveBeenCalledOnce();
  });
});

describe("a connection that fails", () => {
  it("is tried again ever later, and soon again once it has worked", async () => {
    const { chat, attempts, answerStartsWith } = await startHub();
    const expectAttemptAfter = async (seconds: number) => {
      const before = attempts.length;
      await pass(seconds * 1000 - 1);
      expect(attempts).toHaveLength(before);
      await pass(1);
      expect(attempts).toHaveLength(before + 1);
    };
    answerStartsWith(failWith("Network Error"));
    await chat.start();
    // The delay doubles up to a limit: after 40 seconds come 60, not 80.
    for (const seconds of [5, 10, 20, 40, 60]) await expectAttemptAfter(seconds);

    answerStartsWith(succeed);
    await expectAttemptAfter(60);
    attempts.at(-1)?.become("Disconnected");
    await expectAttemptAfter(5);
  });

  // A status code means that something answered at this origin, and a stopped negotiation is no
  // network failure. The first two messages begin alike, so that beginning cannot decide. No time
  // passes here, so only the first attempt counts.
  it.each([
    ["Failed to complete negotiation with the server: Network Error", 1],
    ["Failed to complete negotiation with the server: Error: Bad Gateway: Status code '502'", 0],
    ["Unexpected status code returned from negotiate '502'", 0],
    ["The connection was stopped during negotiation.", 0],
  ])("with «%s» asks for another origin %i times", async (message, times) => {
    const { chat, answerStartsWith, reportNetworkFailure } = await startHub();
    answerStartsWith(failWith(message));
    await chat.start();
    expect(reportNetworkFailure).toHaveBeenCalledTimes(times);
  });
});

describe("the device", () => {
  it("keeps the connection for a glance at another app, and pauses it for longer", async () => {
    const { chat, states, testPlatform } = await startHub();
    await chat.start();
    testPlatform.appState.set("background");
    await pass(4999);
    testPlatform.appState.set("active");
    // Twice the grace period, to show that the return cancelled the pause instead of delaying it.
    await pass(10_000);
    expect(states()).toEqual(["Connected"]);

    testPlatform.appState.set("background");
    await pass(5000);
    expect(states()).toEqual(["Disconnected"]);
    testPlatform.appState.set("active");
    await pass();
    expect(states()).toEqual(["Disconnected", "Connected"]);
  });

  it("is connected in the background while a message is being sent, unless it has no network", async () => {
    const { chat, attempts, states, testPlatform } = await startHub();
    const send = () => outcomeOf(chat.sendRoomKeys("chat", []));
    await chat.start();
    const letGo = chat.keepOpen();
    testPlatform.appState.set("background");
    await pass(60_000);
    expect(states()).toEqual(["Connected"]);
    letGo();
    await pass(5000);
    expect(states()).toEqual(["Disconnected"]);

    // With a send under way a hidden app may connect again, so the next call opens the second
    // connection.
    chat.keepOpen();
    expect(await send()).toBe("answer");
    testPlatform.network.set({ type: "none", isConnected: false });
    // Hidden and offline, the hub is not wanted despite the send, so it stops instead of
    // reconnecting.
    attempts[1]?.become("Reconnecting");
    expect(await send()).toBe(NO_CONNECTION);
    expect(states()).toEqual(["Disconnected", "Disconnected"]);
  });

  it("does not reconnect in the background", async () => {
    const { chat, attempts, states, testPlatform } = await startHub();
    await chat.start();
    testPlatform.appState.set("background");
    attempts[0]?.become("Reconnecting");
    // No time passes, so it is the reconnect that ends the connection here and not the grace
    // period.
    await pass();
    expect(states()).toEqual(["Disconnected"]);
  });

  it("reconnects when its network is another one, or is back", async () => {
    const { chat, attempts, states, testPlatform } = await startHub();
    const onNetwork = async (type: string) => {
      testPlatform.network.set({ type, isConnected: type !== "none" });
      await pass();
    };
    await chat.start();
    // Changes nothing yet, but is what the next report gets compared with.
    await onNetwork("wifi");
    expect(states()).toEqual(["Connected"]);
    await onNetwork("cellular");
    expect(states()).toEqual(["Disconnected", "Connected"]);

    await onNetwork("none");
    // Needed for the last step: a network that comes back restarts only a connection that is no
    // longer open.
    attempts[1]?.become("Reconnecting");
    await onNetwork("cellular");
    expect(states()).toEqual(["Disconnected", "Disconnected", "Connected"]);
  });
});

describe("without a connection", () => {
  // The starts fail, but the device has not reported a missing network. The first retry is five
  // seconds away.
  async function startOffline() {
    const app = await startHub();
    app.answerStartsWith(failWith("Network Error"));
    await app.chat.start();
    return { ...app, send: () => outcomeOf(app.chat.sendRoomKeys("chat", [])) };
  }

  it("a send runs the pending retry at once, and goes out on that connection", async () => {
    const { send, answerStartsWith } = await startOffline();
    answerStartsWith(succeed);
    // The clock stands still, so the retry's own timer cannot have fired: the send itself must
    // have set it off.
    expect(await send()).toBe("answer");
  });

  it("a send gives up after ten seconds", async () => {
    const { send } = await startOffline();
    const settled = vi.fn();
    void send().then(settled);
    await pass(9999);
    expect(settled).not.toHaveBeenCalled();
    await pass(1);
    expect(settled).toHaveBeenCalledWith(NO_CONNECTION);
  });

  it("an edit fails at once where there is no network, and waits otherwise", async () => {
    const { chat, testPlatform } = await startOffline();
    const settled = vi.fn();
    const edit = () =>
      chat.send({ conversationId: "chat", envelopeKind: "olm_message", payloads: [], service: true });
    void outcomeOf(edit()).then(settled);
    await pass(1000);
    expect(settled).not.toHaveBeenCalled();

    testPlatform.network.set({ type: "none", isConnected: false });
    expect(await outcomeOf(edit())).toBe(NO_CONNECTION);
  });

  it("a send fails with the chat's stop, with the pause, and at once in the background", async () => {
    const { send, chat, testPlatform } = await startOffline();
    const beforeStop = send();
    await chat.stop();
    expect([await beforeStop, await send()]).toEqual([NO_CONNECTION, NO_CONNECTION]);

    await chat.start();
    const beforePause = send();
    testPlatform.appState.set("background");
    // The pending pause alone makes a new send hopeless, while the earlier one waits on until the
    // pause begins. That comes after five seconds, well before its own limit of ten.
    expect(await send()).toBe(NO_CONNECTION);
    await pass(5000);
    expect(await beforePause).toBe(NO_CONNECTION);
  });

  it("an acknowledgement fails at once and a typing signal is dropped", async () => {
    const { chat, attempts } = await startHub();
    await chat.start();
    // In the foreground a reconnecting socket is kept, but it does not count as open.
    attempts[0]?.become("Reconnecting");
    expect(await outcomeOf(chat.ack(["1"]))).toBe("канал не подключён");
    await chat.setTyping("chat", "typing");
    expect(attempts[0]?.invoke).not.toHaveBeenCalled();
  });
});
