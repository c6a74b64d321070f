/*
 * Drives the updates engine over a log, a cursor store and an applier that live in memory. `setUp`
 * starts the engine for Anna but requests no catch-up, so each test decides when a pass begins.
 * Fake timers stand still until `pass` advances them, which makes the retry delays exact. The
 * tests then compare the order of events, the attempted updates and the stored cursor.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { later } from "../../../tests/support/scriptedPhone";
import type { DifferencePage } from "../../wire/updates";
import { createUpdatesEngine } from "./updatesEngine";

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * With 0 it advances no time but lets pending promises run, which brings a pass to the update that
 * a test is holding.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

/** Anna's log holds the updates 1 to `length`, served three a page; `events` is all that the engine did. */
function setUp(length: number) {
  const events: string[] = [];
  // A stored "0" makes the engine page from the beginning. A test that clears the map gets null
  // instead, and with it the start at the present.
  const cursors = new Map([["anna", "0"]]);
  // An object, so that a test can lengthen the log later and `pageAfter` sees the new length.
  const log = { length };

  // With five updates, "0" gives 1 to 3 with more to come, "3" gives 4 and 5 as the last page, and
  // "5" gives the empty page.
  function pageAfter(pts: string | null | undefined): DifferencePage {
    const from = Number(pts);
    const to = Math.min(from + 3, log.length);
    const state = { pts: String(to) };
    if (to === from) return { type: "updates.differenceEmpty", state };
    const updates = Array.from({ length: to - from }, (_, index) => ({
      type: "updateServiceRead" as const,
      maxSeq: from + index + 1,
    }));
    return { type: "updates.difference", updates, users: [], state, hasMore: to < log.length };
  }

  // A test may replace one of these for a single call. The replacement records no event, so a
  // rejected flush or acknowledgement is absent from `events`.
  const steps = {
    getDifference: vi.fn(async (pts: string | null | undefined) => pageAfter(pts)),
    apply: vi.fn(async (_number: number): Promise<void> => undefined),
    flush: vi.fn(async (effects: number[]) => void events.push(`flush ${effects}`)),
    ack: vi.fn(async (pts: string) => void events.push(`ack ${pts}`)),
    resync: vi.fn(async () => void events.push("resync")),
    initialSync: vi.fn(async (): Promise<void> => undefined),
    onUnsupportedPage: vi.fn(),
  };
  const engine = createUpdatesEngine<number[]>({
    ...steps,
    api: { getState: async () => ({ pts: String(log.length) }), getDifference: steps.getDifference },
    cursor: {
      load: async (owner) => cursors.get(owner) ?? null,
      async save(owner, pts) {
        // Saving the same position again is not recorded: an empty page does that without moving
        // the cursor.
        if (cursors.get(owner) !== pts) events.push(`${owner} at ${pts}`);
        cursors.set(owner, pts);
      },
    },
    applier: {
      begin: () => [],
      users: () => undefined,
      async apply(update, effects) {
        const number = update.type === "updateServiceRead" ? update.maxSeq : 0;
        await steps.apply(number);
        // Reached only when the step has succeeded, so a failed update adds nothing to the flush.
        effects.push(number);
      },
      flush: steps.flush,
    },
  });
  engine.start("anna");

  function failUpdate(number: number, times: number) {
    let left = times;
    steps.apply.mockImplementation(async (applied) => {
      // The count goes down only when `number` itself is applied. With Infinity it stays Infinity,
      // and the update fails at every attempt.
      if (applied === number && left-- > 0) throw new Error("malformed");
    });
  }
  function holdNextUpdate() {
    const held = later();
    steps.apply.mockImplementationOnce(() => held.promise);
    return held.resolve;
  }
  // Includes the attempts that failed, so a repeated number means a retry.
  const tried = () => steps.apply.mock.calls.flat();
  return { engine, events, cursors, log, pageAfter, failUpdate, holdNextUpdate, tried, ...steps };
}

