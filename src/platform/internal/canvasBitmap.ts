import { createSurface } from "../canvas";
import { isNode } from "./runtime";

/** An element in Node has no pixels, so a surface stands behind it. */
const bitmapsInNode = new WeakMap<Element, HTMLCanvasElement>();

function canvasBehind(element: HTMLCanvasElement): HTMLCanvasElement {
  if (!isNode) return element;
  const canvas = bitmapsInNode.get(element) ?? createSurface(1, 1).ctx.canvas;
  bitmapsInNode.set(element, canvas);
  return canvas;
}

export function bitmapOf(element: HTMLCanvasElement, width: number, height: number) {
  const canvas = canvasBehind(element);
  // Setting a size allocates anew, even when it is the same.
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  return canvas.getContext("2d");
}

export const pngAddressOf = (element: HTMLCanvasElement) => canvasBehind(element).toDataURL("image/png");
