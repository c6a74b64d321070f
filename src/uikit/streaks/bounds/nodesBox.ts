import type { GlyphNode } from "../drawing/nodes";
import { IDENTITY, type Matrix, mapPoint, multiply, type Point, scaling, translation } from "../matrix";
import { pathPoints } from "./pathPoints";

export interface GlyphBox {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** What the nodes cover. A stroke counts with its core; its glow spills beyond the box. */
export function nodesBox(nodes: readonly GlyphNode[]): GlyphBox {
  const points = nodes.flatMap((node) => reachOf(node, IDENTITY));
  if (points.length === 0) return { x: 50, y: 50, width: 0, height: 0 };
  const xs = points.map(([x]) => x);
  const ys = points.map(([, y]) => y);
  const x = Math.min(...xs);
  const y = Math.min(...ys);
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y };
}

/** Points whose box is that of the node. */
function reachOf(node: GlyphNode, matrix: Matrix): Point[] {
  const mapped = (points: Point[]) => points.map((point) => mapPoint(matrix, point));
  switch (node.kind) {
    case "neon":
    case "stroke":
    case "halo":
      return mapped(pathPoints(node.d).flatMap((point) => cornersAround(point, node.w / 2)));
    case "fill":
    case "solid":
      return mapped(pathPoints(node.d));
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
