/*
 * Checks how far a picture may be moved and zoomed under the round frame, and which square of a
 * scaled copy is then cut. Each table row gives the input and the exact expected numbers, for a
 * circle of 300 points.
 */
import { expect, it } from "vitest";
import { clampTransform, cropRectInSourceSpace, IDENTITY_TRANSFORM } from "./cropGeometry";

// At scale 1 a 2000 by 1000 picture is drawn 600 by 300, which leaves (600 - 300) / 2 = 150 points
// sideways and none up or down.
it.each([
  ["a square has no slack, and no negative zero", [1000, 1000], [1, -20, -20], [1, 0, 0]],
  ["a wide picture moves only sideways", [2000, 1000], [1, 400, 40], [1, 150, 0]],
  ["a tall picture moves only up and down", [1000, 2000], [1, 40, -400], [1, 0, -150]],
  ["a pinch does not go below the fit", [2000, 1000], [0.5, 10, 10], [1, 10, 0]],
  ["zooming in makes room", [1000, 1000], [3, -999, 200], [3, -300, 200]],
] as const)("keeps the circle covered: %s", (_, [imageW, imageH], [scale, tx, ty], expected) => {
  const clamped = clampTransform({ imageW, imageH, circleDiameter: 300, scale, tx, ty });
  expect([clamped.scale, clamped.tx, clamped.ty]).toEqual(expected);
});

it.each([
  ["the middle", [1, 0, 0], [1024, 512], [256, 0, 512]],
  ["the middle, for a scale of zero", [0, 0, 0], [1024, 512], [256, 0, 512]],
  ["the left end", [1, 150, 0], [2000, 1000], [0, 0, 1000]],
  ["a zoomed part", [2, 450, 75], [1024, 512], [0, 64, 256]],
  ["no more than the shorter side", [0.5, 0, 0], [1024, 512], [256, 0, 512]],
  ["nothing beyond the edges after rounding", [2, -450, -150], [1023, 511], [767, 255, 256]],
] as const)("cuts %s", (_, [scale, tx, ty], [w, h], [x, y, side]) => {
  const rect = cropRectInSourceSpace({ scale, tx, ty }, 300, { w: 2000, h: 1000 }, { w, h });
  expect(rect).toEqual({ x, y, width: side, height: side });
});

// Each axis needs its own ratio: 5000 * 2048 / 10000 puts the centre at 1024 and the start at
// 1014. The ratio of the shorter sides, 20 / 100, would put the centre at 1000 instead.
it("cuts a long strip where the circle is, though rounding has made its scaled copy a little thinner", () => {
  const rect = cropRectInSourceSpace(IDENTITY_TRANSFORM, 300, { w: 10_000, h: 100 }, { w: 2048, h: 20 });
  expect(rect).toEqual({ x: 1014, y: 0, width: 20, height: 20 });
});
