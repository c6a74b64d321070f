/*
 * Measures a talk and formats its length. Each tick subtracts the start from the current time
 * instead of adding one, so late ticks cause no drift.
 */
import { useEffect, useState } from "react";
import { twoDigits } from "../../foundation/format/twoDigits";
import { now, setRepeating } from "../../platform/clock";
import type { CallStatus } from "../conference/snapshot";
import { useTalkStart } from "../conference/useTalkStart";

/** Seconds since the talk began. Time for which the other side was away counts too. */
export function useTalkClock(status: CallStatus): number {
  const isTalking = status === "talking";
  const startedAt = useTalkStart(isTalking);
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    if (!isTalking || startedAt === undefined) return;
    const tick = () => setSeconds((now() - startedAt) / 1000);
    // Without this the old value would stand for another second.
    tick();
    return setRepeating(tick, 1000);
  }, [isTalking, startedAt]);
  return seconds;
}

export function formatCallClock(seconds: number): string {
  // 3725.9 becomes 3725 and reads `1:02:05`; 65 reads `01:05`. A negative length reads as zero.
  const whole = Math.max(0, Math.floor(seconds));
  const hours = Math.floor(whole / 3600);
  const rest = `${twoDigits(Math.floor(whole / 60) % 60)}:${twoDigits(whole % 60)}`;
  return hours > 0 ? `${hours}:${rest}` : rest;
}
