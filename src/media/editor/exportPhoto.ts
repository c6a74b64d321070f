/*
 * Draws the edited photo on one surface and writes it to the cache as a JPEG. The plan from
 * exportPlan gives the size of the file and the matrix that places the photo, the ink and the
 * texts alike. Working surfaces are released whether the export succeeds or fails, but a blur copy
 * that was passed in remains the caller's.
 */
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { createSurface, type Picture, type Surface } from "../../platform/canvas";
import { now } from "../../platform/clock";
import { cacheDir, mkdir, writeBytes } from "../../platform/files";
import { type ExportPlan, exportPlan } from "./crop/layouts";
import type { EditDoc } from "./document/editDoc";
import type { Size } from "./document/geometry";
import { renderStack } from "./document/renderStack";
import { makeBlurCopy } from "./ink/blurCopy";
import { hasBlurStrokes } from "./ink/inkLayers";
import { rasterizeInk } from "./ink/inkPiece";
import { type Canvas, drawPhoto, drawRaster } from "./ink/raster";
import { drawPlacedText } from "./text/drawText";

const EXPORT_JPEG_QUALITY = 92;

/** Writes a JPEG into the cache. All drawing is done before the first await, so the caller may release the picture at once. */
export async function exportEditedPhoto(
  image: Picture,
  doc: EditDoc,
  blurCopy: Surface | null,
): Promise<Size & { path: string }> {
  const startedAt = now();
  const plan = exportPlan(doc);
  const { width, height } = plan;
  // Created ahead of the try, because a failure here leaves nothing to release.
  const surface = surfaceOf(plan);
  let ownBlurCopy: Surface | null = null;
  try {
    // A copy is made only if a blur stroke needs one and the caller gave none. It has its own
    // variable so that the cleanup cannot release the caller's copy.
    if (!blurCopy && hasBlurStrokes(doc.layers)) ownBlurCopy = makeBlurCopy(image);
    drawEditedPhoto(surface.ctx, image, doc, plan, blurCopy ?? ownBlurCopy);
    const bytes = await surface.jpeg(EXPORT_JPEG_QUALITY);
    const path = `${cacheDir}/photo-edit-${now()}.jpg`;
    await mkdir(cacheDir);
    await writeBytes(path, bytes);
    const counts = `слоёв=${doc.layers.length}, текстов=${doc.objects.length}`;
    diagLog("media", `фото отредактировано ${width}x${height}, ${counts}, elapsed=${now() - startedAt}мс`);
    return { path, width, height };
  } finally {
    surface.release();
    ownBlurCopy?.release();
  }
}

function surfaceOf({ width, height }: Size): Surface {
  try {
    return createSurface(width, height);
  } catch (cause) {
    throw new Error("[photoEdit] не удалось создать поверхность", { cause });
  }
}

function drawEditedPhoto(
  canvas: Canvas,
  image: Picture,
  doc: EditDoc,
  plan: ExportPlan,
  blur: Surface | null,
): void {
  // JPEG has no transparency, so whatever the photo leaves uncovered needs a colour of its own.
  canvas.fillStyle = "#FFFFFF";
  canvas.fillRect(0, 0, plan.width, plan.height);
  drawPhoto(canvas, image, plan.matrix);
  // Texts and pieces of ink are drawn in stack order, because ink can lie below a text as well as
  // above it.
  for (const item of renderStack(doc)) {
    if (item.kind === "object") {
      drawPlacedText(canvas, doc.source, item.object, plan.matrix);
      continue;
    }
    // Ink is drawn on a surface of its own first. An eraser clears whatever its canvas holds, and
    // directly on this one it would cut into the photo and the texts.
    const { raster } = rasterizeInk(item, plan.matrix, plan, { blur, source: doc.source });
    if (raster) drawRaster(canvas, raster);
    // Released within the loop, so the surfaces of earlier pieces do not pile up during a long
    // export.
    raster?.surface.release();
  }
}
