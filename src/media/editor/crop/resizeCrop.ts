import { aspectRatio } from "../document/aspects";
import type { EditCrop, EditDoc } from "../document/editDoc";
import { contains, grow, type Rect } from "../document/geometry";
import { baseSize, clampCrop, cropFits, withCrop } from "./crop";

/** The smallest side of a crop, in source pixels. */
export const MIN_CROP = 32;

const BISECTION_STEPS = 24;

export type ResizeHandle = "n" | "s" | "w" | "e" | "nw" | "ne" | "sw" | "se";
export type CropHandle = ResizeHandle | "move" | null;

/** Along one axis: the lower edge, the upper edge, or neither. */
type Side = -1 | 0 | 1;

const SIDES: Record<ResizeHandle, [x: Side, y: Side]> = {
  n: [0, -1],
  s: [0, 1],
  w: [-1, 0],
  e: [1, 0],
  nw: [-1, -1],
  ne: [1, -1],
  sw: [-1, 1],
  se: [1, 1],
};

export function hitCrop(rect: Rect, x: number, y: number, tolerance: number): CropHandle {
  if (!contains(grow(rect, tolerance), { x, y })) return null;
  const isInside = x > rect.x && x < rect.x + rect.w && y > rect.y && y < rect.y + rect.h;

  function nearEdge<Edge>(offset: number, length: number, lower: Edge, upper: Edge): Edge | "" {
    // A small frame keeps a middle by which it can be moved.
    const reach = isInside ? Math.min(tolerance, length / 4) : tolerance;
    const [toLower, toUpper] = [Math.abs(offset), Math.abs(offset - length)];
    if (Math.min(toLower, toUpper) > reach) return "";
    return toLower <= toUpper ? lower : upper;
  }

  const vertical = nearEdge<"n" | "s">(y - rect.y, rect.h, "n", "s");
  const horizontal = nearEdge<"w" | "e">(x - rect.x, rect.w, "w", "e");
  return (`${vertical}${horizontal}` as const) || "move";
}

/** The edge opposite the dragged one stays put; where neither is dragged, the centre does. */
function resizedRect(
  crop: EditCrop,
  handle: ResizeHandle,
  dx: number,
  dy: number,
  ratio: number | null,
  minSide: number,
) {
  const [sideX, sideY] = SIDES[handle];
  // A side that is below the minimum already, as on a narrow panorama, has no room to jump up to it.
  const [minW, minH] = [Math.min(minSide, crop.w), Math.min(minSide, crop.h)];
  let w = Math.max(crop.w + sideX * dx, minW);
  let h = Math.max(crop.h + sideY * dy, minH);
  if (ratio !== null) {
    const followsHeight = sideX === 0 || (sideY !== 0 && w / h > ratio);
    [w, h] = followsHeight ? [h * ratio, h] : [w, w / ratio];
    const growth = Math.max(1, minW / w, minH / h);
    [w, h] = [w * growth, h * growth];
  }
  return { cx: crop.cx + (sideX * (w - crop.w)) / 2, cy: crop.cy + (sideY * (h - crop.h)) / 2, w, h };
}

/** The largest share of a drag with which the crop still fits. */
function maxFit(trial: (share: number) => EditDoc): number {
  let [fitting, tooFar] = [0, 1];
  for (let step = 0; step < BISECTION_STEPS; step++) {
    const middle = (fitting + tooFar) / 2;
    // Without tolerance, or an edge that stands at the photo's end would creep into it and make an undo step.
    if (cropFits(trial(middle), 1e-9)) fitting = middle;
    else tooFar = middle;
  }
  return fitting;
}

/** A free corner that is dragged past the photo's edge follows the finger along that edge. */
export function resizeCrop(
  doc: EditDoc,
  handle: ResizeHandle,
  dx: number,
  dy: number,
  minSide = MIN_CROP,
): EditDoc {
  const ratio = aspectRatio(doc.crop.aspect, baseSize(doc));
  const trial = (shareX: number, shareY: number) =>
    withCrop(doc, resizedRect(doc.crop, handle, dx * shareX, dy * shareY, ratio, minSide));

  const whole = trial(1, 1);
  if (cropFits(whole)) return whole;
  if (ratio !== null) {
    const share = maxFit((t) => trial(t, t));
    return share === 0 ? doc : clampCrop(trial(share, share));
  }
  const [mostX, mostY] = [maxFit((t) => trial(t, 0)), maxFit((t) => trial(0, t))];
  const xFirst = trial(
    mostX,
    maxFit((t) => trial(mostX, t)),
  );
  const yFirst = trial(
    maxFit((t) => trial(t, mostY)),
    mostY,
  );
  const area = ({ crop }: EditDoc) => crop.w * crop.h;
  return clampCrop(area(xFirst) >= area(yFirst) ? xFirst : yFirst);
}
