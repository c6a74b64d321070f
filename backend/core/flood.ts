import type { Backend } from "../backend";
import { type RefusalCode, refuse } from "./refusal";
import { findUnexpired, secondsUntil } from "./time";

interface FloodRule {
  /** 0: no limit. */
  limit: number;
  windowMs: number;
  code: RefusalCode;
}

/** Counts one more try under `key`, or refuses it until the window that the first one opened is over. */
export function countTry({ state, now }: Backend, key: string, { limit, windowMs, code }: FloodRule): void {
  if (limit === 0) return;
  const window = findUnexpired(state.floodWindows, key, now()) ?? { tries: 0, expiresAt: now() + windowMs };
  if (window.tries >= limit) refuse(code, { retryAfter: secondsUntil(window.expiresAt, now()) });
  window.tries++;
  state.floodWindows.set(key, window);
}

export function forgetTries({ state }: Backend, key: string): void {
  state.floodWindows.delete(key);
}
