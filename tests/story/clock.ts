import { performance } from "node:perf_hooks";
import { vi } from "vitest";

// Phones and server share one clock. It keeps real time while any of them is at work, and runs far ahead
// whenever all of them only wait, so that a minute of theirs passes in a moment.

const PULSE_MS = 1;
/** Less work than this within a pulse is the pulse's own. */
const IDLE_SHARE = 0.5;
/** A file or a cipher may be at work on another thread for so many pulses. */
const IDLE_PULSES = 3;
/** Shorter than any deadline of the app, so that an answer which is on its way is never given up. */
const LEAP_MS = 200;

export const MINUTE_MS = 60_000;

const { setTimeout: setRealTimer, clearTimeout: clearRealTimer } = globalThis;

/** Gives the function that stops the clock and brings back the real one. */
export function startClock(): () => void {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "Date"] });
  let idlePulses = 0;
  let seen = performance.eventLoopUtilization();
  let at = performance.now();
  let pulse = setRealTimer(beat, PULSE_MS);

  function beat() {
    const { utilization } = performance.eventLoopUtilization(seen);
    const passedMs = performance.now() - at;
    idlePulses = utilization < IDLE_SHARE ? idlePulses + 1 : 0;
    seen = performance.eventLoopUtilization();
    at = performance.now();
    vi.advanceTimersByTime(Math.round(idlePulses > IDLE_PULSES ? LEAP_MS : passedMs));
    pulse = setRealTimer(beat, PULSE_MS);
  }
  return () => {
    clearRealTimer(pulse);
    vi.useRealTimers();
  };
}

/** The next time anybody looks at a clock, it is a day later. No timer has run meanwhile, as on phones that sleep. */
export const sleepADay = () => vi.setSystemTime(Date.now() + 24 * 3_600_000);

/** Lets so much of the clock's time pass. */
export const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** Gives what `check` gives once it no longer throws, and its last error after a minute of the clock's time. */
export async function soon<Result>(check: () => Result | Promise<Result>, everyMs = 50): Promise<Result> {
  const deadline = Date.now() + MINUTE_MS;
  for (;;) {
    try {
      return await check();
    } catch (error) {
      if (Date.now() > deadline) throw error;
      await pause(everyMs);
    }
  }
}
