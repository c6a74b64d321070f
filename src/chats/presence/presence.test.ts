/*
 * Checks when the presence tracker asks for people and how a last-seen time is worded. Fake timers
 * move the clock, and a small map stands in for the presence store: a refresh records its ids and
 * marks them online at once, so staleness follows from the fake time alone. The wording is tested
 * against a fixed noon.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { PresenceEntry } from "../../chatdata/directory/presenceStore";
import { now } from "../../platform/clock";
import { createVisiblePresenceTracker, isStale } from "./presenceTracker";
import { statusLine } from "./statusLine";

describe("asking for the presence of a list's people", () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  const people = (count: number) => Array.from({ length: count }, (_, n) => `u${n}`);

  function setUp() {
    const known = new Map<string, PresenceEntry>();
    const asked: string[][] = [];
    const tracker = createVisiblePresenceTracker({
      isStale: (id, time) => isStale(known.get(id), time),
      refresh(ids) {
        asked.push(ids);
        for (const id of ids) known.set(id, { status: { type: "userStatusOnline" }, fetchedAt: now() });
      },
    });
    return { tracker, asked };
  }

  it("begins with the first rows, repeats every half minute, and rests without the focus", () => {
    const { tracker, asked } = setUp();
    tracker.setAll(people(500));
    vi.advanceTimersByTime(60_000);
    expect(asked).toEqual([]);

    tracker.focus();
    vi.advanceTimersByTime(30_000);
    tracker.setVisible(["u400"]);
    tracker.blur();
    vi.advanceTimersByTime(60_000);
    // The focus asks for u0 to u29, and the tick at 30 seconds asks again because an entry exactly
    // 30,000 ms old is stale. The request for u400 was still in its 300 ms wait when the blur
    // cancelled it.
    expect(asked).toEqual([people(30), people(30)]);
  });

  it("goes on when a wrong clock is put back", () => {
    const { tracker, asked } = setUp();
    tracker.setAll(["anna"]);
    tracker.focus();
    vi.advanceTimersByTime(300);
    // The entry now lies an hour in the future. Staleness goes by the absolute difference, so the
    // next tick asks again.
    vi.setSystemTime(now() - 3_600_000);
    vi.advanceTimersByTime(30_000);
    expect(asked).toEqual([["anna"], ["anna"]]);
  });

  it("waits until the scrolling stops, and asks once for each who is stale", () => {
    const { tracker, asked } = setUp();
    tracker.setAll(["fresh"]);
    tracker.focus();
    for (const passing of people(10)) {
      tracker.setVisible([passing]);
      vi.advanceTimersByTime(100);
    }
    tracker.setVisible(["anna", "", "fresh", "anna"]);
    vi.advanceTimersByTime(300);
    // The passing rows come 100 ms apart, and each restarts the 300 ms wait. Of the last four ids
    // the empty one is dropped, the double merges, and "fresh" was fetched 1.3 seconds ago.
    expect(asked).toEqual([["fresh"], ["anna"]]);
  });

  it("asks for a hundred at a time", () => {
    const { tracker, asked } = setUp();
    tracker.setVisible(people(150));
    tracker.focus();
    tracker.setVisible(people(150));
    vi.advanceTimersByTime(300);
    // The call before the focus sets no timer. The focus takes the first hundred, and the later
    // call finds fifty still stale.
    expect(asked).toEqual([people(100), people(150).slice(100)]);
  });
});

describe("the line of somebody who is offline", () => {
  const NOON = new Date(2026, 4, 10, 12, 0).getTime();
  const secondsAgo = (seconds: number) => new Date(NOON - seconds * 1000).toISOString();

  it.each([
    [secondsAgo(-90), "был(а) только что"],
    [secondsAgo(59), "был(а) только что"],
    [secondsAgo(60), "был(а) 1 мин. назад"],
    [secondsAgo(3599), "был(а) 59 мин. назад"],
    [secondsAgo(3600), "был(а) сегодня в 11:00"],
    ["no time", undefined],
  ])("since %s is %s", (wasOnline, line) => {
    expect(statusLine({ type: "userStatusOffline", wasOnline }, NOON)).toBe(line);
  });
});
