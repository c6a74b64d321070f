export interface Holds {
  longestMs: number;
  /** How often it was held for longer than the limit. */
  overLimit: number;
}

export const HOLD_LIMIT_MS = 50;

/** Notes how late a busy timer fires, until the result is called. A thread that the system sets aside counts too. */
export function watchEventLoop(): () => Holds {
  const holds = { longestMs: 0, overLimit: 0 };
  let last = performance.now();
  function tick() {
    const heldMs = performance.now() - last;
    last += heldMs;
    holds.longestMs = Math.max(holds.longestMs, heldMs);
    if (heldMs > HOLD_LIMIT_MS) holds.overLimit += 1;
  }
  const timer = setInterval(tick, 1);
  return () => {
    clearInterval(timer);
    tick();
    return holds;
  };
}
