import { useEffect, useState } from "react";
import { onForeground } from "../../foundation/onForeground";
import { now, setTimer } from "../../platform/clock";

/**
 * The time for what is drawn only when something changes. It moves at `nextChange`, when that would look different,
 * and after the app has slept.
 */
export function useSteppingClock(nextChange: (time: number) => number): number {
  const [time, setTime] = useState(now);
  const next = nextChange(time);

  // A timer may fire a little early, which must not leave the clock short of the change.
  useEffect(() => setTimer(() => setTime(Math.max(now(), next)), next - now()), [next]);
  useEffect(() => onForeground(() => setTime(now())), []);
  return time;
}
