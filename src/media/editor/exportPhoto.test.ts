/*
 * Tests the export from end to end by the colours of the finished file. Each test describes its
 * edits as sample strokes and texts, and `exported` draws a plain photo, exports it, reads the
 * file back and returns a function that gives the colour at a point. Points are given in pixels of
 * the source photo, whatever size the file has.
 */
import { expect, it } from "vitest";
import { sampleStroke, sampleText } from "../../../tests/support/sampleEdits";
import { createSurface, loadPicture } from "../../platform/canvas";
import { createDoc, type EditDoc } from "./document/editDoc";
import { loadCanvasImage } from "./editSource";
import { exportEditedPhoto } from "./exportPhoto";

const GREY = [100, 100, 100];
const RED = [255, 0, 0];
/**
 * The largest difference allowed in any one channel, since JPEG does not keep colours exactly.
 */
const JPEG_NOISE = 8;

/** Exports a grey photo, or one of fine black and white stripes, and answers a probe of the file's colours. */
async function exported(edits: Partial<EditDoc>, { side = 400, striped = false } = {}) {
  const photo = createSurface(side, side);
  photo.ctx.fillStyle = striped ? "#FFF" : `rgb(${GREY.join()})`;
  photo.ctx.fillRect(0, 0, side, side);
  photo.ctx.fillStyle = "#000";
  // The stripes repeat every 4 pixels: columns 0 and 1 are black, 2 and 3 white. Two points that
  // are 2 apart therefore always lie on opposite colours.
  for (let x = 0; striped && x < side; x += 4) photo.ctx.fillRect(x, 0, 2, side);

  // No blur copy is passed, so the blur test also covers the one that the export makes for itself.
  const file = await exportEditedPhoto(
    await loadPicture(await photo.jpeg(100)),
    { ...createDoc(side, side), ...edits },
    null,
  );
  const { ctx } = createSurface(file.width, file.height);
  ctx.drawImage(await loadCanvasImage(file.path), 0, 0);
  // The photo is square, so the ratio of the widths serves for y as well. The slice drops alpha.
  return (x: number, y: number) => [
    ...ctx.getImageData((x * file.width) / side, (y * file.width) / side, 1, 1).data.slice(0, 3),
  ];
}

const difference = (a: number[], b: number[]) =>
  Math.max(...a.map((channel, index) => Math.abs(channel - b[index]!)));

function expectColor(color: number[], wanted: number[]) {
  expect(difference(color, wanted), `${color} for ${wanted}`).toBeLessThanOrEqual(JPEG_NOISE);
}

it("draws a tap as a dot, and a marker that is no darker where it crosses itself", async () => {
  // The path runs down one diagonal, up the right side and back along the other diagonal, so it
  // crosses itself at (200, 200).
  const cross = [100, 100, 300, 300, 300, 300, 300, 100, 300, 100, 100, 300];
  const colorAt = await exported({
    layers: [sampleStroke("pen", [40, 40], 30), sampleStroke("marker", cross, 15)],
  });

  // The dot is 30 wide, so its radius is 15: the point 8 from the centre is inside and the one 20
  // away is outside.
  expectColor(colorAt(48, 40), RED);
  expectColor(colorAt(60, 40), GREY);
  // Red at 0.4 over the grey gives 100 + 0.4 × 155 = 162 and 100 × 0.6 = 60. Were the crossing
  // painted twice, it would be near [199, 36, 36], well outside the tolerance.
  expectColor(colorAt(130, 130), [162, 60, 60]);
  expectColor(colorAt(200, 200), [162, 60, 60]);
});

it("gives neon a pale core and a glow that is the same at any scale of the export", async () => {
  const acrossStroke = async (side: number) => {
    const colorAt = await exported(
      { layers: [sampleStroke("neon", [0, side / 2, side, side / 2], side / 10)] },
      { side },
    );
    // The shares run from the middle of the stroke outwards, for a side of 400 at y = 200, 224,
    // 248 and 320, so both sizes are probed at matching places.
    return [0.5, 0.56, 0.62, 0.8].map((share) => colorAt(side / 2, side * share));
  };
  const [whole, shrunk] = [await acrossStroke(400), await acrossStroke(3072)];

  expectColor(whole[0]!, [255, 179, 179]);
  // The margin of 15 is wider than the JPEG noise, so plain grey cannot pass for a glow.
  expect(whole[2]![0]).toBeGreaterThan(GREY[0]! + 15);
  expectColor(whole[3]!, GREY);
  whole.forEach((color, index) => expectColor(shrunk[index]!, color));
});

it("blurs to the last pixel of a corner, and only under the stroke", async () => {
  const colorAt = await exported({ layers: [sampleStroke("blur", [0, 0, 200, 200], 20)] }, { striped: true });
  const contrastAt = (x: number, y: number) => difference(colorAt(x, y), colorAt(x + 2, y));

  // The stroke ends here, in the middle of the photo, where black and white must have blended.
  expect(contrastAt(200, 200)).toBeLessThan(5);
  // The corner's black stripe is drawn out over the edge, so the blur there is a slope, but a gentle one.
  expect(contrastAt(0, 0)).toBeLessThan(25);
  // This point is about 141 pixels from the nearest point of the path, so its stripes must still
  // be sharp.
  expect(contrastAt(300, 100)).toBeGreaterThan(200);
});

it("erases the earlier ink on both sides of a text, but neither photo, text nor later ink", async () => {
  // The eraser runs down x = 200, across the first two lines and the text, and the last line is
  // drawn after it.
  const line = (y: number) => sampleStroke("pen", [0, y, 400, y], 30);
  const colorAt = await exported({
    layers: [line(50), line(120), sampleStroke("eraser", [200, 0, 200, 400], 30), line(350)],
    objects: [
      sampleText({ text: ".      .", style: "plate", color: "#00FF00", size: 60, inkBelow: 1 }, 200, 240),
    ],
  });

  for (const y of [50, 120]) {
    expectColor(colorAt(100, y), RED);
    expectColor(colorAt(200, y), GREY);
  }
  // The spaces between the two dots leave the middle of the text empty, so this probe meets the
  // plate and not a letter.
  expectColor(colorAt(200, 240), [0, 255, 0]);
  expectColor(colorAt(200, 350), RED);
});
