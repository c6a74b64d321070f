import type { Point } from "../matrix";

/** A computed point as path text. One decimal is finer than any screen shows a glyph. */
export function at([x, y]: Point): string {
  return `${x.toFixed(1)} ${y.toFixed(1)}`;
}

/** Straight lines through the points; "Z" behind it closes them. */
export function polyline(...points: Point[]): string {
  return `M${points.map(at).join("L")}`;
}

export function curve(from: Point, control: Point, to: Point): string {
  return `M${at(from)}Q${at(control)} ${at(to)}`;
}

export function ellipse(cx: number, cy: number, rx: number, ry: number): string {
  const half = `a${rx} ${ry} 0 1 0`;
  return `M${cx - rx} ${cy}${half} ${2 * rx} 0${half} ${-2 * rx} 0`;
}

export function circle(cx: number, cy: number, r: number): string {
  return ellipse(cx, cy, r, r);
}

/** A four-pointed sparkle. */
export function star(cx: number, cy: number, r: number): string {
  const waist = 0.15 * r;
  return [
    `M${cx} ${cy - r}`,
    `Q${cx + waist} ${cy - waist} ${cx + r} ${cy}`,
    `Q${cx + waist} ${cy + waist} ${cx} ${cy + r}`,
    `Q${cx - waist} ${cy + waist} ${cx - r} ${cy}`,
    `Q${cx - waist} ${cy - waist} ${cx} ${cy - r}Z`,
  ].join("");
}

/** The transform text of a scaling about a point. */
export function scaleAt(scale: number, x = 50, y = 50): string {
  return `translate(${x} ${y}) scale(${scale}) translate(${-x} ${-y})`;
}
