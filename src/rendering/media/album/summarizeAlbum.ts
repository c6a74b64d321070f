/*
 * Reduces an album's queue entries to counts, byte totals and a single mode. Each entry is sorted
 * as done, failed or still left by its phase, and the mode is then picked from those still left.
 * The time is a parameter, so the result can be computed for a fixed moment.
 */
import type { QueuePhase } from "../../../media/queue/queuePolicy";
import { now as currentTime } from "../../../platform/clock";

export interface AlbumEntry {
  /** Absent for a message that has nothing left to do. */
  phase?: QueuePhase;
  bytes?: number;
  progress?: number;
  floodUntil?: number;
}

/** A wait that the server has asked for is told in seconds. */
export type AlbumMode = "done" | "failed" | "paused" | "waitNetwork" | "sending" | { waitServer: number };

export interface AlbumSummary {
  done: number;
  total: number;
  failed: number;
  sentBytes: number;
  totalBytes: number;
  mode: AlbumMode;
}

export function summarizeAlbum(entries: readonly AlbumEntry[], now = currentTime()): AlbumSummary {
  const sum = (of: (entry: AlbumEntry) => number) => entries.reduce((total, entry) => total + of(entry), 0);
  return {
    done: entries.filter(isDone).length,
    total: entries.length,
    failed: entries.filter(isFailed).length,
    sentBytes: Math.round(sum((entry) => (entry.bytes ?? 0) * sentShareOf(entry))),
    totalBytes: sum(({ bytes = 0 }) => bytes),
    mode: modeOf(entries, now),
  };
}

const isDone = ({ phase }: AlbumEntry) => !phase || phase === "uploaded" || phase === "sending";
const isFailed = ({ phase }: AlbumEntry) => phase === "failed";

/**
 * Only an upload has partial progress; a queued, paused or failed entry counts as 0 even if it
 * carries a progress value.
 */
function sentShareOf(entry: AlbumEntry): number {
  if (isDone(entry)) return 1;
  return entry.phase === "uploading" ? (entry.progress ?? 0) : 0;
}

/**
 * The order of the checks sets the priority: failures count only once nothing is left, a pause
 * beats activity, and waiting is told only when all that is left waits.
 */
function modeOf(entries: readonly AlbumEntry[], now: number): AlbumMode {
  const left = entries.filter((entry) => !isDone(entry) && !isFailed(entry));
  if (left.length === 0) return entries.some(isFailed) ? "failed" : "done";
  if (left.some(({ phase }) => phase === "paused")) return "paused";
  if (left.some(({ phase }) => phase !== "waiting")) return "sending";
  // The latest deadline counts, and a missing one is 0. With 1500 at time 0 the wait is 1500 ms,
  // rounded up to 2 seconds.
  const waitMs = Math.max(...left.map(({ floodUntil = 0 }) => floodUntil)) - now;
  return waitMs > 0 ? { waitServer: Math.ceil(waitMs / 1000) } : "waitNetwork";
}
