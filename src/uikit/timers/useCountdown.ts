import { useCallback, useEffect, useState } from "react";
import { setRepeating } from "../../platform/clock";

const TICK_MS = 1000;

interface Countdown {
  seconds: number;
  restart(seconds: number): void;
}

/** Counts down once a second to 0. Only the first `initialSeconds` counts; later ones need `restart`. */
export function useCountdown(initialSeconds: number): Countdown {
  // The state is an object, so that restarting from the same number still counts as a new run.
  const [run, setRun] = useState({ from: initialSeconds });
  const [seconds, setSeconds] = useState(initialSeconds);

  useEffect(() => {
    let left = run.from;
    if (left === 0) return;
    const stop = setRepeating(() => {
      left = left > 1 ? left - 1 : 0;
      setSeconds(left);
      if (left === 0) stop();
    }, TICK_MS);
    return stop;
  }, [run]);

  const restart = useCallback((from: number) => {
    setRun({ from });
    setSeconds(from);
  }, []);

  return { seconds, restart };
}
