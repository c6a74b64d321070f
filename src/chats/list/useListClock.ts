import { useEffect, useState } from "react";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { onForeground } from "../../foundation/onForeground";
import { now, setTimer } from "../../platform/clock";

/**
 * The time for rows that are drawn only when something changes. It moves when they would look different:
 * at midnight, when a mute ends, and after the app has slept.
 */
export function useListClock(conversations: Readonly<Record<string, ConversationMeta>>): number {
  const [time, setTime] = useState(now);
  const nextChange = Object.values(conversations).reduce(
    (soonest, { muteUntil = 0 }) => (muteUntil > time ? Math.min(soonest, muteUntil) : soonest),
    new Date(time).setHours(24, 0, 0, 0),
  );

  // A timer may fire a little early, which must not leave the clock short of the change.
  useEffect(() => setTimer(() => setTime(Math.max(now(), nextChange)), nextChange - now()), [nextChange]);
  useEffect(() => onForeground(() => setTime(now())), []);
  return time;
}
