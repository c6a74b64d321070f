/*
 * Checks when the "connecting" indicator appears and hides as channels and activities come and go.
 * The store is a single shared object, so the tests drive its real actions on a fake clock that
 * starts at 0, and reset it after each test.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { trackActivity, useConnectionStore } from "./connectionStore";

const { setChannelPhase, forgetChannel, reset } = useConnectionStore.getState();

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => {
  reset();
  vi.useRealTimers();
});

// Phases alternate from "connecting". In the second row the indicator shows at 600; at 1300 it has
// been visible for 700 ms, so the remaining 500 ms put hiding at 1800.
it.each([
  ["never shows for a short spell", [0, 400], []],
  ["shows late and stays its least time", [0, 1300], [600, 1800]],
  ["hides at once after a long spell", [0, 5000], [600, 5000]],
  ["stays through a short break", [0, 800, 1100, 4000], [600, 4000]],
  ["starts its delay anew after a break", [0, 500, 550, 3000], [1150, 3000]],
])("the indicator %s", (_, phaseChanges, flips) => {
  const seen: number[] = [];
  const stop = useConnectionStore.subscribe((state, before) => {
    if (state.indicator !== before.indicator) seen.push(Date.now());
  });
  for (const [index, time] of phaseChanges.entries()) {
    vi.advanceTimersByTime(time - Date.now());
    setChannelPhase("/hub/app", index % 2 ? "online" : "connecting");
  }
  vi.runAllTimers();
  stop();
  expect(seen).toEqual(flips);
});

// Shown at 600, then the clock drops by an hour. Without the absolute value, the time left would
// come to over an hour instead of 0.
it("the indicator hides though a wrong clock was put back meanwhile", () => {
  setChannelPhase("/hub/app", "connecting");
  vi.advanceTimersByTime(1000);
  vi.setSystemTime(-3_600_000);
  setChannelPhase("/hub/app", "online");
  vi.advanceTimersByTime(1200);
  expect(useConnectionStore.getState().indicator).toBe(false);
});

it("is not busy with a channel that was forgotten", () => {
  setChannelPhase("/hub/app", "connecting");
  forgetChannel("/hub/app");
  expect(vi.getTimerCount()).toBe(0);
});

it("stays busy until the last of overlapping runs has ended, failed or not", async () => {
  const slow = trackActivity("chat.load", () => new Promise((resolve) => setTimeout(resolve, 700, "page")));
  await expect(trackActivity("chat.load", () => Promise.reject(new Error("broken")))).rejects.toThrow(
    "broken",
  );
  await vi.advanceTimersByTimeAsync(700);
  expect(await slow).toBe("page");
  // Shown at 600 and idle at 700, the indicator still has 1100 ms to stay.
  expect(useConnectionStore.getState().indicator).toBe(true);
  expect(useConnectionStore.getState().activities).toEqual({});
});
