/*
 * Checks how near the server clock comes to the true time after a single answer.
 */
import { expect, it } from "vitest";
import { createServerClock } from "./serverClock";

it.each([
  ["a slow clock", -300_000, 0, 1000],
  ["a fast clock", 300_000, 0, 1000],
  ["a good clock on a slow line", 0, 0, 0],
  ["a good clock, and a time without its fractions", 0, 999, 0],
])("knows the server's time after one answer, with %s", (_, deviceIsOff, cutMs, error) => {
  let time = 1_000_000;
  const clock = createServerClock(() => time + deviceIsOff);
  const noteServerTime = clock.ask();
  time += 2000;
  // The server writes its time halfway through the two-second exchange, 1000 ms before the answer
  // arrives.
  noteServerTime(time - 1000 - cutMs, cutMs);
  expect(Math.abs(clock.now() - time)).toBeLessThanOrEqual(error);
});
