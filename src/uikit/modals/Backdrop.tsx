import { Pressable, StyleSheet } from "../../foundation/trackedToolkit";

/**
 * Lies behind a sheet or a card, as its sibling, so that presses on those never reach it.
 * Keyboards and screen readers skip it: they close a window by going back.
 */
export function Backdrop({ color, onPress }: { color: string; onPress(): unknown }) {
  return (
    <Pressable
      aria-hidden
      tabIndex={-1}
      testID="backdrop"
      onPress={() => onPress()}
      style={[StyleSheet.absoluteFill, { backgroundColor: color, cursor: "auto" }]}
    />
  );
}
