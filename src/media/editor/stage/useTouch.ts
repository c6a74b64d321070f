import { type ComponentProps, useEffect, useRef } from "react";
import type { GestureResponderEvent, View } from "../../../foundation/trackedToolkit";
import { useLatest } from "../../../foundation/useLatest";
import { holdTouches } from "../../../platform/holdTouches";
import type { Point } from "../document/geometry";

/** Less travel than this is rounding, not a move. */
const RESTING_POINTS = 0.5;

/** Where the fingers are on the view, by their ids, the first to land first. A mouse is one finger. */
export type Fingers = ReadonlyMap<unknown, Point>;

/** One touch, from the first finger's landing to the last one's lifting. */
export interface Touch {
  /** A finger has moved, landed or lifted, and at least one is still down. */
  onChange(fingers: Fingers): void;
  /** Is called exactly once. A touch that the system took away has not been completed. */
  onEnd(isCompleted: boolean): void;
}

/** The props of a view that follows touches. `begin` may answer nothing, to ignore the whole touch. */
export function useTouch(begin: (at: Point) => Touch | undefined): ComponentProps<typeof View> {
  const latestBegin = useLatest(begin);
  const running = useRef<{ touch: Touch; origin: Point }>(undefined);

  function change({ nativeEvent }: GestureResponderEvent) {
    if (!running.current || nativeEvent.touches.length === 0) return;
    const { touch, origin } = running.current;
    const placeOf = ({ pageX, pageY }: { pageX: number; pageY: number }) => ({
      x: pageX - origin.x,
      y: pageY - origin.y,
    });
    touch.onChange(new Map(nativeEvent.touches.map((finger) => [finger.identifier, placeOf(finger)])));
  }

  function end(isCompleted: boolean) {
    const touch = running.current?.touch;
    running.current = undefined;
    touch?.onEnd(isCompleted);
  }

  // Another finger may switch the tab, and a gesture that never ends would swallow the next one's start.
  useEffect(() => () => running.current?.touch.onEnd(false), []);

  return {
    ref: holdTouches,
    onStartShouldSetResponder: () => true,
    onResponderTerminationRequest: () => false,
    onResponderGrant({ nativeEvent: { locationX: x, locationY: y, pageX, pageY } }) {
      const touch = latestBegin.current({ x, y });
      running.current = touch && { touch, origin: { x: pageX - x, y: pageY - y } };
    },
    onResponderStart: change,
    onResponderMove: change,
    onResponderEnd: change,
    onResponderRelease: () => end(true),
    onResponderTerminate: () => end(false),
  };
}

/**
 * Follows the first finger alone, and tells how far it is from where it landed.
 * A finger that only rests is never reported.
 */
export function followTravel(from: Point, onTravel: (dx: number, dy: number) => void): Touch["onChange"] {
  let first: unknown;
  let hasMoved = false;
  return (fingers) => {
    first ??= [...fingers.keys()][0];
    const at = fingers.get(first);
    if (!at) return;
    hasMoved ||= Math.hypot(at.x - from.x, at.y - from.y) >= RESTING_POINTS;
    if (hasMoved) onTravel(at.x - from.x, at.y - from.y);
  };
}
