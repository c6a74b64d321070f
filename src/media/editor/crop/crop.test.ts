/*
 * Tests the crop as a user would see it: most checks ask which places of the photo end up in the
 * corners of the export, or where the frame's edges lie. One test applies a long random series of
 * changes and checks the same rules after each; the others pin down turning, mirroring, resizing,
 * hit testing and the size of the export.
 */
import { describe, expect, it } from "vitest";
import { seededRandom } from "../../../../tests/support/seededRandom";
import { ASPECT_IDS, aspectRatio } from "../document/aspects";
import { createDoc, type DocChange, type EditDoc, isEdited, sameDoc } from "../document/editDoc";
import { apply, contains, cornersOf, grow, invert, rectOfSize } from "../document/geometry";
import { applyAspect, baseSize, flipCrop, moveCrop, rotateQuarter, setStraighten, withCrop } from "./crop";
import { exportPlan } from "./layouts";
import { hitCrop, type ResizeHandle, resizeCrop } from "./resizeCrop";

const doc = createDoc(400, 300);

/** The places of the photo that the export shows in its corners, clockwise from the top left. */
function shownCorners(edited: EditDoc) {
  // The plan's matrix leads from the photo to the export, so its inverse takes the export's
  // corners back to the photo.
  const plan = exportPlan(edited);
  return cornersOf(rectOfSize(plan), invert(plan.matrix));
}

/**
 * Adding 0 turns -0 into 0, which `toEqual` would otherwise treat as different.
 */
const rounded = (edited: EditDoc) =>
  shownCorners(edited).map(({ x, y }) => [Math.round(x) + 0, Math.round(y) + 0]);

it("keeps the crop inside the photo and true to its lock, whatever is done to it", () => {
  // The fixed seed makes each run take the same steps, so a failure can be repeated.
  const { pick, next } = seededRandom(7);
  // Up to 350 either way, enough to push the frame far beyond a photo of 400 by 300.
  const travel = () => (next() - 0.5) * 700;
  const changes: DocChange[] = [
    rotateQuarter,
    flipCrop,
    (start) => setStraighten(start, travel() / 3),
    (start) => applyAspect(start, pick(ASPECT_IDS)),
    (start) => moveCrop(start, travel(), travel()),
    (start) =>
      resizeCrop(start, pick<ResizeHandle>(["n", "s", "w", "e", "nw", "ne", "sw", "se"]), travel(), travel()),
  ];
  let edited = doc;
  for (let step = 0; step < 2000; step++) {
    edited = pick(changes)(edited);
    const { w, h, aspect } = edited.crop;
    expect(
      shownCorners(edited).every((corner) => contains(grow(rectOfSize(doc.source), 0.001), corner)),
    ).toBe(true);
    // A free crop has no ratio to keep, so it is compared with itself and passes.
    expect(w / h).toBeCloseTo(aspectRatio(aspect, baseSize(edited)) ?? w / h);
  }
});

describe("turning and mirroring", () => {
  const tilted = setStraighten(withCrop(doc, { cx: 50, cy: 20, w: 120, h: 80, aspect: "3:2" }), 10);

  it.each([
    ["a plain view", tilted],
    ["a mirrored view", flipCrop(tilted)],
  ])("turns %s counter-clockwise, with the same part of the photo in it", (_, start) => {
    const [topLeft, ...others] = rounded(start);
    // Corners are listed clockwise, so after a counter-clockwise turn the former top right comes
    // first and the former top left last.
    expect(rounded(rotateQuarter(start))).toEqual([...others, topLeft]);
    expect(rotateQuarter(start).crop.aspect).toBe("2:3");
  });

  it("swaps left and right", () => {
    const [topLeft, topRight, bottomRight, bottomLeft] = rounded(tilted);
    expect(rounded(flipCrop(tilted))).toEqual([topRight, topLeft, bottomLeft, bottomRight]);
  });

  // Changes that cancel out must leave the document equal to an untouched one, and so must locking
  // the photo to the ratio it already has.
  it.each<[string, DocChange[], boolean]>([
    ["four turns", [rotateQuarter, rotateQuarter, rotateQuarter, rotateQuarter], false],
    ["two turns", [rotateQuarter, rotateQuarter], true],
    ["two mirrors", [flipCrop, flipCrop], false],
    ["the photo's own ratio", [(start) => applyAspect(start, "original")], false],
    ["a square", [(start) => applyAspect(start, "1:1")], true],
  ])("after %s the photo counts as edited or not", (_, changes, edited) => {
    expect(isEdited(changes.reduce((start, change) => change(start), doc))).toBe(edited);
  });
});

