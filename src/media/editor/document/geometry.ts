/*
 * Plane geometry for the editor: points, rectangles, bounds and affine matrices, as functions that
 * keep no state. A matrix is six numbers, a to f, where x becomes a·x + c·y + e and y becomes b·x
 * + d·y + f. Corners go through a matrix to become points, points are gathered into bounds, and
 * bounds turn back into a rectangle.
 */
import { IDENTITY, type Matrix, multiply } from "../../../uikit/streaks/matrix";

export { IDENTITY, radians, scaling, translation } from "../../../uikit/streaks/matrix";

export type AffineMatrix = Matrix;

export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Rect extends Point {
  w: number;
  h: number;
}

export interface Bounds {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
}

/** In radians; clockwise on the screen, where y grows downwards. */
export function rotation(angle: number): AffineMatrix {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return [cos, sin, -sin, cos, 0, 0];
}

/** The last matrix acts first. */
export function compose(...matrices: AffineMatrix[]): AffineMatrix {
  // Starting from IDENTITY lets a call without matrices work. A translation by 10 followed in the
  // list by a scaling by 2 takes x = 3 to 16, not 26.
  return matrices.reduce(multiply, IDENTITY);
}

export function apply([a, b, c, d, e, f]: AffineMatrix, { x, y }: Point): Point {
  return { x: a * x + c * y + e, y: b * x + d * y + f };
}

const determinant = ([a, b, c, d]: AffineMatrix) => a * d - b * c;

export const isMirroring = (matrix: AffineMatrix) => determinant(matrix) < 0;

/**
 * The determinant is the factor by which areas grow, so its root is a mean scale: factors of 2 and
 * 8 on the two axes give 4.
 */
export const matrixScale = (matrix: AffineMatrix) => Math.sqrt(Math.abs(determinant(matrix)));

export function invert(matrix: AffineMatrix): AffineMatrix {
  const [a, b, c, d, e, f] = matrix;
  // The determinant must not be 0, or k is infinite and the result useless. This is why
  // drawStageLayout takes IDENTITY when its scale is 0.
  const k = 1 / determinant(matrix);
  // The last two entries carry the translation back through the inverted linear part: [2, 0, 0, 2,
  // 10, 6] gives a shift of -5 and -3.
  return [d * k, -b * k, -c * k, a * k, (c * f - d * e) * k, (b * e - a * f) * k];
}

/** Where rounding has left the range empty, its middle is the answer. */
export function clampNum(value: number, min: number, max: number): number {
  // With min 5 and max 3 the result is 4, whatever the value.
  return max < min ? (min + max) / 2 : Math.min(Math.max(value, min), max);
}

export const distance = (from: Point, to: Point) => Math.hypot(to.x - from.x, to.y - from.y);

export const direction = (from: Point, to: Point) => Math.atan2(to.y - from.y, to.x - from.x);

/** The same turn, above −π and up to π. */
export function normalAngle(angle: number): number {
  // The remainder keeps the sign of the angle and stays within one full turn, so a single
  // correction is enough: 3π/2 becomes -π/2.
  const rest = angle % (2 * Math.PI);
  if (rest > Math.PI) return rest - 2 * Math.PI;
  return rest <= -Math.PI ? rest + 2 * Math.PI : rest;
}

export function pointBetween(from: Point, to: Point, share = 0.5): Point {
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
}

export const rectOfSize = ({ width, height }: Size): Rect => ({ x: 0, y: 0, w: width, h: height });

export function rectOfBounds({ minX, minY, maxX, maxY }: Bounds): Rect {
  return { x: minX, y: minY, w: maxX - minX, h: maxY - minY };
}

export function grow({ x, y, w, h }: Rect, byX: number, byY = byX): Rect {
  return { x: x - byX, y: y - byY, w: w + 2 * byX, h: h + 2 * byY };
}

/** The edge counts as inside. */
export function contains({ x, y, w, h }: Rect, point: Point): boolean {
  return point.x >= x && point.x <= x + w && point.y >= y && point.y <= y + h;
}

/** Top left, top right, bottom right, bottom left, each carried by the matrix. */
export function cornersOf({ x, y, w, h }: Rect, matrix = IDENTITY): [Point, Point, Point, Point] {
  const corner = (right: number, down: number) => apply(matrix, { x: x + right, y: y + down });
  return [corner(0, 0), corner(w, 0), corner(w, h), corner(0, h)];
}

export function boundsOf(points: readonly Point[]): Bounds {
  // With no points the bounds stay inside out, from Infinity to -Infinity, and pixelsCovering then
  // answers null.
  const bounds = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity };
  for (const { x, y } of points) {
    bounds.minX = Math.min(bounds.minX, x);
    bounds.minY = Math.min(bounds.minY, y);
    bounds.maxX = Math.max(bounds.maxX, x);
    bounds.maxY = Math.max(bounds.maxY, y);
  }
  return bounds;
}

/** The whole pixels of a target of this size that cover the points, or null when none do. */
export function pixelsCovering(points: readonly Point[], { width, height }: Size): Rect | null {
  const { minX, minY, maxX, maxY } = boundsOf(points);
  // Rounding outwards keeps pixels that are covered in part: x from 2.3 to 5.1 gives 2 to 6.
  // Points wholly outside the target leave a width or height of 0 or less.
  const rect = rectOfBounds({
    minX: Math.max(0, Math.floor(minX)),
    minY: Math.max(0, Math.floor(minY)),
    maxX: Math.ceil(Math.min(width, maxX)),
    maxY: Math.ceil(Math.min(height, maxY)),
  });
  return rect.w > 0 && rect.h > 0 ? rect : null;
}
