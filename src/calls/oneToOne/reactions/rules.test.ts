/*
 * Checks the rules for reactions: which events are shown, how series share the limited space, and
 * what path a bubble takes.
 */
import { expect, it } from "vitest";
import { acceptCallReaction, admitFlights, flightKeyframes, planLaunches } from "./rules";

/**
 * The peer's event carries the same deviceId as this device, so the first case proves that an echo
 * needs both the user and the device to match.
 */
const EVENT = {
  type: "callReaction",
  callId: "c",
  userId: "boris",
  deviceId: "d",
  emoji: "❤️",
  count: 10,
} as const;

it.each([
  ["the peer's", {}, true],
  ["one from the user's other device", { userId: "anna", deviceId: "tablet" }, true],
  ["the echo of its own", { userId: "anna" }, false],
  ["one of another call", { callId: "other" }, false],
  ["a bare heart", { emoji: "\u2764" }, false],
  ["a flood", { count: 1000 }, false],
])("judges %s", (_, changes, isShown) => {
  const here = { callId: "c", myUserId: "anna", myDeviceId: "d" };
  expect(acceptCallReaction({ ...EVENT, ...changes }, here)).toBe(isShown);
});

it("lets a series follow in steps, and pushes the oldest bubbles out", () => {
  let id = 0;
  const series = () => planLaunches({ emoji: "🔥", count: 10, mine: true }, () => ++id, Math.random);
  const flights = admitFlights([...series(), ...series()], series());
  // Three series make ids 1 to 30. The last 24 stay, so 7 comes first, and the tenth bubble of a
  // series waits 9 × 140 = 1260 ms.
  expect([flights.length, flights[0]?.id, flights.at(-1)?.delayMs]).toEqual([24, 7, 1260]);
});

it("fades a bubble in and out, in place for those who want less motion", () => {
  const flight = {
    id: 1,
    emoji: "🔥",
    mine: true,
    delayMs: 0,
    durationMs: 1,
    amplitude: 10,
    phase: 1,
    rise: 0.5,
  };
  expect(flightKeyframes(flight, 800, false).translateY.at(-1)).toBe(-400);
  const still = flightKeyframes(flight, 800, true);
  expect(new Set([...still.translateX, ...still.translateY])).toEqual(new Set([0]));
  // The fade starts after 0.7: at 0.8 the opacity is 0.2 / 0.3, or 0.67.
  expect(still.opacity.map((value) => Number(value.toFixed(2)))).toEqual([
    0, 1, 1, 1, 1, 1, 1, 1, 0.67, 0.33, 0,
  ]);
});
