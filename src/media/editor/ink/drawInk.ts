import type { Surface } from "../../../platform/canvas";
import type { InkLayer } from "../document/editDoc";
import {
  type AffineMatrix,
  apply,
  compose,
  cornersOf,
  grow,
  IDENTITY,
  matrixScale,
  pixelsCovering,
  type Rect,
  rectOfBounds,
  type Size,
  scaling,
} from "../document/geometry";
import { blurred } from "./blur";
import {
  type Canvas,
  createRaster,
  type Drawing,
  drawInPixels,
  drawIsolated,
  drawRaster,
  drawUnder,
  matrixOf,
} from "./raster";
import {
  layerBounds,
  type PathOp,
  type StrokePass,
  type StrokeRenderSpec,
  strokeRenderSpec,
} from "./strokeSpec";

export interface InkContext {
  /** Without the blurred copy of the photo, blur strokes draw nothing. */
  blur: Surface | null;
  source: Size;
}

/** A glow has no fine detail, so it is blurred at the small size where its sigma is this, and then enlarged. */
const GLOW_SIGMA_PX = 4;

/** The canvas must carry the matrix from source pixels. An eraser clears whatever the canvas holds. */
export function drawLayers(canvas: Canvas, layers: readonly InkLayer[], { blur, source }: InkContext): void {
  for (const layer of layers) {
    const spec = strokeRenderSpec(layer);
    if (spec.mode !== "blur") drawPasses(canvas, spec);
    else if (blur)
      drawThrough(canvas, spec, (mask) => mask.drawImage(blur.canvas, 0, 0, source.width, source.height));
  }
}

/** Shows a picture only where the stroke went. */
export function drawThrough(canvas: Canvas, spec: StrokeRenderSpec, drawPicture: Drawing): void {
  const bounds = layerBounds(spec);
  if (!bounds) return;
  drawIsolated(canvas, rectOfBounds(bounds), (mask) => {
    for (const pass of spec.passes) strokePath(mask, spec.path, pass);
    mask.globalCompositeOperation = "source-in";
    drawPicture(mask);
  });
}

// A path is stroked as one shape, so a translucent marker does not darken where it crosses itself.
function drawPasses(canvas: Canvas, spec: StrokeRenderSpec): void {
  const bounds = layerBounds(spec);
  if (!bounds) return;
  drawUnder(canvas, IDENTITY, () => {
    canvas.globalAlpha = spec.alpha;
    if (spec.mode === "erase") canvas.globalCompositeOperation = "destination-out";
    for (const pass of spec.passes) {
      if (pass.blur > 0) drawGlow(canvas, spec.path, pass, rectOfBounds(bounds));
      else strokePath(canvas, spec.path, pass);
    }
  });
}

// A blur works over a whole surface. So the path is carried into pixels by hand, and blurred on a surface no larger
// than the glow.
function drawGlow(canvas: Canvas, path: readonly PathOp[], pass: StrokePass, bounds: Rect): void {
  const toPixels = matrixOf(canvas);
  const shrink = Math.min(1, GLOW_SIGMA_PX / (pass.blur * matrixScale(toPixels)));
  const toSmall = compose(scaling(shrink, shrink), toPixels);
  const visible = { width: canvas.canvas.width * shrink, height: canvas.canvas.height * shrink };
  const inView = pixelsCovering(cornersOf(bounds, toSmall), visible);
  if (!inView) return;

  const scale = matrixScale(toSmall);
  const line = createRaster(grow(inView, 1), (small) =>
    strokePath(small, path, { ...pass, width: pass.width * scale }, toSmall),
  );
  const glow = blurred(line, pass.blur * scale);
  line.surface.release();
  drawInPixels(canvas, () => {
    canvas.scale(1 / shrink, 1 / shrink);
    drawRaster(canvas, glow);
  });
  glow.surface.release();
}

function strokePath(
  canvas: Canvas,
  path: readonly PathOp[],
  { width, color }: StrokePass,
  matrix: AffineMatrix = IDENTITY,
): void {
  canvas.beginPath();
  for (const step of path) {
    const { x, y } = apply(matrix, step);
    if (step.op === "Q") {
      const control = apply(matrix, { x: step.cx, y: step.cy });
      canvas.quadraticCurveTo(control.x, control.y, x, y);
    } else if (step.op === "M") canvas.moveTo(x, y);
    else canvas.lineTo(x, y);
  }
  canvas.lineWidth = width;
  canvas.strokeStyle = color;
  canvas.lineCap = "round";
  canvas.lineJoin = "round";
  canvas.stroke();
}
