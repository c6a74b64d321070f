/*
 * Turns the state of a streak into what the card shows: its text rows, the marks of its stage
 * track and the view for the style tiles. The functions are pure and return text keys with
 * parameters, so the components do the translating and drawing. Times come in as milliseconds
 * left, already worked out by the caller.
 */
import type { TextKey } from "../../../foundation/i18n/bundles";
import { STREAK_STAGES, type StreakView } from "../../../uikit/streaks/streakView";
import type { RestoreLimits } from "../restore/restoreView";
import { plainView } from "../streakState";

/**
 * Null stands for a time that does not apply, and absent restores mean that the limits are not
 * known.
 */
export interface CardFacts {
  periodLeftMs: number | null;
  restoreLeftMs: number | null;
  restores?: RestoreLimits;
}

export interface CardRow {
  key: TextKey;
  params?: Record<string, number>;
  headline?: true;
}

const MINUTE_MS = 60_000;

/**
 * Rounds up to whole minutes, so 61,000 ms gives 2 minutes and 3,601,000 ms gives 1 h 1 min. A
 * negative time counts as 0.
 */
function hoursMinutes(ms: number) {
  const minutes = Math.max(0, Math.ceil(ms / MINUTE_MS));
  return { h: Math.floor(minutes / 60), m: minutes % 60 };
}

/**
 * No row appears once the time has run out.
 */
const timeRows = (key: TextKey, ms: number | null): CardRow[] =>
  ms !== null && ms > 0 ? [{ key, params: hoursMinutes(ms) }] : [];

/**
 * Free restores are named before credits, so credits stay unmentioned while a free one is left.
 */
function restoresRow({ freeLeft, credits }: RestoreLimits): CardRow {
  if (freeLeft > 0) return { key: "streak.card.restoreFree", params: { n: freeLeft } };
  if (credits > 0) return { key: "streak.card.restoreCredits", params: { n: credits } };
  return { key: "streak.card.restoreNoFree" };
}

export function streakCardRows(
  view: StreakView,
  { periodLeftMs, restoreLeftMs, restores }: CardFacts,
): CardRow[] {
  const { kind, length, best, next, halfDay } = view;
  const turn: CardRow[] = halfDay ? [{ key: `streak.card.${halfDay}` }] : [];
  if (kind === "none") return halfDay ? turn : [{ key: "streak.card.none" }];

  const record: CardRow = { key: "streak.card.best", params: { n: best } };
  if (kind === "broken") {
    return [
      { key: "streak.card.broken", params: { n: length }, headline: true },
      record,
      ...timeRows("streak.card.restoreLeft", restoreLeftMs),
      { key: "streak.card.restartWarning" },
      ...(restores ? [restoresRow(restores)] : []),
    ];
  }

  const head: CardRow[] = [
    { key: "streak.card.days", params: { n: length }, headline: true },
    record,
    next === null ? { key: "streak.card.max" } : { key: "streak.card.toNext", params: { n: next - length } },
  ];
  if (kind === "alive") return [...head, ...turn, ...timeRows("streak.card.left", periodLeftMs)];
  // Unlike the other timed rows, this one stays at zero, because its text also says that the
  // streak is gray.
  if (periodLeftMs === null) return [...head, ...turn];
  return [...head, { key: "streak.card.gray", params: hoursMinutes(periodLeftMs) }, ...turn];
}

export interface StageMark {
  stage: number;
  days: number;
  reached: boolean;
  current: boolean;
}

/**
 * At stage 3 the marks 1 to 3 are reached and only 3 is current. Without a streak the present
 * stage is 0, so no mark is either.
 */
export function streakStageTrack(view: StreakView): StageMark[] {
  const present = view.kind === "none" ? 0 : view.stage;
  return STREAK_STAGES.map((days, index) => {
    const stage = index + 1;
    return { stage, days, reached: stage <= present, current: stage === present };
  });
}

/** From this stage on the art of every style is complete. */
const PREVIEW_STAGE = 3;
const PREVIEW_LENGTH = 45;

/**
 * A view that is far enough along is returned as it is. Otherwise the tiles show a streak of 45
 * days that keeps only the colour, and best is raised to at least 45 so that it is not below the
 * length.
 */
export function streakPreviewView(view: StreakView): StreakView {
  if (view.kind !== "none" && view.stage >= PREVIEW_STAGE) return view;
  const kind = view.kind === "gray" || view.kind === "broken" ? "gray" : "alive";
  return plainView(kind, { length: PREVIEW_LENGTH, best: Math.max(view.best, PREVIEW_LENGTH) });
}
