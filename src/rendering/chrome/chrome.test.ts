/*
 * Pins the colour, corner and fade arithmetic of the message rows to fixed numbers.
 */
import { expect, it } from "vitest";
import { bubbleCorners } from "./row";
import { peerColorIndex } from "./tone";
import { centerFade } from "./viewport";

// The long ids' values were worked out apart from this code, in unbounded integers.
it.each([
  ["", 0],
  ["abc", 2],
  ["0d5c8f4e-7b1a-4c3d-9e2f-6a8b0c1d2e3f", 5],
  ["Анна-😀", 3],
])("gives the user %j the colour %i on every device", (userId, index) => {
  expect(peerColorIndex(userId)).toBe(index);
});

it.each([
  ["an own message by itself", { mine: true, firstOfRun: true, lastOfRun: true }, [16, 16, 16, 2]],
  ["another's in the middle of a run", { mine: false, firstOfRun: false, lastOfRun: false }, [4, 4, 16, 16]],
])("shapes %s: left top and bottom, right top and bottom", (_, place, corners) => {
  // Object.values follows the order in which bubbleCorners writes its properties, so reordering
  // them there fails this test though the shapes stay the same.
  expect(Object.values(bubbleCorners(place, 16))).toEqual(corners);
});

it.each([
  [1100, 1],
  [800, 0.5],
  [1400, 0],
])("fades a hint centred at 1000 when the list stands at %i", (scrollY, opacity) => {
  // At 800 the distance is 200 / 1000 = 0.2, which gives (0.3 - 0.2) / (0.3 - 0.1), about 0.5 in
  // floating point.
  expect(centerFade(scrollY, 1000, 1000)).toBeCloseTo(opacity);
});
