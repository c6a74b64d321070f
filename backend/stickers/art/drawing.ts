// A sticker is a tree of shapes on a square of 120, y growing downwards. Later shapes lie over earlier ones.

export const CANVAS_SIDE = 120;

/** A value that stands, or one that follows the loop: `t` runs from 0 to 1. A still sticker shows t = 0. */
export type Track = number | ((t: number) => number);

export interface Paint {
  fill?: string;
  stroke?: string;
  width?: number;
  /** The shape belongs to the silhouette, around which the sticker has a white edge. */
  edged?: boolean;
}

export type Shape = Paint & ({ path: string } | { ellipse: [x: number, y: number, rx: number, ry: number] });

export interface Motion {
  x?: Track;
  y?: Track;
  /** In degrees, clockwise. */
  turn?: Track;
  size?: Track;
  /** Above 1 the group grows taller, below 1 flatter. */
  stretch?: Track;
  /** The point about which the group turns and grows. */
  pivot?: [x: number, y: number];
}

export interface Group extends Motion {
  children: Art[];
}

export type Art = Shape | Group;

export interface DrawnSticker {
  id: string;
  emoji: string;
  art: Art[];
}

export const group = (motion: Motion, ...children: Art[]): Group => ({ ...motion, children });

/** The outline is written as in SVG, with the absolute commands M, L, Q, C and Z. */
export const shape = (path: string, fill: string): Shape => ({ path, fill });
export const line = (path: string, stroke: string, width: number): Shape => ({ path, stroke, width });
export const oval = (x: number, y: number, rx: number, ry: number, fill: string): Shape => ({
  ellipse: [x, y, rx, ry],
  fill,
});
export const disc = (x: number, y: number, r: number, fill: string) => oval(x, y, r, r, fill);

/** A line of its own colour along the outline blunts a shape's corners. */
export const rounded = (path: string, fill: string, width = 4): Shape => ({
  path,
  fill,
  stroke: fill,
  width,
});
export const edged = (art: Shape): Shape => ({ ...art, edged: true });

/** Swings around `middle`. The phase is a share of one swing. */
export function wave(middle: number, reach: number, times = 1, phase = 0) {
  return (t: number) => middle + reach * Math.sin(2 * Math.PI * (t * times + phase));
}

/** Leaves `rest` and falls back to it, like a ball. */
export function hop(rest: number, height: number, times = 1) {
  return (t: number) => rest + height * Math.abs(Math.sin(Math.PI * t * times));
}

/** Goes out to `peak` and back between two moments of the loop, and rests outside them. */
export function pulse(rest: number, peak: number, from: number, to: number) {
  return (t: number) =>
    t <= from || t >= to ? rest : rest + (peak - rest) * Math.sin((Math.PI * (t - from)) / (to - from)) ** 2;
}

/** Appears at one point, travels to another and vanishes there, again and again. */
export function drift(
  [x, y]: [number, number],
  [toX, toY]: [number, number],
  phase: number,
  times = 1,
): Motion {
  const share = (t: number) => (t * times + phase) % 1;
  return {
    x: (t) => x + (toX - x) * share(t),
    y: (t) => y + (toY - y) * share(t),
    size: (t) => Math.min(1, Math.max(0, 2 * Math.sin(Math.PI * share(t)) - 0.4)),
  };
}
