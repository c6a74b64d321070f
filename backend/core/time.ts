import type { IsoTime } from "../../src/wire/records";

export const SECOND_MS = 1000;
export const MINUTE_MS = 60 * SECOND_MS;
export const HOUR_MS = 60 * MINUTE_MS;
export const DAY_MS = 24 * HOUR_MS;

export interface Expiring {
  expiresAt: number;
}

export const iso = (time: number): IsoTime => new Date(time).toISOString();

/** The seconds are rounded up, so a client that waits this long is not refused again. */
export const secondsUntil = (time: number, now: number) => Math.max(0, Math.ceil((time - now) / SECOND_MS));

/**
 * Sweeps are rare, so a table may still hold what has run out. What ends after `latestEnd` was entered while the server's
 * clock ran ahead, and would otherwise last until then.
 */
export function findUnexpired<T extends Expiring>(
  table: Map<string, T>,
  key: string,
  now: number,
  latestEnd = Number.POSITIVE_INFINITY,
) {
  const entry = table.get(key);
  return entry && entry.expiresAt > now && entry.expiresAt <= latestEnd ? entry : undefined;
}

export function dropExpired(table: Map<string, Expiring>, now: number): void {
  for (const [key, entry] of table) if (entry.expiresAt <= now) table.delete(key);
}
