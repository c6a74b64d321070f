export type Point = readonly [x: number, y: number];

/** Maps (x, y) to (a·x + c·y + e, b·x + d·y + f), as in SVG. */
export type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

export const IDENTITY: Matrix = [1, 0, 0, 1, 0, 0];

export const radians = (degrees: number) => (degrees * Math.PI) / 180;

export const translation = (x: number, y: number): Matrix => [1, 0, 0, 1, x, y];

export const scaling = (x: number, y: number): Matrix => [x, 0, 0, y, 0, 0];

/** Clockwise on the screen, where y grows downwards. */
export function rotation(degrees: number): Matrix {
  const cos = Math.cos(radians(degrees));
  const sin = Math.sin(radians(degrees));
  return [cos, sin, -sin, cos, 0, 0];
}

export function mapPoint([a, b, c, d, e, f]: Matrix, [x, y]: Point): Point {
  return [a * x + c * y + e, b * x + d * y + f];
}

/** Applies `inner` first. */
export function multiply(outer: Matrix, inner: Matrix): Matrix {
  const [a, b, c, d] = outer;
  const [g, h, i, j, k, l] = inner;
  return [a * g + c * h, b * g + d * h, a * i + c * j, b * i + d * j, ...mapPoint(outer, [k, l])];
}

/** The same scaling or rotation, with `origin` as the point that stays in place. */
export function about([x, y]: Point, [a, b, c, d]: Matrix): Matrix {
  return [a, b, c, d, x - (a * x + c * y), y - (b * x + d * y)];
}