describe("catching up", () => {
  it("flushes each page, then moves the cursor, then acknowledges, whatever becomes of that", async () => {
    const { engine, events, ack } = setUp(5);
    // This rejection falls on the acknowledgement of 3, which is why only "ack 5" is recorded.
    ack.mockRejectedValueOnce(new Error("hub down"));
    await engine.catchUp("start");
    expect(events).toEqual(["flush 1,2,3", "anna at 3", "flush 4,5", "anna at 5", "ack 5"]);
  });

  it("begins at the present for an account without a cursor, but only when the lists could be read anew", async () => {
    const { engine, events, cursors, initialSync } = setUp(5);
    cursors.clear();
    initialSync.mockRejectedValueOnce(new Error("offline"));
    await engine.catchUp("start");
    expect(events).toEqual([]);
    // The failed pass is repeated after a second. The position then comes from `getState`, so
    // updates 1 to 5 are passed over without being applied.
    await pass(1000);
    expect(events).toEqual(["anna at 5"]);
  });

  it.each([
    ["where its wait began", "1", [2, 3, 4, 5]],
    ["at the present of that time, if it is new", undefined, [4, 5]],
  ])("lets a phone that has waited read on %s", async (_, left, owed) => {
    const { engine, cursors, log, tried } = setUp(3);
    // `setUp` has started the engine as for a phone that is already in, so it is stopped before
    // the cursor is changed and the wait begins.
    engine.stop();
    cursors.clear();
    if (left) cursors.set("anna", left);
    engine.start("anna", true);
    await engine.catchUp("start");
    log.length = 5;
    await engine.catchUp("channel");
    engine.stop();
    // What was applied during the wait is cut off below. With the cursor left at "1", the wait
    // reads 2 to 5 in memory, and the phone reads the same four again once it is in.
    const shownWhileWaiting = tried().length;

    engine.start("anna");
    await engine.catchUp("start");
    expect(tried().slice(shownWhileWaiting)).toEqual(owed);
    expect(cursors.get("anna")).toBe("5");
  });

  it("leaves what lies beyond fifty pages to the next trigger", async () => {
    const { engine, cursors, getDifference } = setUp(160);
    await engine.catchUp("start");
    // Fifty pages of three reach 150. The remaining ten updates need four more pages, which the
    // push brings.
    expect([cursors.get("anna"), getDifference.mock.calls.length]).toEqual(["150", 50]);
    await engine.catchUp("push");
    expect(cursors.get("anna")).toBe("160");
  });

  it("folds all requests that come during a pass into one more", async () => {
    const { engine, log, pageAfter, holdNextUpdate, tried, getDifference } = setUp(1);
    const release = holdNextUpdate();
    void engine.catchUp("start");
    await pass();
    log.length = 2;
    // Both requests only mark a rerun as due. The page given with the second is ignored, and the
    // rerun asks the server from "1".
    const joined = [engine.catchUp("push"), engine.catchUp("channel", { from: "0", page: pageAfter("0") })];
    release();
    await Promise.all(joined);
    expect(tried()).toEqual([1, 2]);
    expect(getDifference).toHaveBeenCalledTimes(2);
  });

  it("uses a page in hand, but not one that another run has overtaken", async () => {
    const { engine, pageAfter, tried, getDifference } = setUp(2);
    const inHand = { from: "0", page: pageAfter("0") };
    await engine.catchUp("channel", inHand);
    expect(getDifference).not.toHaveBeenCalled();
    // The cursor now stands at "2" while the page was asked from "0", so the page is dropped and
    // the server is asked instead.
    await engine.catchUp("channel", inHand);
    expect(tried()).toEqual([1, 2]);
  });

  it.each([
    ["0", 0],
    ["", 0],
    ["1", 1],
  ])("for a push with the position «%s» asks %i times", async (pts, times) => {
    const { engine, getDifference } = setUp(1);
    await engine.notePushPts(pts);
    expect(getDifference).toHaveBeenCalledTimes(times);
  });
});

