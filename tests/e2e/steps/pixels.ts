import { createCanvas, loadImage } from "@napi-rs/canvas";
import type { Size } from "../../../src/media/editor/document/geometry";

export type Pixels = Awaited<ReturnType<typeof pixelsOf>>;

/** Places are shares of the picture's sides. */
export async function pixelsOf(file: Uint8Array) {
  const picture = await loadImage(file);
  const { width, height } = picture;
  const canvas = createCanvas(width, height).getContext("2d");
  canvas.drawImage(picture, 0, 0);
  const { data } = canvas.getImageData(0, 0, width, height);

  /** The offsets of the pixels of a square that begins there, less its last `trim` columns. */
  function patch(x: number, y: number, side: number, trim = 0): number[] {
    const [left, top] = [Math.floor(x * width), Math.floor(y * height)];
    const columns = Math.max(1, Math.floor(side * width) - trim);
    const rows = Math.max(1, Math.floor(side * height));
    return Array.from(
      { length: columns * rows },
      (_, at) => 4 * ((top + Math.floor(at / columns)) * width + left + (at % columns)),
    );
  }

  return {
    size: { width, height } satisfies Size,
    /** Of the patch that begins there. */
    meanColor(x: number, y: number, side = 0.01): number[] {
      const pixels = patch(x, y, side);
      return [0, 1, 2].map(
        (channel) => pixels.reduce((sum, at) => sum + data[at + channel]!, 0) / pixels.length,
      );
    },
    /** The steepest step in brightness over three pixels. Print has steep ones, a blur only gentle slopes. */
    contrast(x: number, y: number, side: number): number {
      return Math.max(...patch(x, y, side, 3).map((at) => Math.abs(data[at + 1]! - data[at + 13]!)));
    },
    holds(color: readonly number[], tolerance: number): boolean {
      for (let at = 0; at < data.length; at += 4) {
        if (color.every((channel, index) => Math.abs(channel - data[at + index]!) <= tolerance)) return true;
      }
      return false;
    },
  };
}

export const colorDistance = (a: readonly number[], b: readonly number[]) =>
  Math.max(...a.map((channel, index) => Math.abs(channel - b[index]!)));

/** Between the cells of a grid over both pictures, which evens out their different sizes. */
export function cellDistances(a: Pixels, b: Pixels, cellsASide: number): number[] {
  return Array.from({ length: cellsASide ** 2 }, (_, cell) => {
    const place = [
      (cell % cellsASide) / cellsASide,
      Math.floor(cell / cellsASide) / cellsASide,
      1 / cellsASide,
    ] as const;
    return colorDistance(a.meanColor(...place), b.meanColor(...place));
  });
}
