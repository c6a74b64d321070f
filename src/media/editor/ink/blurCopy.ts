import type { Picture, Surface } from "../../../platform/canvas";
import { shrunkTo } from "../crop/layouts";
import { grow, rectOfSize, type Size, scaling } from "../document/geometry";
import { blurred } from "./blur";
import { createRaster, drawPhoto, drawRaster, type Raster } from "./raster";
import { BLUR_REACH_SIGMAS } from "./strokeSpec";

const BLUR_COPY_MAX_SIDE = 512;
/** The sigma, as a share of the copy's longer side. */
const BLUR_SIGMA_RATIO = 0.015;
const MIN_SIGMA_PX = 2;

export function blurCopyPlan(photo: Size): Size & { sigma: number } {
  const { width, height } = shrunkTo(photo, BLUR_COPY_MAX_SIDE);
  return { width, height, sigma: Math.max(MIN_SIGMA_PX, BLUR_SIGMA_RATIO * Math.max(width, height)) };
}

/** The small blurred photo that the blur brush paints with. The caller releases it. */
export function makeBlurCopy(image: Picture): Surface {
  const { sigma, ...size } = blurCopyPlan(image);
  const rect = rectOfSize(size);
  const drafts: Raster[] = [];
  try {
    const shrink = scaling(size.width / image.width, size.height / image.height);
    const small = createRaster(rect, (canvas) => drawPhoto(canvas, image, shrink));
    drafts.push(small);
    // A blur fades a picture's edges out, and the sharp photo would show through there.
    const padded = withEdgesExtended(small, Math.ceil(BLUR_REACH_SIGMAS * sigma) + 1);
    drafts.push(padded);
    const soft = blurred(padded, sigma);
    drafts.push(soft);
    return createRaster(rect, (canvas) => drawRaster(canvas, soft)).surface;
  } catch (cause) {
    throw new Error("[photoEdit] не удалось создать поверхность размытой копии", { cause });
  } finally {
    for (const { surface } of drafts) surface.release();
  }
}

/** Draws the outermost pixels out over the margin. */
function withEdgesExtended({ surface, rect }: Raster, margin: number): Raster {
  const bandsOf = (length: number) => [
    { from: 0, fromLength: 1, to: -margin, toLength: margin },
    { from: 0, fromLength: length, to: 0, toLength: length },
    { from: length - 1, fromLength: 1, to: length, toLength: margin },
  ];
  return createRaster(grow(rect, margin), (canvas) => {
    canvas.imageSmoothingEnabled = false;
    for (const x of bandsOf(rect.w)) {
      for (const y of bandsOf(rect.h)) {
        canvas.drawImage(
          surface.canvas,
          x.from,
          y.from,
          x.fromLength,
          y.fromLength,
          x.to,
          y.to,
          x.toLength,
          y.toLength,
        );
      }
    }
  });
}
