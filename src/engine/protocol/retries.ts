import { setTimer } from "../../platform/clock";

const FIRST_PAUSE_MS = 1000;
const MAX_PAUSE_MS = 60_000;

export type Retries = ReturnType<typeof createRetries>;

/** Repeats work that nothing else would start again. Each failure in a row under one key doubles its pause. */
export function createRetries() {
  const failing = new Map<string, { pauseMs: number; cancel?: () => void }>();

  function forget(key: string): void {
    failing.get(key)?.cancel?.();
    failing.delete(key);
  }

  return {
    forget,

    /** Does nothing while a repeat under that key is waiting. */
    later(key: string, repeat: () => void): void {
      const retry = failing.get(key) ?? { pauseMs: FIRST_PAUSE_MS };
      failing.set(key, retry);
      retry.cancel ??= setTimer(() => {
        retry.cancel = undefined;
        retry.pauseMs = Math.min(2 * retry.pauseMs, MAX_PAUSE_MS);
        repeat();
      }, retry.pauseMs);
    },

    forgetAll(): void {
      for (const key of failing.keys()) forget(key);
    },
  };
}
