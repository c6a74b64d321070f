/** The offset is that of the picture's centre from the circle's, in screen points. */
export interface CropTransform {
  /** At 1 the picture's shorter side spans the circle. */
  scale: number;
  tx: number;
  ty: number;
}

export interface ImageSize {
  w: number;
  h: number;
}

/** A square, in whole pixels. */
export interface CropRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export const IDENTITY_TRANSFORM: CropTransform = { scale: 1, tx: 0, ty: 0 };

const shorterSide = ({ w, h }: ImageSize) => Math.min(w, h);

/** Adding zero turns a negative zero into a plain one. */
const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high)) + 0;

/** Screen points for one pixel of the picture at scale 1. */
export const baseScale = (image: ImageSize, circleDiameter: number) => circleDiameter / shorterSide(image);

/** The nearest transform at which the picture covers the whole circle. */
export function clampTransform({
  imageW,
  imageH,
  circleDiameter,
  ...wanted
}: CropTransform & { imageW: number; imageH: number; circleDiameter: number }): CropTransform {
  const scale = Math.max(wanted.scale, 1);
  const base = baseScale({ w: imageW, h: imageH }, circleDiameter);
  function withinSlack(offset: number, side: number): number {
    const slack = Math.max(0, (side * base * scale - circleDiameter) / 2);
    return clamp(offset, -slack, slack);
  }
  return { scale, tx: withinSlack(wanted.tx, imageW), ty: withinSlack(wanted.ty, imageH) };
}

/** The transform was made over a picture of the size `display`; `source` is the scaled copy that is cut. */
export function cropRectInSourceSpace(
  { scale, tx, ty }: CropTransform,
  circleDiameter: number,
  display: ImageSize,
  source: ImageSize,
): CropRect {
  const pointsPerPixel = baseScale(display, circleDiameter) * (scale > 0 ? scale : 1);
  const ratio = shorterSide(source) / shorterSide(display);
  const side = clamp((circleDiameter / pointsPerPixel) * ratio, 0, shorterSide(source));
  const width = Math.round(side);

  function startOf(offset: number, axis: keyof ImageSize): number {
    // Each side of the copy was rounded by itself, so those of a long strip differ a little in their ratio.
    const centre = (display[axis] / 2 - offset / pointsPerPixel) * (source[axis] / display[axis]);
    const start = clamp(centre - side / 2, 0, source[axis] - side);
    return clamp(Math.round(start), 0, source[axis] - width);
  }
  return { x: startOf(tx, "w"), y: startOf(ty, "h"), width, height: width };
}

export function cropRectInImageSpace(
  transform: CropTransform,
  circleDiameter: number,
  w: number,
  h: number,
): CropRect {
  return cropRectInSourceSpace(transform, circleDiameter, { w, h }, { w, h });
}
