import { useEffect, useEffectEvent, useState } from "react";
import { onForeground } from "../../foundation/onForeground";
import { now, setRepeating, setTimer } from "../../platform/clock";

const CHECK_EVERY_MS = 30_000;

/** The time for what is drawn only when something changes. It moves at `nextChange`, when that would look different. */
export function useSteppingClock(nextChange: (time: number) => number): number {
  const [time, setTime] = useState(now);
  const next = nextChange(time);

  // A timer may fire a little early, which must not leave the clock short of the change.
  useEffect(() => setTimer(() => setTime(Math.max(now(), next)), next - now()), [next]);

  // That timer stands still while the phone sleeps, and knows nothing of a new time zone or a clock that was set.
  const check = useEffectEvent(() => {
    if (nextChange(now()) !== next) setTime(now());
  });
  useEffect(() => onForeground(() => check()), []);
  useEffect(() => setRepeating(() => check(), CHECK_EVERY_MS), []);
  return time;
}
