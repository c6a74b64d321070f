import { useEffect, useMemo, useState } from "react";
import type { Streak } from "../../chatdata/model/streak";
import { stopAll } from "../../foundation/async/stop";
import { now, setRepeating, setTimer } from "../../platform/clock";
import { nextBoundaryMs, type StreakConfig, streakPhase } from "../../wire/streakTime";

/** The clock moves a little after a boundary, so that the new time lies inside the new period. */
const PAST_BOUNDARY_MS = 1000;
const REFRESH_EVERY_MS = 10 * 60 * 1000;

type Conversations = readonly { streak?: Streak }[] | Readonly<Record<string, { streak?: Streak }>>;

function earliestChange(conversations: Conversations, time: number, config: StreakConfig): number {
  let earliest = Infinity;
  for (const { streak } of Object.values(conversations)) {
    if (!streak) continue;
    const boundary = nextBoundaryMs(streak, time, config.pauses) ?? Infinity;
    earliest = Math.min(earliest, boundary, streakPhase(streak, time, config).restoreUntil ?? Infinity);
  }
  return earliest;
}

/** The time to draw these streaks by. It moves when a period or a restore window of one of them ends. */
export function useStreakClock(conversations: Conversations, config: StreakConfig): number {
  const [time, setTime] = useState(now);
  const earliest = useMemo(() => earliestChange(conversations, time, config), [conversations, time, config]);

  useEffect(() => {
    const refresh = () => setTime(now());
    const stops = [setRepeating(refresh, REFRESH_EVERY_MS)];
    if (earliest < Infinity) stops.push(setTimer(refresh, Math.max(0, earliest + PAST_BOUNDARY_MS - now())));
    return stopAll(stops);
  }, [earliest]);

  return time;
}
