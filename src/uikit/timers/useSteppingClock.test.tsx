/*
 * Checks that the stepping clock moves only when the next midnight becomes a different one, and
 * that it redraws its user no more often than that. Time is faked and the zone fixed, since
 * `nextMidnight` depends on both.
 */
import { act, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { nextMidnight } from "../../foundation/format/dates";
import { testPlatform } from "../../platform/testing";
import { useSteppingClock } from "./useSteppingClock";

/**
 * Months count from 0, so this is 10 January at 20:00, four hours before midnight.
 */
const EVENING = Date.UTC(2027, 0, 10, 20);
const HOUR_MS = 3_600_000;

beforeEach(() => {
  vi.stubEnv("TZ", "UTC");
  vi.useFakeTimers({ now: EVENING });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

function lookAtAnotherApp(): void {
  testPlatform.appState.set("background");
  // Moves the clock without running timers, as a sleeping phone would. At 21:00 the next midnight
  // is still the same, so the check on return leaves the state alone.
  vi.setSystemTime(EVENING + HOUR_MS);
  act(() => testPlatform.appState.set("active"));
}

it.each<[string, () => void, number]>([
  ["stands still while nothing changes", () => {}, 0],
  ["stands still when the user returns on the same day", lookAtAnotherApp, 0],
  ["moves after a night's sleep, in which no timer ran", () => vi.setSystemTime(EVENING + 10 * HOUR_MS), 10],
  ["moves back with a wrong clock that is put right", () => vi.setSystemTime(EVENING - 48 * HOUR_MS), -48],
])("%s", (_, happens, hours) => {
  const draw = vi.fn(() => useSteppingClock(nextMidnight));
  const { result } = renderHook(draw);
  happens();
  // Long enough for two of the 30-second checks, but far too short for the timer set for midnight.
  // The second check must find nothing more to change.
  act(() => void vi.advanceTimersByTime(60_000));
  expect(Math.round((result.current - EVENING) / HOUR_MS)).toBe(hours);
  expect(draw).toHaveBeenCalledTimes(hours === 0 ? 1 : 2);
});

it("has its user draw once more when the time zone changes", () => {
  const { result } = renderHook(() => [useSteppingClock(nextMidnight), new Date().getHours()]);
  vi.stubEnv("TZ", "Asia/Tokyo");
  act(() => void vi.advanceTimersByTime(60_000));
  // 20:00 in UTC is 05:00 in Tokyo. The midnights of the two zones differ, so a check sets the
  // time and the hour is read again.
  expect(result.current[1]).toBe(5);
});
