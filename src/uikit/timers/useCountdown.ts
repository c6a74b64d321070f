import { useCallback, useEffect, useState } from "react";
import { secondsUntil } from "../../foundation/format/secondsUntil";
import { now, setRepeating } from "../../platform/clock";

const TICK_MS = 1000;

interface Countdown {
  seconds: number;
  restart(seconds: number): void;
}

const deadlineIn = (seconds: number) => now() + seconds * 1000;

/**
 * Counts down once a second to 0, by the clock: the phone may hold back the ticks. Only the first `initialSeconds`
 * counts; later ones need `restart`.
 */
export function useCountdown(initialSeconds: number): Countdown {
  const [deadline, setDeadline] = useState(() => deadlineIn(initialSeconds));
  const [seconds, setSeconds] = useState(initialSeconds);

  useEffect(() => {
    if (secondsUntil(deadline, now()) === 0) return;
    const stop = setRepeating(() => {
      const left = secondsUntil(deadline, now());
      setSeconds(left);
      if (left === 0) stop();
    }, TICK_MS);
    return stop;
  }, [deadline]);

  const restart = useCallback((from: number) => {
    setDeadline(deadlineIn(from));
    setSeconds(from);
  }, []);

  return { seconds, restart };
}
