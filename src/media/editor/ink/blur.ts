import { createRaster, drawRaster, type Raster } from "./raster";

/** At the smallest size the picture is drawn half a pixel aside, and back, this many times. */
const SHAKES = 2;

/**
 * What that blurs, in pixels of the smallest size. Each of them stands for the mean of those that it covers (1/12), each
 * shake blends neighbours (1/2), and the way back up rounds them off (1/4).
 */
const SIGMA_AT_SMALLEST = Math.sqrt(1 / 12 + SHAKES / 2 + 1 / 4);

interface Move {
  scale?: number;
  shift?: number;
}

/**
 * Shrinks the picture, blends neighbouring pixels and stretches it again, because Safari's canvas has no `filter`.
 * Larger steps than a half would skip pixels on the way down, and show squares on the way up.
 */
export function blurred(picture: Raster, sigma: number): Raster {
  const halvings = Math.max(1, Math.ceil(Math.log2(sigma / SIGMA_AT_SMALLEST)));
  const first = Math.min(1, (SIGMA_AT_SMALLEST / sigma) * 2 ** (halvings - 1));
  const repeat = (times: number, ...moves: Move[]) => Array<Move[]>(times).fill(moves).flat();
  const moves = [
    { scale: first },
    ...repeat(halvings - 1, { scale: 1 / 2 }),
    ...repeat(SHAKES, { shift: 1 / 2 }, { shift: -1 / 2 }),
    ...repeat(halvings - 1, { scale: 2 }),
    { scale: 1 / first },
  ];
  let result = picture;
  for (const move of moves) {
    const next = moved(result, move);
    if (result !== picture) result.surface.release();
    result = next;
  }
  return result;
}

/** The pixels lie on one grid wherever the picture begins, so that a growing stroke does not flicker. */
function moved(picture: Raster, { scale = 1, shift = 0 }: Move): Raster {
  const { x, y, w, h } = picture.rect;
  const from = (side: number) => Math.floor(side * scale + shift);
  const to = (side: number) => Math.ceil(side * scale + shift);
  const rect = { x: from(x), y: from(y), w: to(x + w) - from(x), h: to(y + h) - from(y) };
  return createRaster(rect, (canvas) => {
    canvas.translate(shift, shift);
    canvas.scale(scale, scale);
    drawRaster(canvas, picture);
  });
}
