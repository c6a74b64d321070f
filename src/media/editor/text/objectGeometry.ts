// In all of these, `view` leads from source pixels to the target: a stage, or the export.
import { exportPlan } from "../crop/layouts";
import type { EditDoc, ObjectTransform, TextObject } from "../document/editDoc";
import {
  type AffineMatrix,
  apply,
  clampNum,
  compose,
  contains,
  cornersOf,
  direction,
  distance,
  grow,
  invert,
  isMirroring,
  matrixScale,
  normalAngle,
  type Point,
  type Rect,
  rotation,
  type Size,
  scaling,
  translation,
} from "../document/geometry";
import { LAYOUT_FONT_SIZE } from "./textLayout";

/** A text's size counts in this fraction of the photo's longer side, so it looks alike on any photo. */
const TEXT_UNIT_DIVISOR = 500;
const OBJECT_SCALE_MIN = 0.2;
const OBJECT_SCALE_MAX = 8;
const MIN_LEVER_POINTS = 0.000001;

/** What a touch has done since it began, measured on the target. */
export interface GestureDelta {
  dx: number;
  dy: number;
  scaleBy: number;
  rotateBy: number;
}

export const textUnit = ({ width, height }: Size) => Math.max(width, height) / TEXT_UNIT_DIVISOR;

/** Source pixels for each layout unit. */
export function objectLocalScale(source: Size, { size, transform }: TextObject): number {
  return (size * transform.scale * textUnit(source)) / LAYOUT_FONT_SIZE;
}

/** Shrinks an upright text that is longer or higher than the cropped photo. */
export function fittedInto({ source, crop }: EditDoc, object: TextObject, box: Rect): TextObject {
  const pixels = objectLocalScale(source, object);
  const shrink = Math.min(1, crop.w / (box.w * pixels), crop.h / (box.h * pixels));
  const { transform } = object;
  return shrink < 1 ? { ...object, transform: { ...transform, scale: transform.scale * shrink } } : object;
}

/** From layout units to the target. In a mirrored view the text is mirrored back, and stays readable. */
export function objectMatrix(source: Size, object: TextObject, view: AffineMatrix): AffineMatrix {
  const { transform } = object;
  const scale = objectLocalScale(source, object);
  return compose(
    view,
    translation(transform.cx, transform.cy),
    rotation(transform.rotation),
    scaling(isMirroring(view) ? -scale : scale, scale),
  );
}

export function objectCorners(source: Size, object: TextObject, box: Rect, view: AffineMatrix) {
  return cornersOf(box, objectMatrix(source, object, view));
}

export function objectHandle(source: Size, object: TextObject, box: Rect, view: AffineMatrix): Point {
  return objectCorners(source, object, box, view)[2];
}

/** The id of the topmost object under the point. The slop counts in the target's units. */
export function hitObject(
  source: Size,
  objects: readonly TextObject[],
  boxOf: (object: TextObject) => Rect,
  view: AffineMatrix,
  point: Point,
  slop: number,
): string | null {
  const hit = objects.findLast((object) => {
    const matrix = objectMatrix(source, object, view);
    const scale = matrixScale(matrix);
    return scale > 0 && contains(grow(boxOf(object), slop / scale), apply(invert(matrix), point));
  });
  return hit?.id ?? null;
}

export function handleGesture(
  center: Point,
  from: Point,
  to: Point,
): Pick<GestureDelta, "scaleBy" | "rotateBy"> {
  const lever = distance(center, from);
  if (lever < MIN_LEVER_POINTS) return { scaleBy: 1, rotateBy: 0 };
  return { scaleBy: distance(center, to) / lever, rotateBy: direction(center, to) - direction(center, from) };
}

export function transformObject(
  transform: ObjectTransform,
  delta: GestureDelta,
  view: AffineMatrix,
): ObjectTransform {
  // Only the travel is carried back, so that no travel leaves the centre exactly where it was.
  const [a, b, c, d] = invert(view);
  const travel = apply([a, b, c, d, 0, 0], { x: delta.dx, y: delta.dy });
  return {
    cx: transform.cx + travel.x,
    cy: transform.cy + travel.y,
    // A text that was fitted into a small crop may lie below the limit.
    scale: clampNum(
      transform.scale * delta.scaleBy,
      Math.min(transform.scale, OBJECT_SCALE_MIN),
      OBJECT_SCALE_MAX,
    ),
    rotation: normalAngle(transform.rotation + (isMirroring(view) ? -delta.rotateBy : delta.rotateBy)),
  };
}

/** The rotation with which a text stands upright on the target. */
export function uprightRotation(view: AffineMatrix): number {
  const [a, b] = view;
  return isMirroring(view) ? Math.atan2(-b, -a) : -Math.atan2(b, a);
}

/** The box's centre and sides as fractions of the exported photo, and its turn in degrees. */
export function objectFrameRect(
  doc: EditDoc,
  object: TextObject,
  box: Rect,
  maxSide?: number,
): Rect & { rotation: number } {
  const { width, height, matrix } = exportPlan(doc, maxSide);
  const [topLeft, topRight, bottomRight] = objectCorners(doc.source, object, box, matrix);
  return {
    x: (topLeft.x + bottomRight.x) / 2 / width,
    y: (topLeft.y + bottomRight.y) / 2 / height,
    w: distance(topLeft, topRight) / width,
    h: distance(topRight, bottomRight) / height,
    rotation: (direction(topLeft, topRight) * 180) / Math.PI,
  };
}
