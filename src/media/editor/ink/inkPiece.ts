import type { InkLayer } from "../document/editDoc";
import { type AffineMatrix, boundsOf, cornersOf, rectOfBounds, type Size } from "../document/geometry";
import type { InkGroup } from "../document/renderStack";
import { drawLayers, type InkContext } from "./drawInk";
import { createRaster, drawRaster, drawUnder, type Raster } from "./raster";
import { inkBounds } from "./strokeSpec";

/** A group of ink as pixels of one target. Its owner releases the raster's surface. */
export interface InkPiece {
  /** All that has been drawn, the later erasers included. */
  layers: readonly InkLayer[];
  /** Null when the ink misses the target. */
  raster: Raster | null;
}

const EMPTY_PIECE: InkPiece = { layers: [], raster: null };

/**
 * Takes over an earlier piece of the same target. When the group has only grown since, which is what every
 * finished stroke does to it, only the new layers are drawn.
 */
export function rasterizeInk(
  group: InkGroup,
  matrix: AffineMatrix,
  size: Size,
  context: InkContext,
  earlier = EMPTY_PIECE,
): InkPiece {
  const layers = [...group.layers, ...group.laterErasers];
  const kept = earlier.layers.every((layer, index) => layer === layers[index]) ? earlier : EMPTY_PIECE;
  if (kept === earlier && kept.layers.length === layers.length) return earlier;

  const added = layers.slice(kept.layers.length);
  const areas = [kept.raster?.rect, inkBounds(added, matrix, size)].flatMap((rect) =>
    rect ? cornersOf(rect) : [],
  );
  const raster =
    areas.length === 0
      ? null
      : createRaster(rectOfBounds(boundsOf(areas)), (canvas) => {
          if (kept.raster) drawRaster(canvas, kept.raster);
          drawUnder(canvas, matrix, () => drawLayers(canvas, added, context));
        });
  earlier.raster?.surface.release();
  return { layers, raster };
}
