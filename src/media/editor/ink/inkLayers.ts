/*
 * Builds ink layers from a moving finger and decides whether a document may take them. A touch
 * begins with `startLayer`, grows through `extendLayer`, and the finished layer goes into the
 * document by `addLayer`. Points are kept as one flat array of x and y in turn. Nothing is changed
 * in place: a change gives a new object, and a refusal gives back the same one, so callers can
 * compare identity.
 */
import type { PhotoEditLimits } from "../../../uikit/device/capabilities";
import { PALETTE } from "../document/colors";
import type { EditDoc, InkLayer } from "../document/editDoc";
import { distance, type Point } from "../document/geometry";

export const BRUSH_TOOLS = ["pen", "arrow", "marker", "neon", "blur", "eraser"] as const;

export type BrushTool = (typeof BRUSH_TOOLS)[number];

export interface Brush {
  tool: BrushTool;
  color: string;
  /** In screen points. */
  size: number;
}

export const BRUSH_SIZE_MIN = 4;
export const BRUSH_SIZE_MAX = 48;
const BRUSH_SIZE_DEFAULT = 12;

export const DEFAULT_BRUSH: Brush = { tool: "pen", color: PALETTE[1].hex, size: BRUSH_SIZE_DEFAULT };

export const DEFAULT_LIMITS: PhotoEditLimits = { maxLayers: 300, maxObjects: 20 };

/** In screen points. A slow finger would otherwise pile up points. */
const MIN_POINT_DISTANCE = 2;

/** Whoever has reached the limit of strokes can still erase. */
const ERASER_LAYERS_RESERVE = 100;

/** `scale` is the stage's, so that a stroke keeps the thickness that it had on the screen. */
export function startLayer({ tool, color, size }: Brush, scale: number, { x, y }: Point): InkLayer {
  const shape = { size: size / scale, points: [x, y] };
  return tool === "eraser" ? { kind: "erase", ...shape } : { kind: "stroke", tool, color, ...shape };
}

export function extendLayer(layer: InkLayer, point: Point, minDistance: number): InkLayer {
  // The distance is measured from the last point kept, not the last one offered, so a slow
  // movement still adds a point once it has gone far enough.
  const [last] = pointsOf(layer.points.slice(-2));
  if (last && distance(last, point) < minDistance) return layer;
  return { ...layer, points: [...layer.points, point.x, point.y] };
}

/**
 * Meant for the `minDistance` of `extendLayer`: at scale 0.5 it is 4.
 */
export const minPointDistance = (scale: number) => MIN_POINT_DISTANCE / scale;

export function pointsOf(flat: readonly number[]): Point[] {
  // An odd number at the end is dropped: five numbers give two points.
  return Array.from({ length: flat.length >> 1 }, (_, at) => ({
    x: flat[2 * at] ?? 0,
    y: flat[2 * at + 1] ?? 0,
  }));
}

export const isStroke = (layer: InkLayer) => layer.kind === "stroke";

export function canAddLayer(doc: EditDoc, limits = DEFAULT_LIMITS): boolean {
  return doc.layers.length < limits.maxLayers;
}

export function canAddEraser(doc: EditDoc, limits = DEFAULT_LIMITS): boolean {
  // Strokes and erasers share one count. With 250 strokes and 50 erasers a new stroke is refused,
  // yet 100 more erasers still fit.
  return doc.layers.length < limits.maxLayers + ERASER_LAYERS_RESERVE;
}

export function addLayer(doc: EditDoc, layer: InkLayer, limits = DEFAULT_LIMITS): EditDoc {
  const isAllowed = isStroke(layer)
    ? canAddLayer(doc, limits)
    : doc.layers.some(isStroke) && canAddEraser(doc, limits);
  return isAllowed ? { ...doc, layers: [...doc.layers, layer] } : doc;
}

export function hasBlurStrokes(layers: readonly InkLayer[]): boolean {
  return layers.some((layer) => isStroke(layer) && layer.tool === "blur");
}