describe("dragging the frame", () => {
  // Crop coordinates start at the centre of the photo, so this frame reaches from -50 to 50 on
  // both axes, inside a photo from -200 to 200 and from -150 to 150.
  const small = withCrop(doc, { w: 100, h: 100 });
  const square = withCrop(small, { aspect: "1:1" });

  // The expected edges are left, top, right and bottom. In the second row the right edge stays at
  // 50 and the left one stops at 18, which leaves a side of 32. The locked edge pulled down stops
  // at 150; the height is then 200, so the width becomes 200 too, spread evenly from -100 to 100.
  it.each<[string, EditDoc, ResizeHandle, number, number, number[]]>([
    ["an edge stops at the photo's end", small, "e", 900, 40, [-50, -50, 200, 50]],
    ["an edge stops at the smallest side", small, "w", 900, 0, [18, -50, 50, 50]],
    ["a free corner goes on along the photo's edge", small, "se", 900, 30, [-50, -50, 200, 80]],
    ["a locked corner stays square", square, "nw", -20, -60, [-70, -70, 50, 50]],
    ["a locked edge grows about the middle, as far as it fits", square, "s", 0, 900, [-100, -50, 100, 150]],
    [
      "a panorama that is lower than the smallest side keeps its length",
      createDoc(3072, 6),
      "se",
      -72,
      0,
      [-1536, -3, 1464, 3],
    ],
  ])("%s", (_, start, handle, dx, dy, edges) => {
    const { cx, cy, w, h } = resizeCrop(start, handle, dx, dy).crop;
    expect([cx - w / 2, cy - h / 2, cx + w / 2, cy + h / 2]).toEqual(
      edges.map((edge) => expect.closeTo(edge, 3)),
    );
  });

  it("changes nothing by pulling at the photo's end", () => {
    expect(sameDoc(resizeCrop(doc, "se", 3, 2), doc)).toBe(true);
  });

  // The reach is 24: a point 10 outside the right edge takes it, one 30 outside takes nothing. On
  // a frame only 40 wide the reach towards the inside is shorter, so that x = 12 still moves the
  // frame while x = 8 takes its edge.
  it.each([
    [200, 210, 50, "e"],
    [200, -10, -10, "nw"],
    [200, 100, 50, "move"],
    [200, 230, 50, null],
    [40, 12, 50, "move"],
    [40, 8, 50, "w"],
  ])("on a frame %i wide, takes (%i, %i) for %s", (w, x, y, handle) => {
    expect(hitCrop({ x: 0, y: 0, w, h: 100 }, x, y, 24)).toBe(handle);
  });
});

// The first photo shrinks by 2048 / 3072, so 2304 becomes 1536. The second is small enough to keep
// its size. In the third the height would fall to about 0.27 and is raised to one pixel, which the
// photo's far corner must still reach.
it.each([
  [3072, 2304, 2048, 1536],
  [1000, 800, 1000, 800],
  [3072, 0.4, 2048, 1],
])("exports %d × %d as %i × %i, filled to its corner", (w, h, width, height) => {
  const plan = exportPlan(createDoc(w, h));
  expect(plan).toMatchObject({ width, height });
  expect(apply(plan.matrix, { x: w, y: h })).toEqual({ x: expect.closeTo(width), y: expect.closeTo(height) });
});
