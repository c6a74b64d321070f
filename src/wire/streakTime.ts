// A streak runs in periods of live time, which is the time outside the announced pauses. The server counts by
// this arithmetic and the client shows by it, so both always agree on the period.

const HOUR_MS = 60 * 60 * 1000;
export const PERIOD_MS = 24 * HOUR_MS;

/** Without `to` the pause lasts until the configuration changes. */
export interface StreakPause {
  from: number;
  to?: number;
}

export interface StreakConfig {
  enabled: boolean;
  /** A shorter streak is neither shown nor restored. */
  visibleFrom: number;
  restoreWindowMs: number;
  pauses: readonly StreakPause[];
}

/** The `streaks` section of the app configuration. */
interface StreaksSection {
  enabled: boolean;
  visibleFrom: number;
  restoreWindowHours: number;
  pauses: readonly { from: string; to?: string | null }[];
}

interface TimedStreak {
  length: number;
  anchorAt?: string;
  lastPeriod?: number;
}

type Pauses = readonly StreakPause[];

/** A pause with a time that cannot be read is dropped, and so is one that does not end after it begins. */
export function toStreakConfig(streaks: StreaksSection): StreakConfig {
  const { enabled, visibleFrom, restoreWindowHours } = streaks;
  const pauses = streaks.pauses
    .map(({ from, to }): StreakPause => ({ from: Date.parse(from), ...(to ? { to: Date.parse(to) } : {}) }))
    .filter(({ from, to = Infinity }) => to > from);
  return { enabled, visibleFrom, restoreWindowMs: restoreWindowHours * HOUR_MS, pauses };
}

/** Sorts the pauses and merges those that touch. An open end becomes infinity. */
function normalize(pauses: Pauses): Required<StreakPause>[] {
  const merged: Required<StreakPause>[] = [];
  for (const { from, to = Infinity } of pauses.toSorted((a, b) => a.from - b.from)) {
    const last = merged.at(-1);
    if (last && from <= last.to) last.to = Math.max(last.to, to);
    else merged.push({ from, to });
  }
  return merged;
}

export function elapsedMs(from: number, to: number, pauses: Pauses): number {
  if (to <= from) return 0;
  const overlap = (pause: Required<StreakPause>) =>
    Math.max(0, Math.min(pause.to, to) - Math.max(pause.from, from));
  return normalize(pauses).reduce((live, pause) => live - overlap(pause), to - from);
}

/** Infinity when an open pause comes first. A moment that falls on the start of a pause stays there. */
export function addLiveMs(start: number, liveMs: number, pauses: Pauses): number {
  if (liveMs <= 0) return start;
  let cursor = start;
  let remaining = liveMs;
  for (const pause of normalize(pauses)) {
    if (pause.to <= cursor) continue;
    const gap = Math.max(0, pause.from - cursor);
    if (remaining <= gap) break;
    remaining -= gap;
    cursor = pause.to;
  }
  return cursor + remaining;
}

export const momentOf = (anchor: number, period: number, pauses: Pauses) =>
  addLiveMs(anchor, period * PERIOD_MS, pauses);

export const periodOf = (anchor: number, now: number, pauses: Pauses) =>
  Math.floor(elapsedMs(anchor, now, pauses) / PERIOD_MS);

const finiteOrNull = (time: number) => (Number.isFinite(time) ? time : null);

export const anchorOf = (streak: TimedStreak | undefined) => finiteOrNull(Date.parse(streak?.anchorAt ?? ""));

export function nextBoundaryMs(streak: TimedStreak | undefined, now: number, pauses: Pauses): number | null {
  const anchor = anchorOf(streak);
  return anchor === null ? null : finiteOrNull(momentOf(anchor, periodOf(anchor, now, pauses) + 1, pauses));
}

/** This is time on the wall clock, so it includes the pauses. */
export function periodLeftMs(streak: TimedStreak | undefined, now: number, pauses: Pauses): number | null {
  const boundary = nextBoundaryMs(streak, now, pauses);
  return boundary === null ? null : boundary - now;
}

/** A streak is gray in the period after one that was missed, and breaks when that one is missed too. */
export const PERIODS_TO_BREAK = 3;

export interface StreakPhase {
  kind: "none" | "alive" | "gray" | "broken";
  /** It is null unless the streak is broken, and also while an open pause holds the window. */
  restoreUntil: number | null;
}

const NO_PHASE: StreakPhase = { kind: "none", restoreUntil: null };

export function streakPhase(streak: TimedStreak | undefined, now: number, config: StreakConfig): StreakPhase {
  const { visibleFrom, restoreWindowMs, pauses } = config;
  const anchor = anchorOf(streak);
  if (streak?.lastPeriod === undefined || anchor === null) return NO_PHASE;
  if (streak.length <= 0 || streak.length < visibleFrom) return NO_PHASE;

  const behind = periodOf(anchor, now, pauses) - streak.lastPeriod;
  if (behind < PERIODS_TO_BREAK) return { kind: behind <= 1 ? "alive" : "gray", restoreUntil: null };
  const brokeAt = momentOf(anchor, streak.lastPeriod + PERIODS_TO_BREAK, pauses);
  const windowEnd = addLiveMs(brokeAt, restoreWindowMs, pauses);
  return now < windowEnd ? { kind: "broken", restoreUntil: finiteOrNull(windowEnd) } : NO_PHASE;
}
