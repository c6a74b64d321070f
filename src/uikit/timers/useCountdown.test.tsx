/*
 * Runs the countdown hooks on fake timers, where the clock and the ticks can be moved apart.
 * `pass` moves both together inside `act`, so that React has applied the new state before a test
 * reads it.
 */
import { act, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { useCountdown } from "./useCountdown";
import { usePinPause } from "./usePinPause";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms));

it("counts down to 0 and stops, whatever its argument becomes", () => {
  const { result, rerender } = renderHook(useCountdown, { initialProps: 3 });
  pass(1000);
  rerender(60);
  expect(result.current.seconds).toBe(2);

  pass(2000);
  expect([result.current.seconds, vi.getTimerCount()]).toEqual([0, 0]);
});

it("gives a restart whole seconds, also from the same number", () => {
  const { result, unmount } = renderHook(() => useCountdown(3));
  // The old tick was due at 2000 ms. The restart at 1900 replaces that interval, so the next tick
  // comes at 2900: 999 ms later the count is still 3, and 1 ms more makes it 2.
  pass(1900);
  act(() => result.current.restart(3));
  pass(999);
  expect(result.current.seconds).toBe(3);
  pass(1);
  expect(result.current.seconds).toBe(2);

  unmount();
  expect(vi.getTimerCount()).toBe(0);
});

it("has gone on while the phone held the page", () => {
  const { result } = renderHook(() => useCountdown(60));
  pass(1000);
  // Only the clock jumps here and no tick fires. The next tick finds 52 of the 60 seconds gone and
  // shows 8, where counting ticks would show 58.
  vi.setSystemTime(Date.now() + 50_000);
  pass(1000);
  expect(result.current.seconds).toBe(8);
});

it("follows a PIN pause as it is set and lifted", () => {
  const { result, rerender } = renderHook<number, string | null>(usePinPause, { initialProps: null });
  expect(result.current).toBe(0);

  rerender(new Date(Date.now() + 29_500).toISOString());
  pass(1000);
  // After one second 28.5 remain of the 29.5, and a started second counts as a whole one.
  expect(result.current).toBe(29);

  rerender(null);
  expect(result.current).toBe(0);
});
