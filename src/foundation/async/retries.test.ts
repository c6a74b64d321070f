/*
 * Runs `untilDone` on fake time against work that fails a set number of times, and compares the
 * moments of its tries.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { testPlatform as t } from "../../platform/testing";
import { announceConnection } from "../onReturn";
import { untilDone } from "./retries";

beforeEach(async () => {
  await t.reset();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.useFakeTimers({ now: 0 });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** The times at which work that fails `failures` times is tried. */
function watchAttempts(failures: number) {
  const times: number[] = [];
  const stop = untilDone(async () => {
    times.push(Date.now());
    if (times.length <= failures) throw new Error("unreachable");
  }, "failed:");
  return { times, stop };
}

it("pauses longer after each failure, and ends with the first success", async () => {
  const { times } = watchAttempts(8);
  await vi.advanceTimersByTimeAsync(1e6);
  // The pauses are 1, 2, 4, 8, 16 and 32 seconds, then 60 twice, since 64 is cut to the maximum:
  // 63 + 60 = 123.
  expect(times.map((time) => time / 1000)).toEqual([0, 1, 3, 7, 15, 31, 63, 123, 183]);
});

it.each([
  ["the network", () => t.network.set({ type: "wifi", isConnected: true })],
  ["the server", announceConnection],
  ["the user", () => t.appState.set("active")],
])("tries at once when %s returns, and with short pauses again", async (_, comeBack) => {
  t.network.set({ type: "none", isConnected: false });
  t.appState.set("background");
  const { times } = watchAttempts(5);
  await vi.advanceTimersByTimeAsync(10_000);
  comeBack();
  await vi.advanceTimersByTimeAsync(1e6);
  // After the fourth failure, at 7000, the next try would be due at 15,000. The return at 10,000
  // brings it forward and resets the pause, so the sixth try follows 1000 later and succeeds.
  expect(times).toEqual([0, 1000, 3000, 7000, 10_000, 11_000]);
});

it("does not begin anew once it was stopped, not even by a failure that comes late", async () => {
  const { times, stop } = watchAttempts(9);
  stop();
  // The first try has begun, but its failure is handled only now, after `stop`, and must not
  // schedule a repeat.
  await vi.advanceTimersByTimeAsync(0);
  announceConnection();
  await vi.advanceTimersByTimeAsync(1e6);
  expect(times).toEqual([0]);
});
