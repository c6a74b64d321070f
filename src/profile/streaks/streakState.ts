// This folder shows for how many days in a row a conversation has been kept up. The server counts; the client
// works out from the time whether a streak is alive, at risk or broken.

import type { Streak } from "../../chatdata/model/streak";
import { STREAK_STAGES, type StreakKind, type StreakView } from "../../uikit/streaks/streakView";
import { anchorOf, periodOf, type StreakConfig, streakPhase } from "../../wire/streakTime";

export const stageOf = (length: number) => STREAK_STAGES.filter((days) => days <= length).length;

export const nextStage = (length: number) => STREAK_STAGES.find((days) => days > length) ?? null;

export function progressToNext(length: number): number {
  const next = nextStage(length);
  const previous = STREAK_STAGES.findLast((days) => days <= length) ?? 0;
  return next === null ? 1 : (length - previous) / (next - previous);
}

/** The view holds all that the art needs, but neither whose turn it is nor the restore window. */
export function plainView(kind: StreakKind, streak: Pick<Streak, "length" | "best"> | undefined): StreakView {
  const length = kind === "none" ? 0 : (streak?.length ?? 0);
  return {
    kind,
    length,
    best: streak?.best ?? 0,
    stage: stageOf(length),
    next: nextStage(length),
    progress: progressToNext(length),
    halfDay: null,
    restoreUntil: null,
  };
}

export function streakState(
  streak: Streak | undefined,
  now: number,
  myUserId: string,
  config: StreakConfig,
): StreakView {
  const { kind, restoreUntil } = streakPhase(streak, now, config);
  const halfDay = kind === "broken" ? null : missingHalf(streak, now, myUserId, config);
  return { ...plainView(kind, streak), halfDay, restoreUntil };
}

/** "mine" means that the viewer has not written yet. */
function missingHalf(streak: Streak | undefined, now: number, myUserId: string, { pauses }: StreakConfig) {
  const anchor = anchorOf(streak);
  if (anchor === null || !streak?.halfDayBy || streak.halfDayPeriod !== periodOf(anchor, now, pauses))
    return null;
  return streak.halfDayBy === myUserId ? "peer" : "mine";
}
