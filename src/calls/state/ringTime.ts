import { now as currentTime } from "../../platform/clock";

/** Allows for a slow network and for clocks that differ a little. */
export const LATE_GRACE_MS = 5000;

/** `expiresAt` is in Unix seconds. A call without one rings until it is ended. */
export function isStillRinging(expiresAt: number | undefined, now = currentTime()): boolean {
  return !expiresAt || expiresAt * 1000 > now;
}
