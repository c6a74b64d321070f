/*
 * Runs the search hook under fake timers against a database stub whose promises stay open until a
 * test settles them. Each test thereby chooses the order in which typing, answers, deletions and
 * failures reach the hook. The shared list of pending searches is indexed in the order of asking,
 * so 0 is the first page and 1 whatever was asked next.
 */
import { act, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { incoming, range } from "../../../tests/support/chatHistory";
import { useChatStore } from "../../chatdata/chatData";
import { chatDbLazy } from "../../chatdata/db/handle";
import type { StoredMessage } from "../../chatdata/model/message";
import { incomingMessageOf } from "../../chatdata/writer/inputs";
import { useMessageSearch } from "./useMessageSearch";

/** The searches that the database has been asked for, which each test answers when it likes. */
let asked: { resolve(hits: StoredMessage[]): void; reject(error: Error): void }[];

/**
 * The async form also lets promise callbacks run between timers, and `act` flushes the state they
 * set.
 */
const pause = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

/**
 * Every answer numbers its hits from 1, so a second page repeats the `dbId`s of the first in new
 * objects. An index that was never asked for is passed over silently.
 */
function answer(search: number, count: number) {
  const hits = range(1, count).map((n) => ({ ...incomingMessageOf(incoming(n)), dbId: n }));
  return act(async () => asked[search]?.resolve(hits));
}

/**
 * Thirty hits fill a page exactly, so `hasMore` is true and `loadMore` has something to ask for.
 */
async function searchWithFullPage() {
  const hook = renderHook(useMessageSearch, { initialProps: "море" });
  await pause(250);
  await answer(0, 30);
  return hook;
}

beforeEach(() => {
  asked = [];
  vi.useFakeTimers();
  vi.spyOn(chatDbLazy, "searchMessages").mockImplementation(
    () => new Promise((resolve, reject) => asked.push({ resolve, reject })),
  );
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe("the state of a message search", () => {
  it("asks once for a word that is typed without a pause", async () => {
    const { result, rerender } = renderHook(useMessageSearch, { initialProps: "" });
    // Each new query stops the run before it and its timer. Three waits of 249 ms therefore ask
    // nothing, and one more millisecond completes the 250 of the last word.
    for (const query of ["мо", "мор", "море"]) {
      rerender(query);
      await pause(249);
    }
    expect([asked.length, result.current.loading]).toEqual([0, true]);
    await pause(1);
    await answer(0, 2);
    expect(result.current).toMatchObject({ hits: { length: 2 }, terms: ["море"], loading: false });
  });

  it("asks for the next page once, however often it is told to", async () => {
    const { result } = await searchWithFullPage();
    // The second call comes before any answer and is stopped by `isLoading`, which the first sets
    // synchronously.
    act(() => {
      result.current.loadMore();
      result.current.loadMore();
    });
    await answer(1, 1);
    expect(asked).toHaveLength(2);
    expect(result.current).toMatchObject({ hits: { length: 31 }, hasMore: false, loading: false });
  });

  it("does not bring a deleted hit back with a page that was on its way", async () => {
    const { result } = await searchWithFullPage();
    const [, ...left] = result.current.hits;
    vi.spyOn(chatDbLazy, "getMessagesByDbIds").mockResolvedValue(left);
    act(result.current.loadMore);
    // A new `deletions` object makes the run look its hits up again while page two is still
    // pending. That page must then be added to the shortened list, not to the one it was asked
    // from.
    await act(async () => useChatStore.setState({ deletions: { chat: 1 } }));
    expect(result.current.hits).toEqual(left);
    await answer(1, 1);
    expect(result.current.hits).toHaveLength(left.length + 1);
  });

  // For the changed query the late answer comes before the 250 ms are over, so the old 30 hits
  // still stand and loading goes on. A query of blanks resets the state at once.
  it.each([
    ["changed", "горы", { hits: { length: 30 }, loading: true }],
    ["cleared", " ", { hits: [], terms: [], loading: false }],
  ])("drops a page that comes after the query was %s", async (_, query, state) => {
    const { result, rerender } = await searchWithFullPage();
    act(result.current.loadMore);
    rerender(query);
    await answer(1, 5);
    expect(result.current).toMatchObject(state);
  });

  it("keeps the old hits when a search fails, and never continues them with the new query's", async () => {
    vi.spyOn(console, "warn").mockImplementation(() => undefined);
    const { result, rerender } = await searchWithFullPage();
    rerender("горы");
    await pause(250);
    await act(async () => asked[1]?.reject(new Error("disk")));
    // The failed run has found nothing, so it has no page to continue, although the hits of the
    // old query are still on show.
    act(result.current.loadMore);
    expect(asked).toHaveLength(2);
    expect(result.current).toMatchObject({ hits: { length: 30 }, terms: ["море"], loading: false });
  });
});
