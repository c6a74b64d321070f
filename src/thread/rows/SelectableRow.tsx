import type { ReactNode } from "react";
import { makeStyles, spacing } from "../../foundation/theme";
import { Pressable, View } from "../../foundation/trackedToolkit";

export type Selection = "selected" | "unselected" | "unselectable";

interface SelectableRowProps {
  selection: Selection;
  onToggle(): void;
  children: ReactNode;
}

/** A row in selection mode: one target for a tap, with nothing inside it that reacts. */
export function SelectableRow({ selection, onToggle, children }: SelectableRowProps) {
  const styles = useStyles();
  return (
    <Pressable
      role="checkbox"
      aria-checked={selection === "selected"}
      disabled={selection === "unselectable"}
      onPress={onToggle}
      style={[styles.row, selection === "selected" && styles.selected]}
    >
      <View style={styles.content}>{children}</View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  // The tint reaches past the inset of the list's rows, from edge to edge.
  row: { marginHorizontal: -spacing.sm, paddingHorizontal: spacing.sm },
  selected: { backgroundColor: colors.brandSoft },
  content: { pointerEvents: "none" },
}));
