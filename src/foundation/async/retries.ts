// Whatever failed is asked for again through this file: after pauses that grow, and at once when the connection
// or the user returns.

import { setTimer } from "../../platform/clock";
import { onReturn } from "../onReturn";
import { type Stop, stopAll } from "./stop";

const FIRST_PAUSE_MS = 1000;
const MAX_PAUSE_MS = 60_000;

export type Retries = ReturnType<typeof createRetries>;

/** For work that may also be started by others. Each failure in a row under one key doubles its pause. */
export function createRetries() {
  const failing = new Map<string, { nextPauseMs: number; stopWaiting?: Stop }>();

  function forget(key: string): void {
    failing.get(key)?.stopWaiting?.();
    failing.delete(key);
  }

  /** Does nothing while a repeat under that key is waiting. */
  function later(key: string, repeat: () => void): void {
    const retry = failing.get(key) ?? { nextPauseMs: FIRST_PAUSE_MS };
    failing.set(key, retry);
    if (retry.stopWaiting) return;
    const pauseMs = retry.nextPauseMs;
    const repeatNow = (nextPauseMs: number) => {
      retry.stopWaiting?.();
      retry.stopWaiting = undefined;
      retry.nextPauseMs = nextPauseMs;
      repeat();
    };
    retry.stopWaiting = stopAll([
      setTimer(() => repeatNow(Math.min(2 * pauseMs, MAX_PAUSE_MS)), pauseMs),
      onReturn(() => repeatNow(FIRST_PAUSE_MS)),
    ]);
  }

  return {
    /** For after a success, or when the work is not wanted any more. */
    forget,

    later,

    /** Completes when the next try is due. */
    due: (key: string) => new Promise<void>((goOn) => later(key, goOn)),

    forgetAll(): void {
      for (const key of failing.keys()) forget(key);
    },
  };
}

/** Completes after the pause, and at once when the connection or the user returns. */
export function pauseUnlessBack(pauseMs: number): Promise<void> {
  return new Promise((resolve) => {
    const goOn = () => {
      stopWaiting();
      resolve();
    };
    const stopWaiting = stopAll([setTimer(goOn, pauseMs), onReturn(goOn)]);
  });
}

/** Runs the work now, and again after each failure, until it succeeds or the returned function is called. */
export function untilDone(work: () => Promise<unknown>, warning: string): Stop {
  const retries = createRetries();
  let isWanted = true;
  async function attempt(): Promise<void> {
    try {
      await work();
    } catch (error) {
      console.warn(warning, error);
      if (isWanted) retries.later("work", () => void attempt());
    }
  }
  void attempt();
  return () => {
    isWanted = false;
    retries.forgetAll();
  };
}
