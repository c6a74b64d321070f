/*
 * Checks the functions that turn a pending switch into a line of text, a progress value and a
 * layout. Times are seconds from the epoch with now fixed at 0, so negative ones lie in the past.
 */
import { expect, it } from "vitest";
import type { PrimarySwitchPending } from "../../wire/account";
import { timeLeftLine, waitingLayout, waitProgress } from "./primarySwitchView";

const at = (seconds: number) => new Date(seconds * 1000).toISOString();

it.each([
  [at(59), "меньше минуты"],
  [at(-600), "меньше минуты"],
  [at(3599), "59 мин"],
  [at(3660), "1 ч 1 мин"],
])("until %s there is %s left", (until, line) => {
  expect(timeLeftLine(until, 0)).toBe(line);
});

// An end that is not after the start, or a date that does not parse, counts as no progress.
it.each([
  [at(-10), at(10), 0.5],
  [at(5), at(10), 0],
  [at(-10), at(-5), 1],
  [at(0), at(0), 0],
  ["never", at(10), 0],
])("the wait from %s to %s stands at %d", (start, end, progress) => {
  expect(waitProgress(start, end, 0)).toBe(progress);
});

it.each<[string, Partial<PrimarySwitchPending>, object]>([
  ["a contested switch cannot be confirmed by PIN", {}, { mode: "contested", pin: false, setupHint: true }],
  [
    "a switch whose chats are on their way waits for nothing else",
    { isHandedOver: true, phoneMethods: ["sms"], contested: false },
    { mode: "moving", phone: false, pin: false, setupHint: false },
  ],
])("%s", (_, differences, layout) => {
  // The base case is contested although a PIN is available, so the first row proves which of the
  // two wins.
  const pending: Partial<PrimarySwitchPending> = { contested: true, pinAvailable: true, phoneMethods: [] };
  expect(waitingLayout({ ...pending, ...differences } as PrimarySwitchPending)).toMatchObject(layout);
});
