/*
 * Feeds made-up times to the throttle and checks its three rules: growing silence, what makes two
 * errors the same kind, and when old kinds are forgotten.
 */
import { expect, it } from "vitest";
import { createErrorThrottle } from "./errorThrottle";

const MINUTE_MS = 60_000;

it("doubles the silence after each report, up to half an hour", () => {
  const mayReport = createErrorThrottle();
  const minutes = Array.from({ length: 100 }, (_, minute) => minute);
  // Silences of 1, 2, 4, 8 and 16 minutes lead to minute 31; from there each lasts 30, giving 61
  // and 91.
  expect(minutes.filter((minute) => mayReport("api", "500", minute * MINUTE_MS))).toEqual([
    0, 1, 3, 7, 15, 31, 61, 91,
  ]);
});

it.each([
  ["numbers", "console_error", "07:05 message 7 failed", false],
  ["tag", "api", "23:59 message 12345 failed", true],
  ["words", "console_error", "23:59 message 12345 lost", true],
])("tells errors apart by their %s: %s, %s → %s", (_, tag, message, reported) => {
  const mayReport = createErrorThrottle();
  mayReport("console_error", "23:59 message 12345 failed", 0);
  expect(mayReport(tag, message, 1)).toBe(reported);
});

it.each([
  [99, false],
  [100, true],
])("with %i kinds on record, forgets the quiet ones: %s", (kinds, forgotten) => {
  const mayReport = createErrorThrottle();
  for (let kind = 0; kind < kinds; kind++) mayReport(`tag${kind}`, "", 0);
  // With 100 kinds on record this clears all that are 30 minutes old, and tag0 starts over. With
  // 99 nothing is cleared, so tag0's second report brings two minutes of silence and minute 31 is
  // too early.
  mayReport("new", "", 30 * MINUTE_MS);
  mayReport("tag0", "", 30 * MINUTE_MS);
  // Only a forgotten kind starts over with the one-minute window.
  expect(mayReport("tag0", "", 31 * MINUTE_MS)).toBe(forgotten);
});
