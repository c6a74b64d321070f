/*
 * Checks the shape of a mood, tells whether it is still visible and for how many hours, and
 * compares two moods. The end of a mood is first converted by `serverClock`, because `now` is the
 * phone's time in milliseconds.
 */
import { isRecord } from "../../foundation/json";
import { serverClock } from "../../session/serverClock";
import type { MoodRef as WireMoodRef } from "../../wire/records";

const HOUR_MS = 3_600_000;

export type MoodRef = Omit<WireMoodRef, "kind"> & { kind?: string | null };

/** The absence of a mood counts as valid too. */
export function isMoodRefShape(value: unknown): value is MoodRef | null | undefined {
  if (value === null || value === undefined) return true;
  return (
    isRecord(value) &&
    typeof value.id === "string" &&
    typeof value.hasVideo === "boolean" &&
    typeof (value.kind ?? "") === "string" &&
    typeof value.until === "string"
  );
}

export function isMoodVisible(mood: MoodRef | null | undefined, now: number): boolean {
  return mood ? serverClock.toPhoneTime(mood.until) > now : false;
}

/** A mood that is still shown never has "0 hours" left. */
export function moodHoursLeft(until: string, now: number): number {
  // `Math.max` would pass NaN on, so `|| 0` turns it into 0 first, and the result is then 1.
  return Math.max(1, Math.round((serverClock.toPhoneTime(until) - now) / HOUR_MS) || 0);
}

export function sameMoodRef(a: MoodRef | null | undefined, b: MoodRef | null | undefined): boolean {
  // Null and undefined both stand for no mood, so two absent moods are the same.
  if (!a || !b) return !a && !b;
  return (
    a.id === b.id && a.hasVideo === b.hasVideo && (a.kind ?? null) === (b.kind ?? null) && a.until === b.until
  );
}
