/*
 * Checks topic subscriptions, the event bus and the user signal handlers without a server. Fake
 * senders and spies record what would go out, and the tests compare whole call lists, so an extra
 * or repeated call fails as surely as a missing one. Each subscription and bus is built anew
 * within its test, so no state passes between them.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createEventBus } from "./eventBus";
import { handleDraftPeerContactChange, handleMoodSignal, handlePresenceSignal } from "./signalHandlers";
import { createTopicSubscription } from "./topicSubscription";

// The bus warns when a handler throws, which one test provokes on purpose.
beforeEach(() => void vi.spyOn(console, "warn").mockImplementation(() => undefined));
afterEach(() => void vi.restoreAllMocks());

describe("a topic subscription", () => {
  function setUp() {
    const sent: string[] = [];
    // An async function runs synchronously up to its first await, so the push is done when acquire
    // or release returns and the tests need not wait.
    const send = async (what: string) => void sent.push(what);
    return {
      sent,
      topics: createTopicSubscription({ watch: send, unwatch: () => send("unwatch"), tag: "t" }),
    };
  }

  it("watches the newest topic once, until its last holder is gone", () => {
    const { topics, sent } = setUp();
    topics.acquire("a", "thread");
    topics.acquire("a", "liveMap");
    topics.acquire("b", "liveMap");
    topics.release("liveMap");
    topics.release("stranger");
    topics.resubscribe();
    // The second "a" holder sends nothing, and "b" inherits "thread", which keeps the topic alive
    // after "liveMap" leaves. The last "b" comes from resubscribing.
    expect(sent).toEqual(["a", "b", "b"]);

    topics.release("thread");
    topics.release("thread");
    topics.resubscribe();
    // The first release empties the holders and sends "unwatch". The second finds no topic, and
    // neither does the resubscribe.
    expect(sent).toEqual(["a", "b", "b", "unwatch"]);
  });

  it("forgets topic and holders at a reset without a word to the server", () => {
    const { topics, sent } = setUp();
    topics.acquire("a", "liveMap");
    topics.reset();
    topics.acquire("a", "thread");
    topics.release("thread");
    // The second "a" shows that the topic was forgotten, and "unwatch" after one release shows
    // that "liveMap" was too.
    expect(sent).toEqual(["a", "a", "unwatch"]);
  });
});

describe("the event bus", () => {
  const event = { type: "userMoodChanged", userId: "anna" };

  it("serves the handlers that stood when the event came, past one that throws", () => {
    const bus = createEventBus(() => undefined);
    const second = vi.fn();
    bus.on("userMoodChanged", () => {
      // The constant is declared further down, but this body first runs at emit, when it is
      // already set.
      removeSecond();
      throw new Error("broken");
    });
    const removeSecond = bus.on("userMoodChanged", second);
    bus.emit(event);
    bus.emit(event);
    // One call from two emits: the first round still includes the removed handler, the second does
    // not.
    expect(second.mock.calls).toEqual([[event]]);
  });

  it("reports a type that nobody handles once, and what has no type never", () => {
    const report = vi.fn();
    const bus = createEventBus(report);
    for (const sent of [{ type: "novelty" }, { type: "novelty" }, { type: 7 }, {}, null]) bus.emit(sent);
    expect(report.mock.calls).toEqual([["неизвестное событие novelty — отброшено"]]);
  });
});

describe("a signal about a user", () => {
  it("refreshes only the watched one", () => {
    const refresh = vi.fn();
    for (const watched of ["anna", "boris", undefined]) {
      handlePresenceSignal({ userId: "anna" }, watched, refresh);
      handleMoodSignal({ userId: "anna" }, watched, refresh);
    }
    // Only "anna" matches, once per handler. Presence takes a list of ids, mood a bare id.
    expect(refresh.mock.calls).toEqual([[["anna"]], ["anna"]]);
  });

  it.each([
    ["deleted", "anna", false, 1],
    ["deleted", "anna", true, 0],
    ["deleted", "boris", false, 0],
    ["accepted", "anna", false, 0],
  ] as const)(
    "of a contact %s, watching %s, with a chat: %s, watches anew %i times",
    (type, watched, hasChat, times) => {
      const actions = { resubscribe: vi.fn(), refresh: vi.fn() };
      handleDraftPeerContactChange("anna", { type }, watched, () => hasChat, actions);
      expect(actions.resubscribe).toHaveBeenCalledTimes(times);
      expect(actions.refresh).toHaveBeenCalledTimes(times);
    },
  );
});
