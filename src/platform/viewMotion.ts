// Motion that costs no render. `Animated` renders its view anew at every frame, which dozens of moving views cannot afford.
import { setTimer } from "./clock";
import { isNode } from "./internal/runtime";

/** Lengths are in points. */
export interface Pose {
  opacity?: number;
  scale?: number;
  x?: number;
  y?: number;
}

interface Run {
  durationMs: number;
  delayMs?: number;
  /** The control points of a cubic Bézier curve, which spans the whole run. Without them it is even. */
  curve?: readonly [number, number, number, number];
  endless?: boolean;
  onEnd?(): void;
}

const isElement = (view: unknown): view is HTMLElement =>
  typeof HTMLElement !== "undefined" && view instanceof HTMLElement;

/** Moves a mounted view through poses at equal distances. Stopping gives the view its own style back. */
export function playPoses(view: unknown, poses: readonly Pose[], run: Run): () => void {
  const { durationMs, delayMs = 0, curve, endless, onEnd = () => {} } = run;
  if (isNode || !isElement(view)) return endless ? () => {} : setTimer(onEnd, delayMs + durationMs);
  const animation = view.animate(
    poses.map(({ opacity = 1, scale = 1, x = 0, y = 0 }) => ({
      opacity,
      transform: `translate(${x}px, ${y}px) scale(${scale})`,
    })),
    {
      duration: durationMs,
      delay: delayMs,
      easing: curve ? `cubic-bezier(${curve})` : "linear",
      iterations: endless ? Number.POSITIVE_INFINITY : 1,
      fill: "both",
    },
  );
  animation.onfinish = onEnd;
  return () => animation.cancel();
}

/** Changes a mounted view directly. Its `style` must not name what is set here. */
export function restyle(
  view: unknown,
  { width, height, opacity, scale }: { width?: number; height?: number; opacity?: number; scale?: number },
): void {
  if (!isElement(view)) return;
  if (width !== undefined) view.style.width = `${width}px`;
  if (height !== undefined) view.style.height = `${height}px`;
  if (opacity !== undefined) view.style.opacity = String(opacity);
  if (scale !== undefined) view.style.transform = `scale(${scale})`;
}
