import type { AccessibilityActionEvent, ViewProps } from "react-native";

const ACTION_BY_KEY: Partial<Record<string, string>> = {
  ArrowRight: "increment",
  ArrowUp: "increment",
  ArrowLeft: "decrement",
  ArrowDown: "decrement",
};

/** A page has no accessibility actions. A slider there takes the focus, and is adjusted by the arrow keys. */
export function adjustableKeys({
  accessibilityRole,
  onAccessibilityAction,
}: ViewProps): ViewProps | undefined {
  if (accessibilityRole !== "adjustable" || !onAccessibilityAction) return undefined;
  return {
    tabIndex: 0,
    onKeyDown(event) {
      const actionName = ACTION_BY_KEY[event.nativeEvent.key];
      if (!actionName) return;
      event.preventDefault();
      onAccessibilityAction({ nativeEvent: { actionName } } as AccessibilityActionEvent);
    },
  };
}
