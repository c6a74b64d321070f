/*
 * Checks the streak rules from the clock up to the card: first where periods begin and end when
 * pauses stretch them, then the view that follows from a streak and a moment, then the rows drawn
 * from that view. Times are written as hours after an anchor at hour 0, so an expected number can
 * be worked out by hand.
 */
import { describe, expect, it } from "vitest";
import type { Streak } from "../../chatdata/model/streak";
import { momentOf, periodLeftMs, periodOf, type StreakPause, toStreakConfig } from "../../wire/streakTime";
import { streakCardRows, streakPreviewView } from "./card/cardRules";
import { plainView, streakState } from "./streakState";

const HOUR = 3_600_000;
const at = (hours: number) => new Date(hours * HOUR).toISOString();
/**
 * Without `to` the pause stays open, as `to && …` passes undefined through.
 */
const pause = (from: number, to?: number): StreakPause => ({ from: from * HOUR, to: to && to * HOUR });
const SECTION = { enabled: true, visibleFrom: 3, restoreWindowHours: 48, pauses: [] };
const STREAK: Streak = { style: "fire", length: 5, best: 9, anchorAt: at(0), lastPeriod: 0 };

/**
 * The pauses are put in after toStreakConfig, because that takes ISO strings while these are
 * already milliseconds. The viewer is always "me".
 */
function viewAt(hours: number, changes: Partial<Streak> = {}, pauses: StreakPause[] = []) {
  return streakState({ ...STREAK, ...changes }, hours * HOUR, "me", { ...toStreakConfig(SECTION), pauses });
}

describe("live time", () => {
  it.each([
    ["no pause", [], 24],
    ["a pause", [pause(10, 14)], 28],
    ["pauses that overlap, out of order", [pause(12, 16), pause(10, 14), pause(11, 12)], 30],
    ["a pause that began before the anchor", [pause(-5, 2)], 26],
    ["a pause that starts on the boundary", [pause(24, 30)], 24],
  ])("with %s, period 1 begins at the moment that is told", (_, pauses, hours) => {
    // Overlapping pauses count once: 10–14, 11–12 and 12–16 cover six hours together, so the
    // boundary moves from 24 to 30. The boundary itself belongs to the new period, and one
    // millisecond earlier is still period 0.
    const begins = momentOf(0, 1, pauses);
    expect([begins / HOUR, periodOf(0, begins - 1, pauses), periodOf(0, begins, pauses)]).toEqual([
      hours,
      0,
      1,
    ]);
  });

  it("counts a pause into the time left, and has no boundary behind an open one", () => {
    // The four paused hours move the boundary from 24 to 28, and 28 − 11 leaves 17. A pause that
    // opens at 20 and never ends holds the boundary off for good, hence null.
    expect(periodLeftMs(STREAK, 11 * HOUR, [pause(10, 14)])).toBe(17 * HOUR);
    expect(periodLeftMs(STREAK, 11 * HOUR, [pause(20), pause(22, 23)])).toBeNull();
  });

  it("drops the pauses that make no sense, and keeps an open one", () => {
    const pauses = [
      { from: "?" },
      { from: at(1), to: "?" },
      { from: at(2), to: at(2) },
      { from: at(3), to: null },
    ];
    // Dropped are an unreadable start, an unreadable end and a pause of no length. An end of null
    // means open.
    expect(toStreakConfig({ ...SECTION, pauses }).pauses).toEqual([{ from: 3 * HOUR }]);
  });
});

describe("the view", () => {
  // The last full period is 0, so the streak is alive through period 1, gray in period 2 and
  // broken from hour 72, with 48 hours to restore it until 120. Length 5 lies between stages at 3
  // and 7, which gives (5 − 3) / (7 − 3) = 0.5. A length below 3 has kind "none" but can still
  // have a half day, and a half day counts in its own period alone: that of period 1 is gone at
  // hour 50.
  it.each<[number, Partial<Streak>, object]>([
    [47, {}, { kind: "alive", stage: 1, next: 7, progress: 0.5 }],
    [48, {}, { kind: "gray" }],
    [72, {}, { kind: "broken", restoreUntil: 120 * HOUR }],
    [120, {}, { kind: "none", length: 0, best: 9 }],
    [72, { length: 2 }, { kind: "none" }],
    [1, { length: 365 }, { stage: 6, next: null, progress: 1 }],
    [1, { anchorAt: undefined, halfDayBy: "me", halfDayPeriod: 0 }, { kind: "none", halfDay: null }],
    [30, { halfDayBy: "boris", halfDayPeriod: 1 }, { halfDay: "mine" }],
    [30, { length: 1, halfDayBy: "me", halfDayPeriod: 1 }, { kind: "none", halfDay: "peer" }],
    [50, { halfDayBy: "me", halfDayPeriod: 1 }, { halfDay: null }],
  ])("at hour %i of %j is %j", (hours, changes, expected) => {
    expect(viewAt(hours, changes)).toMatchObject(expected);
  });

  it("stays restorable while an open pause holds the window", () => {
    // The streak broke at 72 and the pause began at 80, before the window's end at 120, so that
    // end never comes.
    expect(viewAt(1000, {}, [pause(80)])).toMatchObject({ kind: "broken", restoreUntil: null });
  });
});

describe("the card", () => {
  const restores = { paidEnabled: true, freeLeft: 0, credits: 2 };
  it.each([
    [viewAt(30, { halfDayBy: "boris", halfDayPeriod: 1 }), HOUR + 1, "days 5|best 9|toNext 2|mine|left 1 1"],
    [viewAt(30, { length: 400 }), 0, "days 400|best 9|max"],
    [viewAt(50), 0, "days 5|best 9|toNext 2|gray 0 0"],
    [viewAt(80), HOUR, "broken 5|best 9|restoreLeft 1 0|restartWarning|restoreCredits 2"],
    [viewAt(200), HOUR, "none"],
  ])("case %#", (view, leftMs, expected) => {
    const rows = streakCardRows(view, { periodLeftMs: leftMs, restoreLeftMs: leftMs, restores });
    // Each row becomes the last part of its key and its parameter values, so the order of the
    // parameters matters here. One millisecond over an hour reads "1 1": a minute that has begun
    // counts as whole.
    const lines = rows.map(({ key, params = {} }) =>
      [key.split(".").at(-1), ...Object.values(params)].join(" "),
    );
    expect(lines.join("|")).toBe(expected);
  });

  it("previews a young streak as a grown one", () => {
    // A view that is grown already comes back as the same object, which toBe checks.
    const grown = plainView("broken", { length: 50, best: 50 });
    expect(streakPreviewView(grown)).toBe(grown);
    expect(streakPreviewView(viewAt(80))).toMatchObject({ kind: "gray", length: 45, stage: 3 });
  });
});
