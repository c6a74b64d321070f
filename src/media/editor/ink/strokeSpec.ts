import { mixHex } from "../document/colors";
import type { InkLayer } from "../document/editDoc";
import {
  type AffineMatrix,
  apply,
  type Bounds,
  boundsOf,
  cornersOf,
  direction,
  distance,
  IDENTITY,
  type Point,
  pixelsCovering,
  pointBetween,
  type Rect,
  rectOfBounds,
  type Size,
} from "../document/geometry";
import { type BrushTool, isStroke, pointsOf } from "./inkLayers";

/** The width of a stroke, in sizes of its layer. */
const TOOL_WIDTH: Record<BrushTool, number> = { pen: 1, arrow: 1, marker: 2, neon: 1, blur: 2, eraser: 2 };

const MARKER_ALPHA = 0.4;

// These three are shares of the stroke's width.
const NEON_GLOW_WIDTH = 1.2;
const NEON_GLOW_SIGMA = 0.6;
const NEON_CORE_WIDTH = 0.45;
const NEON_CORE_WHITE = 0.7;

/** The length of an arrow's wings, in sizes of its layer. */
const ARROW_HEAD_K = 4;
const ARROW_HEAD_ANGLE = Math.PI / 6;
/** The head points along this share of a wing's length, so that the finger's last twitch does not turn it. */
const ARROW_AIM_SHARE = 0.75;
const MIN_AIM_PX = 0.000001;

/** Round caps make a dot of a line this short. */
const DOT_LENGTH_PX = 0.01;

/** Beyond this many sigmas a blur leaves nothing that can be seen. */
export const BLUR_REACH_SIGMAS = 3;

export type PathOp = ({ op: "M" | "L" } | { op: "Q"; cx: number; cy: number }) & Point;

export interface StrokePass {
  width: number;
  color: string;
  /** The sigma; 0 for a sharp line. */
  blur: number;
}

export interface StrokeRenderSpec {
  mode: "paint" | "erase" | "blur";
  path: PathOp[];
  passes: StrokePass[];
  alpha: number;
}

/** A curve through the midpoints, which starts and ends exactly on the first and the last point. */
export function smoothPath(flat: readonly number[]): PathOp[] {
  const [first, ...rest] = pointsOf(flat);
  if (!first) return [];
  const pieces = rest.map((point, index): PathOp => {
    const next = rest[index + 1];
    return next ? { op: "Q", cx: point.x, cy: point.y, ...pointBetween(point, next) } : { op: "L", ...point };
  });
  if (pieces.length === 0) pieces.push({ op: "L", x: first.x + DOT_LENGTH_PX, y: first.y });
  return [{ op: "M", ...first }, ...pieces];
}

/** The point this far along a line, or its end when it is shorter. */
function walk(start: Point, onwards: readonly Point[], length: number): Point {
  let [at, left] = [start, length];
  for (const next of onwards) {
    const step = distance(at, next);
    if (step > 0 && step >= left) return pointBetween(at, next, left / step);
    [at, left] = [next, left - step];
  }
  return at;
}

export function arrowHead(
  flat: readonly number[],
  size: number,
): { left: Point; tip: Point; right: Point } | null {
  const [tip, ...backwards] = pointsOf(flat).reverse();
  if (!tip) return null;
  const wingLength = ARROW_HEAD_K * size;
  const base = walk(tip, backwards, ARROW_AIM_SHARE * wingLength);
  if (distance(base, tip) < MIN_AIM_PX) return null;
  const aim = direction(base, tip);
  const wing = (angle: number) => ({
    x: tip.x - wingLength * Math.cos(angle),
    y: tip.y - wingLength * Math.sin(angle),
  });
  return { left: wing(aim - ARROW_HEAD_ANGLE), tip, right: wing(aim + ARROW_HEAD_ANGLE) };
}

export function strokeRenderSpec(layer: InkLayer): StrokeRenderSpec {
  const { tool, color } = isStroke(layer) ? layer : ({ tool: "eraser", color: "#000000" } as const);
  const width = layer.size * TOOL_WIDTH[tool];
  const path = smoothPath(layer.points);
  const plain: StrokeRenderSpec = { mode: "paint", path, passes: [{ width, color, blur: 0 }], alpha: 1 };
  switch (tool) {
    case "pen":
      return plain;
    case "eraser":
      return { ...plain, mode: "erase" };
    case "blur":
      return { ...plain, mode: "blur", passes: [{ width, color: "#000000", blur: 0 }] };
    case "marker":
      return { ...plain, alpha: MARKER_ALPHA };
    case "neon": {
      const glow = { width: width * NEON_GLOW_WIDTH, color, blur: width * NEON_GLOW_SIGMA };
      const core = {
        width: width * NEON_CORE_WIDTH,
        color: mixHex(color, "#FFFFFF", NEON_CORE_WHITE),
        blur: 0,
      };
      return { ...plain, passes: [glow, core] };
    }
    case "arrow": {
      const head = arrowHead(layer.points, layer.size);
      if (!head) return plain;
      return {
        ...plain,
        path: [...path, { op: "M", ...head.left }, { op: "L", ...head.tip }, { op: "L", ...head.right }],
      };
    }
  }
}

export function pathBounds(path: readonly PathOp[], matrix: AffineMatrix): Bounds | null {
  const points = path.flatMap((step): Point[] =>
    step.op === "Q" ? [step, { x: step.cx, y: step.cy }] : [step],
  );
  return points.length > 0 ? boundsOf(points.map((point) => apply(matrix, point))) : null;
}

export function layerBounds({ path, passes }: StrokeRenderSpec): Bounds | null {
  const bounds = pathBounds(path, IDENTITY);
  if (!bounds) return null;
  const reach = 1 + Math.max(...passes.map(({ width, blur }) => width / 2 + BLUR_REACH_SIGMAS * blur));
  const { minX, minY, maxX, maxY } = bounds;
  return { minX: minX - reach, minY: minY - reach, maxX: maxX + reach, maxY: maxY + reach };
}

/** The pixels of the target that the strokes can touch. Erasers add none. */
export function inkBounds(layers: readonly InkLayer[], matrix: AffineMatrix, size: Size): Rect | null {
  const corners = layers.filter(isStroke).flatMap((layer) => {
    const bounds = layerBounds(strokeRenderSpec(layer));
    return bounds ? cornersOf(rectOfBounds(bounds), matrix) : [];
  });
  return pixelsCovering(corners, size);
}
