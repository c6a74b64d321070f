// The timers are looked up on globalThis at each call, so that a test's fake clock moves the app
// and its libraries together.

import { isAlive } from "./internal/lifetime";

/** A longer delay overflows the runtime's timer, which then fires at once. */
const MAX_DELAY_MS = 2147483647;

export function now(): number {
  return Date.now();
}

/** The time at which this run of the app began. */
export function launchedAt(): number {
  return performance.timeOrigin;
}

export function setTimer(run: () => void, ms: number): () => void {
  let handle: ReturnType<typeof setTimeout>;
  const arm = (left: number) => {
    if (!isAlive()) return;
    handle =
      left > MAX_DELAY_MS ? setTimeout(() => arm(left - MAX_DELAY_MS), MAX_DELAY_MS) : setTimeout(run, left);
  };
  arm(ms);
  return () => clearTimeout(handle);
}

export function setRepeating(run: () => void, ms: number): () => void {
  const tick = () => {
    cancel = setTimer(tick, ms);
    run();
  };
  let cancel = setTimer(tick, ms);
  return () => cancel();
}

/** Also fires while the app is hidden: a hidden tab still runs its timers once a second. */
export function setBackgroundTimer(run: () => void, ms: number): () => void {
  return setTimer(run, ms);
}

export function wait(ms: number): Promise<void> {
  return new Promise((resolve) => setTimer(resolve, ms));
}

/** Runs at every frame until it is cancelled. */
export function onFrame(run: (msSinceFirstFrame: number) => void): () => void {
  let firstFrameAt: number | undefined;
  const frame = (time: number) => {
    handle = requestAnimationFrame(frame);
    firstFrameAt ??= time;
    run(time - firstFrameAt);
  };
  let handle = requestAnimationFrame(frame);
  return () => cancelAnimationFrame(handle);
}

/** Lets input, frames and timers have their turn. A timer would be slow for that, in a hidden tab very slow. */
export function nextTurn(): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(undefined);
  });
}
