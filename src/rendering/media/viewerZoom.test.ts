/*
 * Checks the viewer's zoom arithmetic with plain numbers: scaling about a point, limiting the pan,
 * fitting, a video's sides and the order of going back. The zoom cases use one box as both content
 * and viewport, so the pan limits are 150 by 100 at scale 2 and 450 by 300 at scale 4.
 */
import { expect, it } from "vitest";
import {
  clampPan,
  fitSize,
  toggleZoom,
  videoFrameSize,
  viewerBackAction,
  ZOOM_NONE,
  zoomAt,
} from "./viewerZoom";

const box = { w: 300, h: 200 };
const point = { x: 100, y: 50 };

// In the last case the ratio is 0.5, which gives x = 100 - 550 * 0.5 = -175 and y = 175; the
// limits at scale 2 cut these to -150 and 100.
it.each([
  ["keeps the point under the finger", ZOOM_NONE, 2.5, { scale: 2.5, x: -150, y: -75 }],
  ["stops at the largest scale", ZOOM_NONE, 9, { scale: 4, x: -300, y: -150 }],
  ["snaps back when next to nothing is left", { scale: 2, x: 40, y: 0 }, 0.5025, ZOOM_NONE],
  ["brings the content back to the edge", { scale: 4, x: -450, y: 300 }, 0.5, { scale: 2, x: -150, y: 100 }],
])("zooming %s", (_, zoom, factor, expected) => {
  expect(zoomAt(zoom, factor, point, box, box)).toEqual(expected);
});

it("toggles in about the point, and out from anywhere", () => {
  const zoomed = toggleZoom(ZOOM_NONE, point, box, box);
  expect(zoomed).toEqual({ scale: 2.5, x: -150, y: -75 });
  expect(toggleZoom(zoomed, { x: 0, y: 0 }, box, box)).toEqual(ZOOM_NONE);
});

it("does not move content along an axis that it does not overflow", () => {
  // The doubled width of 200 still fits into 300, so x returns to 0.
  expect(clampPan({ scale: 2, x: -30, y: -30 }, { w: 100, h: 200 }, box)).toEqual({ scale: 2, x: 0, y: -30 });
});

it("fits without enlarging", () => {
  expect(fitSize({ w: 100, h: 50 }, box)).toEqual({ w: 100, h: 50 });
  expect(fitSize({ w: 1000, h: 500 }, box)).toEqual({ w: 300, h: 150 });
});

it("takes a video's sides as it is shown", () => {
  expect(videoFrameSize({ width: 1920, height: 1080, orientation: "portrait" })).toEqual({
    w: 1080,
    h: 1920,
  });
  expect(videoFrameSize({ width: 0, height: 1080 })).toBeUndefined();
});

it("goes back out of full screen, then out of the zoom, then out of the viewer", () => {
  // A scale of exactly 1.01 does not yet count as zoomed.
  const states = [{ scale: 3, fullscreen: true }, { scale: 3 }, { scale: 1.01 }];
  expect(states.map(viewerBackAction)).toEqual(["exitFullscreen", "resetZoom", "close"]);
});
