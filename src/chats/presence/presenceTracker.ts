import type { PresenceEntry } from "../../chatdata/directory/presenceStore";
import { now as currentTime, setRepeating, setTimer } from "../../platform/clock";

export const PRESENCE_STALE_MS = 30_000;
export const PRESENCE_REFRESH_MS = 30_000;
export const PRESENCE_BATCH_MAX = 100;
/** Rows that only fly past are not asked about. */
export const VISIBLE_PRESENCE_DEBOUNCE_MS = 300;
/** So many leading rows stand in for the visible ones until the list has reported those. */
export const INITIAL_PRESENCE_BATCH = 30;

export interface TrackerOptions {
  refresh(userIds: string[]): void;
  isStale(userId: string, now: number): boolean;
  initialBatch?: number;
}

export interface PresenceTracker {
  setAll(userIds: readonly string[]): void;
  setVisible(userIds: readonly string[]): void;
  focus(): void;
  blur(): void;
}

export function isStale(entry: PresenceEntry | undefined, now: number): boolean {
  // A wrong clock may have been put back since.
  return !entry || Math.abs(now - entry.fetchedAt) >= PRESENCE_STALE_MS;
}

/** The server pushes nobody's presence to a list, so the list asks for the people whom it shows. */
export function createVisiblePresenceTracker(options: TrackerOptions): PresenceTracker {
  const { initialBatch = INITIAL_PRESENCE_BATCH } = options;
  let all: readonly string[] = [];
  let visible: readonly string[] = [];
  let focused = false;
  let cancelQuietTime: (() => void) | undefined;
  let cancelTicks: (() => void) | undefined;

  function request() {
    const now = currentTime();
    const targets = new Set(visible.length > 0 ? visible : all.slice(0, initialBatch));
    const stale = [...targets].filter((userId) => userId && options.isStale(userId, now));
    if (stale.length > 0) options.refresh(stale.slice(0, PRESENCE_BATCH_MAX));
  }

  function requestWhenQuiet() {
    if (!focused) return;
    cancelQuietTime?.();
    cancelQuietTime = setTimer(request, VISIBLE_PRESENCE_DEBOUNCE_MS);
  }

  function stopTimers() {
    cancelQuietTime?.();
    cancelTicks?.();
  }

  return {
    setAll(userIds) {
      all = userIds;
      if (visible.length === 0) requestWhenQuiet();
    },

    setVisible(userIds) {
      visible = userIds;
      requestWhenQuiet();
    },

    focus() {
      focused = true;
      request();
      stopTimers();
      cancelTicks = setRepeating(request, PRESENCE_REFRESH_MS);
    },

    blur() {
      focused = false;
      stopTimers();
    },
  };
}
