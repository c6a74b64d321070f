import type { EditDoc } from "../document/editDoc";
import {
  type AffineMatrix,
  compose,
  IDENTITY,
  invert,
  type Rect,
  type Size,
  scaling,
  translation,
} from "../document/geometry";
import { sourceToView, viewHalfExtents } from "./crop";

export const EXPORT_MAX_SIDE = 2048;

export interface StageLayout {
  /** Points for each source pixel; 0 on a stage that has no room. */
  scale: number;
  /** From source pixels to points. */
  matrix: AffineMatrix;
  crop: Rect;
}

export interface FrameLayout extends Omit<StageLayout, "crop"> {
  inverse: AffineMatrix;
  frame: Rect;
}

export interface ExportPlan extends Size {
  /** From source pixels to the pixels of the export. */
  matrix: AffineMatrix;
}

type Cropped = Pick<EditDoc, "source" | "crop">;

function fittingScale(w: number, h: number, { width, height }: Size, margin: number): number {
  return Math.max(0, Math.min((width - 2 * margin) / w, (height - 2 * margin) / h));
}

function rectAround(x: number, y: number, w: number, h: number): Rect {
  return { x: x - w / 2, y: y - h / 2, w, h };
}

function centeredOnCrop(doc: Cropped, { width, height }: Size, scaleX: number, scaleY: number): AffineMatrix {
  return compose(
    translation(width / 2, height / 2),
    scaling(scaleX, scaleY),
    translation(-doc.crop.cx, -doc.crop.cy),
    sourceToView(doc),
  );
}

/** Shows the whole tilted photo. */
export function stageLayout(doc: EditDoc, size: Size, margin: number): StageLayout {
  const { hx, hy } = viewHalfExtents(doc);
  const { cx, cy, w, h } = doc.crop;
  const scale = fittingScale(2 * hx, 2 * hy, size, margin);
  return {
    scale,
    matrix: compose(translation(size.width / 2, size.height / 2), scaling(scale, scale), sourceToView(doc)),
    crop: rectAround(size.width / 2 + cx * scale, size.height / 2 + cy * scale, w * scale, h * scale),
  };
}

/** Shows the crop alone. */
export function drawStageLayout(doc: Cropped, size: Size, margin: number): FrameLayout {
  const { w, h } = doc.crop;
  const scale = fittingScale(w, h, size, margin);
  const matrix = centeredOnCrop(doc, size, scale, scale);
  const frame = rectAround(size.width / 2, size.height / 2, w * scale, h * scale);
  return { scale, matrix, inverse: scale > 0 ? invert(matrix) : IDENTITY, frame };
}

/** Never enlarges. Each axis has a factor of its own, so that the crop fills the rounded size exactly. */
export function exportPlan(doc: EditDoc, maxSide = EXPORT_MAX_SIDE): ExportPlan {
  const { w, h } = doc.crop;
  const size = shrunkTo({ width: w, height: h }, maxSide);
  return { ...size, matrix: centeredOnCrop(doc, size, size.width / w, size.height / h) };
}

/** In whole pixels, and at least one each way. */
export function shrunkTo({ width, height }: Size, maxSide: number): Size {
  const shrink = Math.min(1, maxSide / Math.max(width, height));
  return { width: Math.max(1, Math.round(width * shrink)), height: Math.max(1, Math.round(height * shrink)) };
}
