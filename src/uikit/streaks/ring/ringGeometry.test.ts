/*
 * Checks the ring's paths by counting their pieces, and the two places where exact numbers matter:
 * arc ends and the glint's turn.
 */
import { describe, expect, it } from "vitest";
import { ringGeometry } from "./ringGeometry";
import { ringMotion } from "./ringMotion";

/**
 * Each piece starts with its own M, so an empty path counts 0.
 */
const pieces = (path: string) => path.split("M").length - 1;

describe("the ring", () => {
  it.each([
    // length, next; then the pieces of closed, open, ticks and glint, and the span
    [2, 3, [2, 1, 0, 1, 240]],
    [0, 3, [0, 3, 0, 0, 0]],
    [40, 30, [30, 0, 0, 1, 360]],
    [0, 90, [0, 1, 30, 0, 0]],
    [45, 90, [1, 1, 30, 1, 180]],
    [1, 365, [1, 1, 30, 1, 3]],
    [400, null, [1, 0, 30, 1, 360]],
  ])("shows %d days of %s", (length, next, expected) => {
    // 90 days would leave 2.8 units per segment, below the minimum of 4.5, so that ring is one arc
    // with ticks.
    const { closed, open, ticks, glint, spanDeg } = ringGeometry(length, next);
    expect([...[closed, open, ticks, glint].map(pieces), spanDeg]).toEqual(expected);
  });

  it("leaves half a gap at each end of a day, and takes the long way round past the half", () => {
    expect(ringGeometry(1, 3).closed).toBe("M51.75 10.04A40 40 0 0 1 85.48 68.47");
    expect(ringGeometry(135, 180).closed).toBe("M50.00 10.00A40 40 0 1 1 10.00 50.00");
  });

  it.each([
    [180, 156],
    [3, 0],
  ])("stops the glint at the end of a span of %d degrees", (spanDeg, turn) => {
    // The glint is itself 24 degrees long: 180 - 24 = 156, and a span of 3 is held at 0.
    expect(ringMotion("alive", spanDeg).glint?.[0]?.keyframes).toEqual([0, turn]);
  });
});
