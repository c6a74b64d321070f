/** A glyph on the 24 × 24 grid, as SVG paths. Ink keeps about 3 units clear of the edges. */
export interface Drawing {
  /** Outlines, all in the set's one stroke. */
  line?: readonly string[];
  /** Areas that are filled and not outlined. */
  solid?: readonly string[];
  /** Crossed out by a diagonal: the "off" form of a glyph. */
  struck?: boolean;
}

export function circle(x: number, y: number, radius: number): string {
  const half = `a${radius} ${radius} 0 1 0`;
  return `M${x - radius} ${y}${half} ${2 * radius} 0${half} ${-2 * radius} 0z`;
}

/** A full stop: a little wider than the stroke, or it would look lighter. */
export function dot(x: number, y: number): string {
  return circle(x, y, 1.15);
}

export function box(x: number, y: number, width: number, height: number, radius: number): string {
  const corner = (dx: number, dy: number) => `a${radius} ${radius} 0 0 1 ${dx * radius} ${dy * radius}`;
  const [across, down] = [width - 2 * radius, height - 2 * radius];
  return [
    `M${x + radius} ${y}`,
    `h${across}${corner(1, 1)}`,
    `v${down}${corner(-1, 1)}`,
    `h${-across}${corner(-1, -1)}`,
    `v${-down}${corner(1, -1)}z`,
  ].join("");
}

/** Outlined and filled, so that it is as large as the outline form and has the same soft corners. */
export function filledIn(...paths: string[]): Drawing {
  return { line: paths, solid: paths };
}

/** The round frame of all glyphs that have one. */
export const RING = circle(12, 12, 9);
