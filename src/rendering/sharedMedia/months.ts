/*
 * Packs a local calendar month into one integer, and counts timestamps per month and then groups
 * the counts per year. Later months have larger keys, so buckets sort by plain subtraction. The
 * year grouping relies on that order.
 */
import { formatMonthYear } from "../../foundation/format/dates";

// A month's key counts the calendar months of the device's time zone from January of the year 0.

export interface MonthBucket {
  key: number;
  count: number;
}

export function monthKey(time: number): number {
  const date = new Date(time);
  // March 2024 gives 2024 * 12 + 2 = 24290; dividing by 12 gives back 2024, and the remainder is
  // 2.
  return date.getFullYear() * 12 + date.getMonth();
}

export const monthKeyYear = (key: number) => Math.floor(key / 12);
/** January is 0. */
export const monthKeyMonth = (key: number) => key % 12;
export const monthStart = (key: number) => new Date(monthKeyYear(key), monthKeyMonth(key)).getTime();
export const monthLabel = (key: number) => formatMonthYear(monthKeyYear(key), monthKeyMonth(key));

/** Newest month first. */
export function buildMonthBuckets(times: readonly number[]): MonthBucket[] {
  const counts = new Map<number, number>();
  for (const key of times.map(monthKey)) counts.set(key, (counts.get(key) ?? 0) + 1);
  return [...counts].map(([key, count]) => ({ key, count })).sort((a, b) => b.key - a.key);
}

export function groupBucketsByYear(
  buckets: readonly MonthBucket[],
): { year: number; months: MonthBucket[] }[] {
  const years: { year: number; months: MonthBucket[] }[] = [];
  for (const bucket of buckets) {
    const year = monthKeyYear(bucket.key);
    const last = years.at(-1);
    // Looks at the last group alone, so buckets of one year must stand side by side, or that year
    // appears twice.
    if (last?.year === year) last.months.push(bucket);
    else years.push({ year, months: [bucket] });
  }
  return years;
}
