import type { Box, Point, ZoomRules, ZoomState } from "../../platform/zoom";

export const ZOOM_NONE: ZoomState = { scale: 1, x: 0, y: 0 };
export const MAX_SCALE = 4;
export const DOUBLE_CLICK_SCALE = 2.5;
/** A pinch seldom ends at exactly 1. */
const ZOOMED_ABOVE_SCALE = 1.01;
const WHEEL_RATE = 0.002;

export interface NaturalSize {
  width?: number;
  height?: number;
  orientation?: "landscape" | "portrait";
}

export type ViewerBackAction = "exitFullscreen" | "resetZoom" | "close";

export const ZOOM_RULES: ZoomRules = { zoomAt, toggleZoom, clampPan, wheelZoomFactor };

export function isZoomed(scale: number): boolean {
  return scale > ZOOMED_ABOVE_SCALE;
}

/** The content may move by half of what it overflows. */
export function clampPan({ scale, x, y }: ZoomState, content: Box, viewport: Box): ZoomState {
  const maxX = Math.max(0, (content.w * scale - viewport.w) / 2);
  const maxY = Math.max(0, (content.h * scale - viewport.h) / 2);
  return { scale, x: clamp(x, -maxX, maxX), y: clamp(y, -maxY, maxY) };
}

/** Keeps the point, which is measured from the viewport's centre, over the same spot of the content. */
export function zoomAt(
  zoom: ZoomState,
  factor: number,
  point: Point,
  content: Box,
  viewport: Box,
): ZoomState {
  const scale = clamp(zoom.scale * factor, 1, MAX_SCALE);
  if (!isZoomed(scale)) return ZOOM_NONE;
  const ratio = scale / zoom.scale;
  const x = point.x - (point.x - zoom.x) * ratio;
  const y = point.y - (point.y - zoom.y) * ratio;
  return clampPan({ scale, x, y }, content, viewport);
}

export function toggleZoom(zoom: ZoomState, point: Point, content: Box, viewport: Box): ZoomState {
  return isZoomed(zoom.scale) ? ZOOM_NONE : zoomAt(zoom, DOUBLE_CLICK_SCALE, point, content, viewport);
}

/** Never enlarges. */
export function fitSize({ w, h }: Box, box: Box): Box {
  const factor = Math.min(box.w / w, box.h / h, 1);
  return { w: w * factor, h: h * factor };
}

export function fullscreenOrientation(frame: Box | undefined): "landscape" | "keep" {
  return frame && frame.w > frame.h ? "landscape" : "keep";
}

/** The point is measured from the circle's centre. */
export function isInsideCircle({ x, y }: Point, diameter: number): boolean {
  return Math.hypot(x, y) <= diameter / 2;
}

/** Players report the sides of a turned video as they are stored, and only the orientation as it is shown. */
export function videoFrameSize({ width, height, orientation }: NaturalSize = {}): Box | undefined {
  if (!width || !height) return undefined;
  const [long, short] = [Math.max(width, height), Math.min(width, height)];
  if (orientation === "landscape") return { w: long, h: short };
  return orientation === "portrait" ? { w: short, h: long } : { w: width, h: height };
}

/** Going back undoes one state at a time. */
export function viewerBackAction({
  scale,
  fullscreen,
}: {
  scale: number;
  fullscreen?: boolean;
}): ViewerBackAction {
  if (fullscreen) return "exitFullscreen";
  return isZoomed(scale) ? "resetZoom" : "close";
}

export function wheelZoomFactor(deltaY: number): number {
  return Math.exp(-deltaY * WHEEL_RATE);
}

/** Whether a turn of the wheel zooms instead of scrolling. */
export function wheelZooms(
  { ctrlKey, metaKey }: { ctrlKey: boolean; metaKey: boolean },
  scale: number,
  mode: "any" | "modifier",
): boolean {
  return mode === "any" || ctrlKey || metaKey || isZoomed(scale);
}

/** Adding 0 turns a negative zero into a plain one. */
function clamp(value: number, lowest: number, highest: number): number {
  return Math.min(highest, Math.max(lowest, value)) + 0;
}
