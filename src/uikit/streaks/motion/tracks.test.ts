/*
 * Checks how a track is sampled over time and how several tracks combine into one matrix and
 * opacity.
 */
import { describe, expect, it } from "vitest";
import { mapPoint } from "../matrix";
import { type MotionTrack, motionFrame, sampleTrack } from "./tracks";

/**
 * Equal keyframes give the same value at any time, so these tests can sample at 0.
 */
const held = (prop: MotionTrack["prop"], value: number): MotionTrack => ({
  prop,
  keyframes: [value, value],
  durationMs: 1000,
});

describe("motion tracks", () => {
  // At 0 ms the phase is (1800 - 600) / 1800, two thirds, which gives 0.3 + 0.7 / 3 = 0.533.
  it.each([
    ["is under way before its delay has passed", 0, 0.533],
    ["begins at its delay", 600, 1],
    ["reaches the middle keyframe halfway", 1500, 0.3],
    ["loops", 600 + 1800 * 5 + 450, 0.65],
  ])("a delayed track %s", (_, timeMs, value) => {
    const twinkle: MotionTrack = { prop: "opacity", keyframes: [1, 0.3, 1], durationMs: 1800, delayMs: 600 };
    expect(sampleTrack(twinkle, timeMs)).toBeCloseTo(value);
  });

  it("turns clockwise about the centre, the first track outermost, and multiplies opacities", () => {
    const tracks = [held("translateY", -6), held("opacity", 0.5), held("rotate", 90), held("opacity", 0.5)];
    const { matrix, opacity } = motionFrame(tracks, 0);
    // The turn takes (50, 10) to (90, 50), then the shift lifts it to 44. The other order would
    // give (96, 50).
    expect(mapPoint(matrix, [50, 10])).toEqual([expect.closeTo(90), expect.closeTo(44)]);
    expect(opacity).toBe(0.25);
  });

  it("closes an eye towards its own centre", () => {
    const { matrix } = motionFrame([{ ...held("scaleY", 0.5), origin: [30, 40] }], 0);
    expect(mapPoint(matrix, [34, 44])).toEqual([34, 42]);
  });
});
