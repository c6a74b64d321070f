/*
 * Checks the rounding of the hours left, the moment at which a mood stops being visible, and which
 * moods count as the same.
 */
import { expect, it } from "vitest";
import { isMoodVisible, moodHoursLeft, sameMoodRef } from "./mood";

const mood = { id: "m", hasVideo: false, until: "2030-01-01T12:00:00Z" };
const minutesBefore = (minutes: number) => Date.parse(mood.until) - minutes * 60_000;

// 90 minutes are 1.5 hours and round up, 89 round down, and 10 round to 0 and are raised to 1.
it.each([
  [90, 2, true],
  [89, 1, true],
  [10, 1, true],
  [0, 1, false],
])("%d minutes before its end a mood has %d hours left, visible: %s", (minutes, hours, visible) => {
  expect(moodHoursLeft(mood.until, minutesBefore(minutes))).toBe(hours);
  expect(isMoodVisible(mood, minutesBefore(minutes))).toBe(visible);
});

it.each([
  [mood, { ...mood, kind: null }, true],
  [mood, { ...mood, kind: "calm" }, false],
  [mood, null, false],
  [undefined, null, true],
])("tells moods apart (%#)", (a, b, same) => {
  expect(sameMoodRef(a, b)).toBe(same);
});
