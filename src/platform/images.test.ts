/*
 * Checks resizing, cropping, blurhashes and the refusal of unsuitable pictures, mostly on a
 * generated JPEG whose two halves differ in colour. Sizes are compared with those that React
 * Native's own size query reports, so that layout and resized files agree.
 */
import { Image } from "react-native";
import { describe, expect, it } from "vitest";
import { landscapeJpeg, pngBomb, withCameraNotes } from "../../tests/support/pictures";
import { createSurface, loadPicture } from "./canvas";
import { cacheDir, mkdir, writeBytes, writeText } from "./files";
import { cropImage, decodeBlurhash, encodeBlurhash, resizeImage } from "./images";
import { checkPictureHeader } from "./internal/pictures/header";

/** An EXIF block that says "turn a quarter to the right". */
const TURNED = Buffer.from("ffe100224578696600004d4d002a00000008000101120003000000010006000000000000", "hex");

/** 400 × 200, red on the left and blue on the right. */
async function photo(exif: Uint8Array = new Uint8Array()): Promise<string> {
  const surface = createSurface(400, 200);
  for (const [index, color] of ["red", "blue"].entries()) {
    surface.ctx.fillStyle = color;
    surface.ctx.fillRect(index * 200, 0, 200, 200);
  }
  const jpeg = await surface.jpeg(90);
  await mkdir(cacheDir);
  // The EXIF block goes right after the two bytes that open a JPEG, where readers look for it.
  // Without one the picture is written unchanged.
  await writeBytes(`${cacheDir}/photo.jpg`, Buffer.concat([jpeg.subarray(0, 2), exif, jpeg.subarray(2)]));
  return `file://${cacheDir}/photo.jpg`;
}

/**
 * Index 8 is the ninth parameter, the fit; leaving it undefined selects "contain" without
 * enlarging.
 */
const resize = (uri: string, side: number, fit?: Parameters<typeof resizeImage>[8]) =>
  resizeImage(uri, side, side, "JPEG", 80, 0, undefined, false, fit);

describe("resizing", () => {
  // Covering a box of 300 takes the larger of 300/400 and 300/200, so the scale is 1.5 and the
  // result 600 × 300. With onlyScaleDown the scale stops at 1.
  it.each([
    ["fits the box", 100, undefined, 100, 50],
    ["does not enlarge", 800, undefined, 400, 200],
    ["enlarges to cover", 300, { mode: "cover" as const }, 600, 300],
    ["covers without enlarging when told", 300, { mode: "cover" as const, onlyScaleDown: true }, 400, 200],
  ])("%s", async (_, side, fit, width, height) => {
    const result = await resize(await photo(), side, fit);
    expect(result).toMatchObject({ width, height });
    expect(await Image.getSize(result.uri)).toEqual({ width, height });
  });

  it("agrees with the size query about a turned photo", async () => {
    const uri = await photo(TURNED);
    expect(await Image.getSize(uri)).toEqual({ width: 200, height: 400 });
    // The turn comes before the fit: 200 × 400 scaled by a quarter gives 50 × 100.
    expect(await resize(uri, 100)).toMatchObject({ width: 50, height: 100 });
  });

  it("rejects what is no picture", async () => {
    const uri = await photo();
    await writeText(uri, "not a picture");
    await expect(resize(uri, 100)).rejects.toMatchObject({ code: "BAD_IMAGE" });
  });
});

it("a crop ends at the edge, and its hash has the colour of that area", async () => {
  // From x = 250 only 150 of the 500 columns asked for are left, all of them in the blue half.
  const crop = await cropImage(await photo(), {
    offset: { x: 250, y: 0 },
    size: { width: 500, height: 100 },
  });
  expect(crop).toMatchObject({ width: 150, height: 100 });
  // One component each way holds just the average colour, so a single decoded pixel is enough to
  // judge it.
  const [red, , blue] = decodeBlurhash(await encodeBlurhash(crop.uri, 1, 1), 1, 1) ?? [];
  expect(red).toBeLessThan(10);
  expect(blue).toBeGreaterThan(245);
});

// The library's decoder throws on an invalid hash, so the validity check has to come first.
it.each(["", "short", "LEHV6nWB2yk8"])("the broken hash %j gives no pixels", (hash) => {
  expect(decodeBlurhash(hash, 4, 4)).toBeNull();
});

// The SVG measures only 9 × 9, so its size cannot be what gets it refused.
it.each([
  ["a PNG that would unpack to a gigabyte", pngBomb()],
  ["an SVG", Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')],
])("%s reaches no decoder", async (_, bytes) => {
  await expect(loadPicture(bytes)).rejects.toMatchObject({ code: "BAD_IMAGE" });
});

it("finds a photo's size behind a camera's long notes", async () => {
  // The notes push the size some 60,000 bytes into the file, so a check that read only the first
  // few bytes would miss it.
  const photo = withCameraNotes(landscapeJpeg({ width: 8, height: 6 }), "x".repeat(60_000));
  await expect(checkPictureHeader(new Blob([new Uint8Array(photo)]))).resolves.toBeUndefined();
});