describe("an update that fails", () => {
  it("is where its page resumes, and holds the cursor until then", async () => {
    const { engine, events, failUpdate } = setUp(3);
    failUpdate(2, 1);
    await engine.catchUp("start");
    // The page is tried again after exactly 2000 ms, so nothing may have changed one millisecond
    // earlier.
    await pass(1999);
    expect(events).toEqual(["flush 1"]);
    await pass(1);
    expect(events).toEqual(["flush 1", "flush 2,3", "anna at 3", "ack 3"]);
  });

  it("loses nothing that those before it had put off, when the flush fails as well", async () => {
    const { engine, events, failUpdate, flush } = setUp(3);
    failUpdate(3, 1);
    flush.mockRejectedValueOnce(new Error("disk full"));
    await engine.catchUp("start");
    await pass(1000);
    // The flush that succeeds must carry 1 and 2 as well, because their effects were lost with the
    // rejected one.
    expect(events).toEqual(["flush 1,2,3", "anna at 3", "ack 3"]);
  });

  it("is skipped at its third failure", async () => {
    const { engine, cursors, failUpdate, tried } = setUp(3);
    failUpdate(2, Infinity);
    await engine.catchUp("start");
    // The second attempt comes at 2 seconds and the third at 12. At the third failure the engine
    // gives up on 2, applies 3 and moves the cursor past both.
    await pass(11_999);
    expect(tried()).toEqual([1, 2, 2]);
    await pass(1);
    expect([tried(), cursors.get("anna")]).toEqual([[1, 2, 2, 2, 3], "3"]);
  });

  it("is never skipped while it is the storage that fails", async () => {
    const { engine, apply, cursors, tried } = setUp(1);
    apply.mockRejectedValue(new DOMException("no room", "QuotaExceededError"));
    await engine.catchUp("start");
    await pass(32_000);
    // Attempts at 0, 2, 12, 22 and 32 seconds make five, well beyond the three at which another
    // error would be skipped.
    expect([tried().length, cursors.get("anna")]).toEqual([5, "0"]);
    apply.mockResolvedValue();
    await pass(10_000);
    expect(cursors.get("anna")).toBe("1");
  });

  it("does not pass its count on to the next one", async () => {
    const { engine, apply, tried } = setUp(2);
    // Update 1 fails twice and succeeds at 12 seconds, then 2 fails once. Had the count carried
    // over, that would be a third failure and 2 would be skipped. Instead it is retried two
    // seconds later, at 14.
    for (const fails of [true, true, false, true]) {
      apply.mockImplementationOnce(() =>
        fails ? Promise.reject(new Error("disk full")) : Promise.resolve(),
      );
    }
    await engine.catchUp("start");
    await pass(14_000);
    expect(tried()).toEqual([1, 1, 1, 2, 2]);
  });

  it("does not swallow later requests once a resync has passed it", async () => {
    const { engine, log, failUpdate, holdNextUpdate, getDifference, cursors } = setUp(3);
    failUpdate(1, 1);
    await engine.catchUp("start");
    // The retry gets this answer instead of the stalled page, and the resync moves the cursor to
    // "3".
    getDifference.mockResolvedValueOnce({ type: "updates.differenceTooLong", state: { pts: "3" } });
    await pass(2000);

    log.length = 4;
    const release = holdNextUpdate();
    void engine.catchUp("channel");
    await pass();
    log.length = 5;
    const joined = engine.catchUp("channel");
    release();
    await joined;
    // A stall that outlived the resync would suppress the rerun and leave the cursor at "4".
    expect(cursors.get("anna")).toBe("5");
  });
});

describe("the cursor stays", () => {
  it("when the flush fails", async () => {
    const { engine, events, flush } = setUp(1);
    flush.mockRejectedValueOnce(new Error("disk full"));
    await engine.catchUp("start");
    expect(events).toEqual([]);
  });

  it("until a resync has succeeded", async () => {
    const { engine, events, getDifference, resync } = setUp(0);
    getDifference.mockResolvedValue({ type: "updates.differenceTooLong", state: { pts: "90" } });
    resync.mockRejectedValueOnce(new Error("offline"));
    await engine.catchUp("start");
    // Asks again at once, without waiting for the timer. The resync now succeeds, and only then
    // does the cursor move.
    await engine.catchUp("push");
    expect(events).toEqual(["resync", "anna at 90", "ack 90"]);
  });

  it("before a page of an unknown type", async () => {
    const { engine, events, getDifference, onUnsupportedPage } = setUp(0);
    // Parsed from text because a literal with this type would not fit `DifferencePage`.
    getDifference.mockResolvedValue(JSON.parse('{"type":"updates.slice","state":{"pts":"9"}}'));
    await engine.catchUp("start");
    await engine.catchUp("push");
    expect(events).toEqual([]);
    // The cursor has not moved, so the second catch-up meets the same page and reports it again.
    expect(onUnsupportedPage.mock.calls).toEqual([["updates.slice"], ["updates.slice"]]);
  });
});

describe("a stop", () => {
  it("ends the pass after the update at hand, and the next account waits for that", async () => {
    const { engine, events, holdNextUpdate, tried } = setUp(3);
    const release = holdNextUpdate();
    void engine.catchUp("start");
    await pass();
    engine.stop();
    engine.start("boris");
    const next = engine.catchUp("start");
    await pass();
    expect(events).toEqual([]);
    release();
    await next;
    // Anna's page ends after update 1, with no flush and no cursor. Boris has no cursor yet, so he
    // begins at the log's present position, 3.
    expect([tried(), events]).toEqual([[1], ["boris at 3"]]);
  });

  it("cancels the retry", async () => {
    const { engine, failUpdate, tried } = setUp(1);
    failUpdate(1, 1);
    await engine.catchUp("start");
    engine.stop();
    engine.start("anna");
    // Nobody asks for a catch-up after the second start, so a further attempt could come only from
    // the timer that the failure had set.
    await pass(60_000);
    expect(tried()).toEqual([1]);
  });
});
