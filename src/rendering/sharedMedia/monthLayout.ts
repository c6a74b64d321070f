import { clampFraction } from "../../uikit/indicators/fraction";
import { type MonthBucket, monthKeyYear } from "./months";
import type { GridMetrics } from "./sharedRows";

/**
 * The grid of the whole history, as if every item were loaded. Items load newest first, so each loaded
 * month stands in the list exactly where this says.
 */
export interface MonthLayout {
  months: { key: number; offset: number; height: number }[];
  total: number;
}

export interface YearMark {
  year: number;
  /** Of the rail's travel. */
  fraction: number;
}

/** A shorter grid is scrolled through faster than a rail is found. */
export const RAIL_MIN_SCREENS = 3;

export function gridLayout(
  buckets: readonly MonthBucket[],
  columns: number,
  metrics: GridMetrics,
): MonthLayout {
  const layout: MonthLayout = { months: [], total: 0 };
  for (const { key, count } of buckets) {
    const height = metrics.header + Math.ceil(count / columns) * metrics.tile;
    layout.months.push({ key, offset: layout.total, height });
    layout.total += height;
  }
  return layout;
}

export function maxScroll(layout: MonthLayout, viewport: number): number {
  return Math.max(0, layout.total - viewport);
}

export function fractionOfMonth(layout: MonthLayout, viewport: number, month: number): number {
  const range = maxScroll(layout, viewport);
  const offset = layout.months.find(({ key }) => key === month)?.offset ?? 0;
  return range === 0 ? 0 : clampFraction(offset / range);
}

export function monthAtFraction(layout: MonthLayout, viewport: number, fraction: number): number | null {
  const target = clampFraction(fraction) * maxScroll(layout, viewport);
  return layout.months.findLast(({ offset }) => offset <= target)?.key ?? null;
}

/** A mark at the newest month of each year, except where it would come closer than `gap` to the one before. */
export function railYearMarks(layout: MonthLayout, viewport: number, gap: number): YearMark[] {
  const marks: YearMark[] = [];
  let lastYear: number | undefined;
  for (const { key } of layout.months) {
    const year = monthKeyYear(key);
    if (year === lastYear) continue;
    lastYear = year;
    const fraction = fractionOfMonth(layout, viewport, key);
    const before = marks.at(-1);
    if (!before || fraction - before.fraction >= gap) marks.push({ year, fraction });
  }
  return marks;
}

export function shouldShowRail(layout: MonthLayout, viewport: number): boolean {
  return viewport > 0 && layout.total > RAIL_MIN_SCREENS * viewport;
}
