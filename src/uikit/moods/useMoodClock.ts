import { useEffect, useState } from "react";
import { now, setRepeating } from "../../platform/clock";

const TICK_MS = 60_000;

// One timer serves a whole list of avatars, and runs only while one of them shows a mood.
const members = new Set<(time: number) => void>();
let stopTimer: (() => void) | undefined;

function tick(): void {
  const time = now();
  for (const member of members) member(time);
}

function join(member: (time: number) => void): () => void {
  if (members.size === 0) stopTimer = setRepeating(tick, TICK_MS);
  members.add(member);
  return () => {
    members.delete(member);
    if (members.size === 0) stopTimer?.();
  };
}

/** The time, to the minute: enough to notice that a mood has run out. */
export function useMoodClock(enabled = true): number {
  const [time, setTime] = useState(now);
  useEffect(() => {
    if (!enabled) return;
    setTime(now());
    return join(setTime);
  }, [enabled]);
  return time;
}
