import { type AspectId, aspectRatio, swapAspect } from "../document/aspects";
import { createDoc, type EditCrop, type EditDoc } from "../document/editDoc";
import {
  type AffineMatrix,
  apply,
  clampNum,
  compose,
  radians,
  rotation,
  scaling,
  translation,
} from "../document/geometry";

export const STRAIGHTEN_LIMIT = 90;

const FIT_TOLERANCE_PX = 0.000001;

export function withCrop(doc: EditDoc, changes: Partial<EditCrop>): EditDoc {
  return { ...doc, crop: { ...doc.crop, ...changes } };
}

export function sourceToView({ source, crop }: Pick<EditDoc, "source" | "crop">): AffineMatrix {
  return compose(
    rotation(radians(crop.straighten)),
    scaling(crop.flipH ? -1 : 1, 1),
    rotation((-crop.quarterTurns * Math.PI) / 2),
    translation(-source.width / 2, -source.height / 2),
  );
}

/** The size of the turned photo, before its tilt. */
export function baseSize({ source: { width, height }, crop }: EditDoc): { w: number; h: number } {
  return crop.quarterTurns % 2 === 0 ? { w: width, h: height } : { w: height, h: width };
}

/** Half the size of the box around a rectangle that is tilted either way. */
function cropHalfExtents({ w, h }: { w: number; h: number }, degrees: number) {
  const [cos, sin] = [Math.abs(Math.cos(radians(degrees))), Math.abs(Math.sin(radians(degrees)))];
  return { hx: (w * cos + h * sin) / 2, hy: (w * sin + h * cos) / 2 };
}

export function viewHalfExtents(doc: EditDoc): { hx: number; hy: number } {
  return cropHalfExtents(baseSize(doc), doc.crop.straighten);
}

/** With the tilt taken back the photo stands upright, so each axis can be judged alone. */
function untilted(doc: EditDoc) {
  const { cx, cy, straighten } = doc.crop;
  const center = apply(rotation(-radians(straighten)), { x: cx, y: cy });
  return { center, ...cropHalfExtents(doc.crop, straighten), ...baseSize(doc) };
}

export function cropFits(doc: EditDoc, tolerance = FIT_TOLERANCE_PX): boolean {
  const { center, hx, hy, w, h } = untilted(doc);
  return Math.abs(center.x) + hx <= w / 2 + tolerance && Math.abs(center.y) + hy <= h / 2 + tolerance;
}

/** Shrinks the crop, keeping its ratio, until it can lie inside the tilted photo, and pulls it in. */
export function clampCrop(doc: EditDoc): EditDoc {
  // Turning the centre there and back would shift it by a rounding error, and that would be an undo step.
  if (cropFits(doc)) return doc;
  const { center, hx, hy, w, h } = untilted(doc);
  const shrink = Math.min(1, w / (2 * hx), h / (2 * hy));
  const [roomX, roomY] = [w / 2 - hx * shrink, h / 2 - hy * shrink];
  const inside = { x: clampNum(center.x, -roomX, roomX), y: clampNum(center.y, -roomY, roomY) };
  const { x, y } = apply(rotation(radians(doc.crop.straighten)), inside);
  return withCrop(doc, { cx: x, cy: y, w: doc.crop.w * shrink, h: doc.crop.h * shrink });
}

export function moveCrop(doc: EditDoc, dx: number, dy: number): EditDoc {
  return clampCrop(withCrop(doc, { cx: doc.crop.cx + dx, cy: doc.crop.cy + dy }));
}

export const clampStraighten = (degrees: number) => clampNum(degrees, -STRAIGHTEN_LIMIT, STRAIGHTEN_LIMIT);

export function setStraighten(doc: EditDoc, degrees: number): EditDoc {
  return clampCrop(withCrop(doc, { straighten: clampStraighten(degrees) }));
}

/** A lock also makes the crop the largest of its ratio that fits. */
export function applyAspect(doc: EditDoc, aspect: AspectId): EditDoc {
  const base = baseSize(doc);
  const ratio = aspectRatio(aspect, base);
  if (ratio === null) return withCrop(doc, { aspect });
  const h = 2 * Math.max(base.w, base.h);
  return clampCrop(withCrop(doc, { aspect, w: h * ratio, h }));
}

/** Counter-clockwise on the screen, also in the mirror. */
export function rotateQuarter(doc: EditDoc): EditDoc {
  const { cx, cy, w, h, aspect, quarterTurns, flipH } = doc.crop;
  const turned = { cx: cy, cy: 0 - cx, w: h, h: w, aspect: swapAspect(aspect) };
  return clampCrop(withCrop(doc, { ...turned, quarterTurns: (quarterTurns + (flipH ? 3 : 1)) % 4 }));
}

export function flipCrop(doc: EditDoc): EditDoc {
  const { flipH, straighten, cx } = doc.crop;
  return withCrop(doc, { flipH: !flipH, straighten: 0 - straighten, cx: 0 - cx });
}

export function resetCrop(doc: EditDoc): EditDoc {
  return { ...doc, crop: createDoc(doc.source.width, doc.source.height).crop };
}
