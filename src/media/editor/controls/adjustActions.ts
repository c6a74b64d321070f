/*
 * Pairs the two accessibility actions with a sign: 1 for increment, otherwise -1.
 */
import type { AccessibilityActionEvent } from "../../../foundation/trackedToolkit";

export const ADJUST_ACTIONS = [{ name: "increment" }, { name: "decrement" }];

export const directionOf = ({ nativeEvent }: AccessibilityActionEvent) =>
  nativeEvent.actionName === "increment" ? 1 : -1;
