/*
 * Checks which way each formatter rounds and which lengths it treats as zero.
 */
import { expect, it } from "vitest";
import { formatCallDuration, formatCountdown, formatMediaDuration, formatMediaLength } from "./durations";

// 59.9 is cut to 59, 0.2 goes up to 1, and 3,599,500 ms round to 3600 seconds, written "60:00"
// without hours.
it.each([
  [formatCallDuration, 59.9, "59 с"],
  [formatCallDuration, 179, "2 мин"],
  [formatCountdown, 0.2, "0:01"],
  [formatCountdown, 65, "1:05"],
  [formatMediaDuration, 3_599_500, "60:00"],
  [formatMediaDuration, -5000, "00:00"],
  [formatMediaDuration, Number.NaN, "00:00"],
  [formatMediaLength, 3_600_000, "1 ч"],
  [formatMediaLength, 3_661_000, "1 ч 1 мин"],
  [formatMediaLength, 59_500, "1 мин"],
  [formatMediaLength, 61_000, "1 мин 1 сек"],
  [formatMediaLength, 0, "0 сек"],
])("%o writes %d as %s", (format, length, text) => {
  expect(format(length)).toBe(text);
});
