/*
 * Turns millisecond timestamps into the texts for days, clock times and ages. The relative
 * formatters count calendar days between local midnights, then choose a phrase, an age or a date
 * by that count. Fields are read in the device's zone, except in `formatMoscowDate`. Words come
 * from `t`, with month names as one comma-separated list that is indexed from 0. A formatter hands
 * its `now` on to its helpers, so one text rests on one moment.
 */
import { now as currentTime } from "../../platform/clock";
import { t } from "../i18n/translate";
import { twoDigits } from "./twoDigits";

const DAY_MS = 86_400_000;
/** Moscow keeps UTC+3 all year. */
const MOSCOW_OFFSET_MS = 10_800_000;

/** "07:05" */
export function formatCallTime(ms: number): string {
  const date = new Date(ms);
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

/** "5 March 07:05" */
export function formatDayTime(ms: number): string {
  return `${dayAndMonth(new Date(ms))} ${formatCallTime(ms)}`;
}

/** "5 March 2025", whatever zone the device is in. */
export function formatMoscowDate(ms: number): string {
  // Moves the instant three hours ahead and reads it with the UTC getters, which keeps the
  // device's zone out. Local getters on this shifted date would add the zone a second time.
  const date = new Date(ms + MOSCOW_OFFSET_MS);
  return `${date.getUTCDate()} ${monthAfterDay(date.getUTCMonth())} ${date.getUTCFullYear()}`;
}

/** "Today", "Yesterday", "Two days ago", "5 March" */
export function formatCallDate(ms: number, now = currentTime()): string {
  // Negative for a future day, which matches no phrase and gets the plain date.
  const daysBack = calendarDaysBetween(ms, now);
  if (daysBack === 0) return t("time.today");
  if (daysBack === 1) return t("time.yesterday");
  if (daysBack === 2) return t("time.dayBefore");
  return shortDate(ms, now);
}

/** "07:05", "Yesterday, 07:05", "3 days ago" */
export function formatWhenShort(ms: number, now = currentTime()): string {
  const daysBack = calendarDaysBetween(ms, now);
  const time = formatCallTime(ms);
  // A time on a future day also ends here and shows only its clock time.
  if (daysBack <= 0) return time;
  if (daysBack === 1) return t("time.yesterdayAt", { time });
  if (daysBack === 2) return t("time.dayBeforeAt", { time });
  return relativeAge(ms, now);
}

/** "07:05", "Yesterday, 07:05", "3 days ago, 5 March, 07:05" */
export function formatWhen(ms: number, now = currentTime()): string {
  // Up to two days back the short text already holds the clock time. From the third day it is only
  // an age, so the date and time are added below.
  if (calendarDaysBetween(ms, now) <= 2) return formatWhenShort(ms, now);
  return t("time.agoWithDate", {
    ago: relativeAge(ms, now),
    date: shortDate(ms, now),
    time: formatCallTime(ms),
  });
}

/** "today at 07:05", "yesterday at 07:05", "5 March" */
export function formatSeenAt(ms: number, now = currentTime()): string {
  const daysBack = calendarDaysBetween(ms, now);
  const time = formatCallTime(ms);
  if (daysBack <= 0) return t("time.seenToday", { time });
  if (daysBack === 1) return t("time.seenYesterday", { time });
  return shortDate(ms, now);
}

/** "07:05", "tomorrow, 07:05", "5 March, 07:05" */
export function formatUntil(ms: number, now = currentTime()): string {
  // The arguments are swapped against the other formatters, to count forward. A moment that has
  // passed gives 0 or less and reads as a bare clock time.
  const daysAhead = calendarDaysBetween(now, ms);
  const time = formatCallTime(ms);
  if (daysAhead <= 0) return time;
  if (daysAhead === 1) return t("time.tomorrowAt", { time });
  return t("time.dateAt", { date: shortDate(ms, now), time });
}

/** January is 0. */
export function formatMonthName(month: number): string {
  return t("time.monthNamesStandalone").split(",")[month] ?? "";
}

export function formatMonthYear(year: number, month: number): string {
  return `${formatMonthName(month)} ${year}`;
}

/** Rounded, because the days on which clocks change last 23 or 25 hours. */
export function calendarDaysBetween(fromMs: number, toMs: number): number {
  return Math.round((localMidnight(toMs) - localMidnight(fromMs)) / DAY_MS);
}

export function localMidnight(ms: number): number {
  // `setHours` returns the new timestamp and changes only the `Date` made here.
  return new Date(ms).setHours(0, 0, 0, 0);
}

export function nextMidnight(ms: number): number {
  // Hour 24 rolls over to the next day's midnight, also on days of 23 or 25 hours, where adding
  // `DAY_MS` would miss it.
  return new Date(ms).setHours(24, 0, 0, 0);
}

/**
 * Called only from three days back, so the count of days is never 0. Years are rounded down: 23
 * months are 1 year.
 */
function relativeAge(ms: number, now: number): string {
  const months = wholeMonthsBetween(new Date(ms), new Date(now));
  if (months >= 12) return t("time.yearsAgo", { n: Math.floor(months / 12) });
  if (months >= 1) return t("time.monthsAgo", { n: months });
  return t("time.daysAgo", { n: calendarDaysBetween(ms, now) });
}

function wholeMonthsBetween(from: Date, to: Date): number {
  // A month counts once its day of the month is reached; the clock time is ignored. 31 January to
  // 28 February gives 1 - 1 = 0.
  const months = (to.getFullYear() - from.getFullYear()) * 12 + to.getMonth() - from.getMonth();
  return to.getDate() < from.getDate() ? months - 1 : months;
}

function shortDate(ms: number, now: number): string {
  const date = new Date(ms);
  const year = date.getFullYear();
  // The year is left out when it is also the year of `now`.
  return year === new Date(now).getFullYear() ? dayAndMonth(date) : `${dayAndMonth(date)} ${year}`;
}

function dayAndMonth(date: Date): string {
  return `${date.getDate()} ${monthAfterDay(date.getMonth())}`;
}

/** Russian puts a month that follows a day into the genitive. */
function monthAfterDay(month: number): string {
  return t("time.monthNames").split(",")[month] ?? "";
}
