/*
 * Draws a round button, 44 points across, around whatever content it is given. Its owner decides
 * by `onPress` alone whether it can be pressed, and the dimmed look follows from the same value.
 */
import type { ReactNode } from "react";
import { Pressable, StyleSheet } from "../../../foundation/trackedToolkit";
import { DISABLED_OPACITY, EDITOR_COLORS } from "./editorColors";

interface RoundButtonProps {
  label: string;
  /**
   * Left out, no pressed state is announced, so the button is a plain action and not a toggle that
   * is off.
   */
  selected?: boolean;
  /** Without it the button is disabled. */
  onPress?(): void;
  children: ReactNode;
}

export function RoundButton({ label, selected, onPress, children }: RoundButtonProps) {
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      aria-pressed={selected}
      disabled={!onPress}
      hitSlop={4}
      onPress={onPress}
      style={[styles.button, selected && styles.selected, !onPress && styles.disabled]}
    >
      {children}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { width: 44, height: 44, borderRadius: 22, alignItems: "center", justifyContent: "center" },
  selected: { backgroundColor: EDITOR_COLORS.selected },
  disabled: { opacity: DISABLED_OPACITY },
});
