/** The lengths, in days, at which a streak reaches its stages. */
export const STREAK_STAGES: readonly number[] = [3, 7, 30, 90, 180, 365];

/** "broken" has ended and can still be restored. */
export type StreakKind = "none" | "alive" | "gray" | "broken";

/** What a conversation's streak looks like at one moment, to one user. */
export interface StreakView {
  kind: StreakKind;
  /** In days. */
  length: number;
  best: number;
  /** How many of `STREAK_STAGES` the length has reached. */
  stage: number;
  /** The length at which the next stage begins; null after the last. */
  next: number | null;
  /** Towards `next`, from 0 to 1. */
  progress: number;
  /** Whose half of the current day is still missing. */
  halfDay: "mine" | "peer" | null;
  restoreUntil: number | null;
}

/** The stages that there are pictures for. */
export const DRAWN_STAGES = [1, 2, 3, 4, 5, 6] as const;

export type Stage = (typeof DRAWN_STAGES)[number];

/** A streak that has reached no stage yet is drawn as the first. */
export function clampStage(stage: number): Stage {
  return DRAWN_STAGES.findLast((drawn) => drawn <= stage) ?? 1;
}
