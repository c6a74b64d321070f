import { createSurface, type Surface } from "../../../platform/canvas";
import {
  type AffineMatrix,
  cornersOf,
  IDENTITY,
  type Point,
  pixelsCovering,
  type Rect,
} from "../document/geometry";

export type Canvas = CanvasRenderingContext2D;

export type Drawing = (canvas: Canvas) => void;

/** A part of a target's pixels, drawn apart. Its owner releases the surface. */
export interface Raster {
  surface: Surface;
  rect: Rect;
}

export function matrixOf(canvas: Canvas): AffineMatrix {
  const { a, b, c, d, e, f } = canvas.getTransform();
  return [a, b, c, d, e, f];
}

/** Whatever the drawing sets on the canvas ends with it. */
export function drawUnder(canvas: Canvas, matrix: AffineMatrix, draw: Drawing): void {
  canvas.save();
  try {
    canvas.transform(...matrix);
    draw(canvas);
  } finally {
    canvas.restore();
  }
}

/** Draws in the canvas's own pixels, whatever matrix it carries. */
export function drawInPixels(canvas: Canvas, draw: Drawing): void {
  drawUnder(canvas, IDENTITY, () => {
    canvas.resetTransform();
    draw(canvas);
  });
}

/** The drawing is given a canvas that counts in the pixels of the whole target. */
export function createRaster(rect: Rect, draw: Drawing): Raster {
  const surface = createSurface(rect.w, rect.h);
  try {
    surface.ctx.translate(-rect.x, -rect.y);
    draw(surface.ctx);
    return { surface, rect };
  } catch (error) {
    surface.release();
    throw error;
  }
}

export function drawRaster(canvas: Canvas, { surface, rect }: Raster): void {
  canvas.drawImage(surface.canvas, rect.x, rect.y);
}

/** The drawing's blend modes meet only what it has drawn itself. Nothing is drawn far outside `bounds`. */
export function drawIsolated(canvas: Canvas, bounds: Rect, draw: Drawing): void {
  const matrix = matrixOf(canvas);
  const rect = pixelsCovering(cornersOf(bounds, matrix), canvas.canvas);
  if (!rect) return;
  const raster = createRaster(rect, (layer) => drawUnder(layer, matrix, draw));
  drawInPixels(canvas, () => drawRaster(canvas, raster));
  raster.surface.release();
}

export function clipTo(canvas: Canvas, { x, y, w, h }: Rect): void {
  canvas.beginPath();
  canvas.rect(x, y, w, h);
  canvas.clip();
}

export function fillDisc(
  canvas: Canvas,
  { x, y }: Point,
  radius: number,
  color: string | CanvasGradient,
): void {
  canvas.beginPath();
  canvas.arc(x, y, radius, 0, 2 * Math.PI);
  canvas.fillStyle = color;
  canvas.fill();
}

/** At its own size in source pixels, and without the grain that plain shrinking leaves. */
export function drawPhoto(canvas: Canvas, image: CanvasImageSource, matrix: AffineMatrix): void {
  drawUnder(canvas, matrix, () => {
    canvas.imageSmoothingQuality = "medium";
    canvas.drawImage(image, 0, 0);
  });
}
