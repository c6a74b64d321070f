/*
 * Checks the ink code from the making of layers to finished pixels. The first tests feed plain
 * numbers to the layer rules, the arrow geometry and the stacking order, and compare what comes
 * back. The later ones draw on real canvases and read pixels, since a blur and a reused raster can
 * only be judged by their result. Where a function hands back its own argument to say that nothing
 * changed, the tests compare identity and not content.
 */
import { describe, expect, it } from "vitest";
import { sampleStroke, sampleText } from "../../../../tests/support/sampleEdits";
import { createDoc, type InkLayer } from "../document/editDoc";
import { IDENTITY } from "../document/geometry";
import { renderStack } from "../document/renderStack";
import { blurred } from "./blur";
import { addLayer, DEFAULT_BRUSH, extendLayer, startLayer } from "./inkLayers";
import { type InkPiece, rasterizeInk } from "./inkPiece";
import { createRaster } from "./raster";
import { arrowHead } from "./strokeSpec";

const pen = sampleStroke("pen", [10, 10]);
const eraser = sampleStroke("eraser", [10, 10]);

// Size 12 at scale 0.5 becomes 24. The gap of 3.99 is under the minimum of 4 and gives back the
// same layer, while a gap of exactly 4 is kept.
it("keeps a stroke's thickness on the screen, and drops points that crowd", () => {
  const layer = startLayer(DEFAULT_BRUSH, 0.5, { x: 1, y: 1 });
  expect(layer.size).toBe(24);
  expect(extendLayer(layer, { x: 4.99, y: 1 }, 4)).toBe(layer);
  expect(extendLayer(layer, { x: 5, y: 1 }, 4).points).toEqual([1, 1, 5, 1]);
});

it.each<[string, InkLayer[], InkLayer, boolean]>([
  ["the last stroke", Array(299).fill(pen), pen, true],
  ["a stroke too many", Array(300).fill(pen), pen, false],
  ["the last eraser", Array(399).fill(pen), eraser, true],
  ["an eraser too many", Array(400).fill(pen), eraser, false],
  ["an eraser without ink", [eraser], eraser, false],
])("takes or refuses %s", (_, layers, layer, isTaken) => {
  const doc = { ...createDoc(100, 100), layers };
  expect(addLayer(doc, layer) !== doc).toBe(isTaken);
});

// The wings are 4 * 5 = 20 long, so the aim is taken 15 back from the tip, past the twitch of
// 0.01. That leaves the angle almost flat: 40 - 20 * cos 30° = 22.68, and 20 * sin 30° = 10 to
// either side.
it("aims an arrow's head along the stroke's last stretch, not along its last twitch", () => {
  const { left, right } = arrowHead([0, 0, 40, 0, 40, 0.01], 5)!;
  expect([left.x, left.y, right.x, right.y]).toEqual(
    [22.68, 10, 22.68, -10].map((at) => expect.closeTo(at, 1)),
  );
  expect(arrowHead([5, 5, 5, 5], 5)).toBeNull();
});

// The objects come in out of order, and equal `inkBelow` values keep the order given. The eraser
// falls between two texts with no stroke beside it, so it joins the earlier run as a later eraser.
it("stacks texts between the runs of ink, and makes no run of erasers alone", () => {
  const [under, first, second] = [1, 2, 2].map((inkBelow, index) =>
    sampleText({ id: `o${index}`, inkBelow }),
  );
  expect(renderStack({ layers: [pen, eraser, pen], objects: [first!, under!, second!] })).toEqual([
    { kind: "ink", layers: [pen], laterErasers: [eraser] },
    ...[under, first, second].map((object) => ({ kind: "object", object })),
    { kind: "ink", layers: [pen], laterErasers: [] },
  ]);
});

it.each([2, 7.68])(
  "blurs an edge over %s pixels to both sides, as a filter would, wherever the picture begins",
  (sigma) => {
    const sharp = createRaster({ x: 13, y: 0, w: 120, h: 60 }, (canvas) =>
      canvas.fillRect(60, -10, 200, 200),
    );
    const soft = blurred(sharp, sigma);
    // Takes x in the target's pixels and subtracts the raster's own origin. Row 30 is further than
    // three sigmas from the top and the bottom, so only the upright edge at 60 counts.
    const opacityAt = (x: number) =>
      soft.surface.ctx.getImageData(Math.round(x) - soft.rect.x, 30 - soft.rect.y, 1, 1).data[3]! / 255;
    const [outside, edge, inside] = [60 - sigma, 60, 60 + sigma].map(opacityAt);
    expect([outside, edge, inside]).toEqual([0.16, 0.5, 0.84].map((share) => expect.closeTo(share, 1)));
  },
);

describe("a kept piece of ink", () => {
  const size = { width: 200, height: 200 };
  // Built once, because a piece is reused only when its layers are the very same objects.
  const layers = [
    sampleStroke("marker", [20, 20, 60, 60]),
    sampleStroke("eraser", [0, 40, 199, 40]),
    sampleStroke("pen", [150, 20, 170, 190]),
  ];
  const draw = (count: number, earlier?: InkPiece) =>
    rasterizeInk(
      { kind: "ink", layers: layers.slice(0, count), laterErasers: [] },
      IDENTITY,
      size,
      { blur: null, source: size },
      earlier,
    );
  const pixelsOf = ({ raster }: InkPiece) => raster!.surface.ctx.canvas.toDataURL();

  it.each([
    ["has grown", 1, 3],
    ["was undone", 3, 1],
  ])("looks like a fresh one when its group %s, and frees the old pixels", (_, before, after) => {
    const earlier = draw(before);
    // Drawing with `earlier` releases its surface, so its pixels cannot be read after this line.
    expect(pixelsOf(draw(after, earlier))).toBe(pixelsOf(draw(after)));
    expect(earlier.raster?.surface.ctx.canvas.width).toBe(1);
  });
});
