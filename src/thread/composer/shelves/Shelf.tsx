/*
 * Gives what stands above the input its common surface and its rows. `Shelf` adds the background
 * and the top border and leaves the coming and going to `Appear`; `ShelfRow` is a pressable line
 * of fixed height to put inside.
 */
import type { ReactNode } from "react";
import { makeStyles, spacing } from "../../../foundation/theme";
import { Pressable, StyleSheet, type ViewProps } from "../../../foundation/trackedToolkit";
import { Appear } from "../../../uikit/motion/Appear";

/**
 * `MentionList` computes its scroll offsets from this (row 3 starts at 132), so rows must really
 * be this high.
 */
export const SHELF_ROW_HEIGHT = 44;

/** Something that comes and goes above the input: a banner, a list, a menu. Where room is short, its content scrolls. */
export function Shelf({ style, ...props }: ViewProps) {
  // The caller's style comes last and wins: a banner's `flexShrink: 0` replaces the 1 set here.
  return <Appear fadesOut {...props} style={[useStyles().shelf, style]} />;
}

interface ShelfRowProps {
  isChosen?: boolean;
  onPress(): void;
  children: ReactNode;
}

/**
 * A chosen row looks just like a pressed one; only the accessibility state tells them apart.
 */
export function ShelfRow({ isChosen, onPress, children }: ShelfRowProps) {
  const styles = useStyles();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ selected: isChosen }}
      onPress={onPress}
      style={({ pressed }) => [styles.row, (pressed || isChosen) && styles.pressed]}
    >
      {children}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  shelf: {
    flexShrink: 1,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.border,
    backgroundColor: colors.surface,
  },
  row: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    height: SHELF_ROW_HEIGHT,
    paddingHorizontal: spacing.lg,
  },
  pressed: { backgroundColor: colors.surfaceMuted },
}));
