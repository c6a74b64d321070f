import type { Picture } from "../../../platform/canvas";
import type { InkLayer } from "../document/editDoc";
import { type AffineMatrix, compose, rectOfSize, type Size, scaling } from "../document/geometry";
import type { InkGroup, StackItem } from "../document/renderStack";
import type { InkContext } from "../ink/drawInk";
import { type InkPiece, rasterizeInk } from "../ink/inkPiece";
import { type Canvas, createRaster, drawPhoto, drawRaster, type Raster } from "../ink/raster";
import { drawPlacedText } from "../text/drawText";

/** No raster has a longer side than this, however large the window is. */
const RASTER_MAX_SIDE = 4096;

export interface StackView extends InkContext {
  image: Picture;
  /** From source pixels to points. */
  matrix: AffineMatrix;
  /** In points. */
  size: Size;
  pixelRatio: number;
}

export type StackPainter = ReturnType<typeof createStackPainter>;

/**
 * Paints the photo and the items of a stack in one view, on canvases that count in points. It keeps the
 * scaled photo and each group of ink as pixels, so that painting them again costs a copy.
 */
export function createStackPainter(view: StackView) {
  const density = Math.min(view.pixelRatio, RASTER_MAX_SIDE / Math.max(view.size.width, view.size.height, 1));
  const toPixels = compose(scaling(density, density), view.matrix);
  const pixels = {
    width: Math.ceil(view.size.width * density),
    height: Math.ceil(view.size.height * density),
  };

  let photo: Raster | undefined;
  // A group is known by its first layer, which stays while the group grows.
  const pieces = new Map<InkLayer | undefined, InkPiece>();

  function paintRaster(canvas: Canvas, raster: Raster): void {
    canvas.save();
    canvas.scale(1 / density, 1 / density);
    drawRaster(canvas, raster);
    canvas.restore();
  }

  function paintInk(canvas: Canvas, group: InkGroup): void {
    const piece = rasterizeInk(group, toPixels, pixels, view, pieces.get(group.layers[0]));
    pieces.set(group.layers[0], piece);
    if (piece.raster) paintRaster(canvas, piece.raster);
  }

  function paintPhoto(canvas: Canvas): void {
    photo ??= createRaster(rectOfSize(pixels), (raster) => drawPhoto(raster, view.image, toPixels));
    paintRaster(canvas, photo);
  }

  function paintItems(canvas: Canvas, items: readonly StackItem[]): void {
    for (const item of items) {
      if (item.kind === "ink") paintInk(canvas, item);
      else drawPlacedText(canvas, view.source, item.object, view.matrix);
    }
  }

  function keepOnly(items: readonly StackItem[]): void {
    const firstLayers = new Set(items.flatMap((item) => (item.kind === "ink" ? [item.layers[0]] : [])));
    for (const [first, piece] of pieces) {
      if (firstLayers.has(first)) continue;
      piece.raster?.surface.release();
      pieces.delete(first);
    }
  }

  return {
    paintPhoto,
    paintItems,
    keepOnly,

    /** The photo with these items on it, as one picture. Its pixels are freed by its `release`. */
    flatten(items: readonly StackItem[]) {
      const raster = createRaster(rectOfSize(pixels), (canvas) => {
        canvas.scale(density, density);
        paintPhoto(canvas);
        paintItems(canvas, items);
      });
      return { paint: (canvas: Canvas) => paintRaster(canvas, raster), release: raster.surface.release };
    },

    release(): void {
      keepOnly([]);
      photo?.surface.release();
      photo = undefined;
    },
  };
}
