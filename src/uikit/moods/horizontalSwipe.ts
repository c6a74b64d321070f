import { PanResponder } from "../../foundation/trackedToolkit";

/** The direction in which a finger first travels this far decides whether it swipes or scrolls. */
const DECIDING_POINTS = 12;

/** The handlers of a view that reports a swipe to either side as soon as it begins. */
export function horizontalSwipe(onSwipe: () => void) {
  let wentVertical = false;
  return PanResponder.create({
    onStartShouldSetPanResponderCapture() {
      wentVertical = false;
      return false;
    },
    onMoveShouldSetPanResponder(_, { dx, dy }) {
      wentVertical ||= Math.abs(dy) > DECIDING_POINTS;
      return !wentVertical && Math.abs(dx) > DECIDING_POINTS;
    },
    onPanResponderGrant: onSwipe,
  }).panHandlers;
}
