import type { Box, Point, ZoomRules, ZoomState } from "./geometry";
import { createGestures, type Drag } from "./gestures";

export interface ZoomAreaOptions {
  maxScale: number;
  rules: ZoomRules;
  /** What is drawn, where it does not fill the viewport: panning stops at its edges. */
  contentSize?: Box;
  /** The point is measured from the area's top left corner. */
  onTap(at: Point): void;
  /** These two hear only of drags that do not pan. */
  onDrag?(drag: Drag): void;
  onDragEnd?(drag: Drag, completed: boolean): void;
}

export type ZoomArea = ReturnType<typeof attachZoomArea>;

const UNZOOMED: ZoomState = { scale: 1, x: 0, y: 0 };
const GLIDE = "transform 220ms cubic-bezier(0.23, 1, 0.32, 1)";

export function setTransform(element: HTMLElement, transform: string, animated: boolean): void {
  const glides = animated && !matchMedia("(prefers-reduced-motion: reduce)").matches;
  element.style.transition = glides ? GLIDE : "none";
  element.style.transform = transform;
}

/** Zooms and pans an element by the touches, mouse and wheel on the area around it, without a render. */
export function attachZoomArea(
  area: HTMLElement,
  content: () => HTMLElement | null,
  options: () => ZoomAreaOptions,
) {
  let zoom = UNZOOMED;
  /** Kept apart from `content`, which may have become another element by the time of a reset. */
  let zoomed: HTMLElement | null = null;

  function show(next: ZoomState, animated = false): void {
    zoom = next;
    zoomed ??= content();
    if (zoomed) setTransform(zoomed, `translate(${next.x}px, ${next.y}px) scale(${next.scale})`, animated);
    if (next.scale === 1) zoomed = null;
  }

  function boxes(): [content: Box, viewport: Box] {
    const viewport = { w: area.offsetWidth, h: area.offsetHeight };
    return [options().contentSize ?? viewport, viewport];
  }

  /** Measured when a gesture begins: the area itself may follow the finger. */
  let corner = area.getBoundingClientRect();
  const pointOf = ({ clientX, clientY }: MouseEvent): Point => ({
    x: clientX - corner.x,
    y: clientY - corner.y,
  });

  const fromCentre = ({ x, y }: Point): Point => ({
    x: x - area.offsetWidth / 2,
    y: y - area.offsetHeight / 2,
  });
  const shifted = ({ x, y }: Point): ZoomState => ({ ...zoom, x: zoom.x + x, y: zoom.y + y });

  function zoomBy(from: ZoomState, factor: number, at: Point): void {
    const { rules, maxScale } = options();
    show(rules.zoomAt(from, Math.min(factor, maxScale / from.scale), fromCentre(at), ...boxes()));
  }

  /** The rules round a tiny zoom away, so a slow pinch has to add up until it takes effect. */
  let unspentFactor = 1;

  const gestures = createGestures({
    onTap: (at) => options().onTap(at),
    onDoubleTap: (at) => show(options().rules.toggleZoom(zoom, fromCentre(at), ...boxes()), true),
    onPinch(factor, centre, shift) {
      zoomBy(shifted(shift), factor * unspentFactor, centre);
      unspentFactor = zoom.scale === 1 ? Math.max(1, factor * unspentFactor) : 1;
    },
    onDrag(drag) {
      if (zoom.scale === 1) options().onDrag?.(drag);
      else show(options().rules.clampPan(shifted(drag.step), ...boxes()));
    },
    onDragEnd: (drag, completed) => options().onDragEnd?.(drag, completed && zoom.scale === 1),
  });

  const listening = new AbortController();
  function on<Type extends keyof HTMLElementEventMap>(
    type: Type,
    listener: (event: HTMLElementEventMap[Type]) => void,
  ): void {
    area.addEventListener(type, listener, { signal: listening.signal, passive: false });
  }

  on("pointerdown", (event) => {
    if (event.button !== 0) return;
    if (event.isPrimary) corner = area.getBoundingClientRect();
    area.setPointerCapture?.(event.pointerId);
    gestures.down(event.pointerId, pointOf(event), event.timeStamp);
  });
  on("pointermove", (event) => gestures.move(event.pointerId, pointOf(event), event.timeStamp));
  on("pointerup", (event) => gestures.up(event.pointerId, event.timeStamp));
  on("pointercancel", (event) => gestures.cancel(event.pointerId));
  on("dragstart", (event) => event.preventDefault());
  on("wheel", (event) => {
    event.preventDefault();
    corner = area.getBoundingClientRect();
    zoomBy(zoom, options().rules.wheelZoomFactor(event.deltaY), pointOf(event));
  });

  return {
    getScale: () => zoom.scale,
    resetZoom(animated: boolean): void {
      if (zoomed) show(UNZOOMED, animated);
    },
    detach(): void {
      listening.abort();
      gestures.dispose();
    },
  };
}
