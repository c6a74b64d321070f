import type { GlyphNode } from "../drawing/nodes";
import { IDENTITY, type Matrix, mapPoint, multiply, type Point, scaling, translation } from "../matrix";
import { remembered } from "../remembered";
import { pathPoints } from "./pathPoints";

export interface GlyphBox {
  x: number;
  y: number;
  width: number;
  height: number;
}

// The chat list's first rows measure a hundred drawings, and the stages of a style share most of their paths.
const cornersByPath = new Map<string, Point[]>();

/** What the nodes cover. A stroke counts with its core; its glow spills beyond the box. */
export function nodesBox(nodes: readonly GlyphNode[]): GlyphBox {
  const [[x, y] = [50, 50], [right, bottom] = [x, y]] = cornersOf(
    nodes.flatMap((node) => reachOf(node, IDENTITY)),
  );
  return { x, y, width: right - x, height: bottom - y };
}

/** The upper left and the lower right corner of the points' box, or nothing without points. */
function cornersOf(points: readonly Point[]): Point[] {
  if (points.length === 0) return [];
  const xs = points.map((point) => point[0]);
  const ys = points.map((point) => point[1]);
  return [
    [Math.min(...xs), Math.min(...ys)],
    [Math.max(...xs), Math.max(...ys)],
  ];
}

const pathCorners = (d: string) => remembered(cornersByPath, d, () => cornersOf(pathPoints(d)));

/** Points whose box is that of the node. */
function reachOf(node: GlyphNode, matrix: Matrix): Point[] {
  const mapped = (points: Point[]) => points.map((point) => mapPoint(matrix, point));
  switch (node.kind) {
    case "neon":
    case "stroke":
    case "halo":
      return mapped(pathCorners(node.d).flatMap((point) => cornersAround(point, node.w / 2)));
    case "fill":
    case "solid":
      return mapped(pathCorners(node.d));
    case "rect":
      return mapped([
        [node.x, node.y],
        [node.x + node.width, node.y + node.height],
      ]);
    case "circle":
      return mapped(cornersAround([Number(node.cx), Number(node.cy)], Number(node.r)));
    case "group": {
      const inner = multiply(matrix, parseTransform(node.transform));
      return node.children.flatMap((child) => reachOf(child, inner));
    }
    default:
      throw new Error(`glyphBounds: неизвестный примитив ${JSON.stringify(node satisfies never)}`);
  }
}

/** Two corners are enough, as no transform here turns anything. */
function cornersAround([x, y]: Point, distance: number): Point[] {
  return [
    [x - distance, y - distance],
    [x + distance, y + distance],
  ];
}

function parseTransform(text: string): Matrix {
  const steps = [...text.matchAll(/(\w+)\(([^)]*)\)/g)].map(([, name, list = ""]) => {
    const [x = 0, y] = list
      .split(/[\s,]+/)
      .filter(Boolean)
      .map(Number);
    if (name === "translate") return translation(x, y ?? 0);
    if (name === "scale") return scaling(x, y ?? x);
    throw new Error(`glyphBounds: transform ${name} не поддержан`);
  });
  return steps.reduce(multiply, IDENTITY);
}
