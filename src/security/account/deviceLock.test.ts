/*
 * Plays short stories of app states, waits and confirmations against a device lock session, and
 * checks whether the confirmation outlives them.
 */
import { expect, it } from "vitest";
import { createDeviceLockSession } from "./deviceLock";

it.each([
  ["59 s in the background", ["background", 59, "active"], true],
  ["60 s in the background", ["background", 60, "active"], false],
  [
    "a stay that is counted from its first report",
    ["background", 30, "inactive", "background", 30, "active"],
    false,
  ],
  ["two short stays", ["background", 40, "active", "background", 40, "active"], true],
  ["a confirmation during the stay", ["background", 90, "confirm", "active"], true],
] as const)("after %s", (_, story, isConfirmed) => {
  // The stories move this clock by hand. A number counts seconds, so 59 adds 59000 ms, just under
  // the limit of 60000, while 60 reaches it and drops the confirmation.
  let now = 0;
  const session = createDeviceLockSession(() => now);
  session.confirm();
  for (const step of story) {
    if (typeof step === "number") now += step * 1000;
    else if (step === "confirm") session.confirm();
    else session.onAppState(step);
  }
  expect(session.isConfirmed()).toBe(isConfirmed);
});
