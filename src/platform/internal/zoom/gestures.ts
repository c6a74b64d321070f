import { setTimer } from "../../clock";
import type { Point } from "./geometry";

export interface Drag {
  /** The direction in which the pointer set out. */
  axis: "x" | "y";
  /** From where it came down. */
  total: Point;
  /** From the report before. */
  step: Point;
  /** Pixels a millisecond. */
  speedX: number;
}

export interface GestureHandlers {
  onTap(at: Point): void;
  onDoubleTap(at: Point): void;
  onPinch(factor: number, centre: Point, shift: Point): void;
  onDrag(drag: Drag): void;
  /** A drag that a second finger or the system has taken over is not completed. */
  onDragEnd(drag: Drag, completed: boolean): void;
}

/** A finger never rests quite still; within this distance it has not moved. */
const TAP_SLOP_PX = 8;
/** A tap waits this long for a second one. */
const DOUBLE_TAP_MS = 250;
const DOUBLE_TAP_SLOP_PX = 40;
/** A pointer that has rested this long before it lifts was not flung. */
const FLING_REST_MS = 100;

const minus = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y });
const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y);
const middle = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });

/** Tells taps, double taps, drags and pinches from the movements of pointers. */
export function createGestures(handlers: GestureHandlers) {
  const pointers = new Map<number, Point>();
  /** Absent from the second finger on: the one that is left after a pinch neither taps nor drags. */
  let single: { origin: Point; movedAt: number; drag?: Drag } | undefined;
  let waitingTap: { at: Point; cancel(): void } | undefined;

  function forgetTap(): void {
    waitingTap?.cancel();
    waitingTap = undefined;
  }

  function tap(at: Point): void {
    const isSecond = waitingTap && distance(waitingTap.at, at) <= DOUBLE_TAP_SLOP_PX;
    forgetTap();
    if (isSecond) {
      handlers.onDoubleTap(at);
      return;
    }
    const cancel = setTimer(() => {
      waitingTap = undefined;
      handlers.onTap(at);
    }, DOUBLE_TAP_MS);
    waitingTap = { at, cancel };
  }

  function drag(from: Point, to: Point, time: number): void {
    if (!single || (!single.drag && distance(single.origin, to) <= TAP_SLOP_PX)) return;
    forgetTap();
    const total = minus(to, single.origin);
    const step = minus(to, from);
    const axis = single.drag?.axis ?? (Math.abs(total.x) >= Math.abs(total.y) ? "x" : "y");
    single.drag = { axis, total, step, speedX: step.x / Math.max(1, time - single.movedAt) };
    single.movedAt = time;
    handlers.onDrag(single.drag);
  }

  function abandonSingle(): void {
    if (single?.drag) handlers.onDragEnd(single.drag, false);
    single = undefined;
  }

  return {
    down(id: number, at: Point, time: number): void {
      pointers.set(id, at);
      abandonSingle();
      if (pointers.size === 1) single = { origin: at, movedAt: time };
    },

    move(id: number, to: Point, time: number): void {
      const from = pointers.get(id);
      if (!from) return;
      pointers.set(id, to);
      const other = [...pointers].find(([otherId]) => otherId !== id)?.[1];
      if (!other) {
        drag(from, to, time);
        return;
      }
      const centre = middle(to, other);
      const factor = distance(to, other) / Math.max(1, distance(from, other));
      handlers.onPinch(factor, centre, minus(centre, middle(from, other)));
    },

    up(id: number, time: number): void {
      if (!pointers.delete(id) || !single) return;
      const { origin, movedAt, drag: last } = single;
      single = undefined;
      if (!last) tap(origin);
      else handlers.onDragEnd(time - movedAt > FLING_REST_MS ? { ...last, speedX: 0 } : last, true);
    },

    cancel(id: number): void {
      if (pointers.delete(id)) abandonSingle();
    },

    dispose: forgetTap,
  };
}
