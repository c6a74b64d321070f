/*
 * Checks that `playableCopy` keeps only drawable layers, drops whatever names a file to fetch, and
 * refuses documents with nothing to draw.
 */
import { expect, it } from "vitest";
import { playableCopy } from "./playableCopy";

const SHAPES = { ty: 4, shapes: [] };
const FILE = { v: "5.7.0", fr: 30, ip: 0, op: 60, w: 120, h: 120, layers: [SHAPES] };

it("gives the player shapes of its own, and nothing to fetch", () => {
  const copy = playableCopy({
    ...FILE,
    layers: [{ ty: 2, refId: "picture" }, SHAPES],
    assets: [
      { id: "picture", p: "https://spy.test/a.png" },
      { id: "inner", p: "b.png", layers: [{ ty: 5 }, SHAPES] },
    ],
    fonts: { list: [{ fPath: "https://spy.test/a.ttf" }] },
    segments: [{ time: 1 }],
  });
  expect(copy).toEqual({ ...FILE, assets: [{ id: "inner", layers: [SHAPES] }] });
  // `toEqual` compares contents only; this shows that the layer is a new object, not the caller's.
  expect(copy.layers).not.toContain(SHAPES);
});

// An `op` of 0 equals `ip` and leaves no frames.
it.each([{ layers: "none" }, { layers: [null, { ty: 2 }] }, { op: 0 }, { w: "120" }, { v: 5 }])(
  "refuses a file with %j",
  (fault) => {
    expect(() => playableCopy({ ...FILE, ...fault })).toThrow();
  },
);
