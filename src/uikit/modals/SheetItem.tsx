/*
 * Defines an action of a sheet or menu and draws it as a pressable row. A row does not close its
 * menu itself: that is left to the action, and `closingFirst` adds it to a whole list.
 */
import { fontSize, lineHeight, spacing, useTheme } from "../../foundation/theme";
import { Pressable, StyleSheet, Text } from "../../foundation/trackedToolkit";
import type { IconComponent } from "../icons/icon";

export interface SheetAction {
  label: string;
  destructive?: boolean;
  disabled?: boolean;
  onPress(): unknown;
  Icon?: IconComponent;
}

/** The same actions, each of which closes its menu before it runs. */
export function closingFirst(close: () => void, actions: readonly SheetAction[]): SheetAction[] {
  // Builds copies, so the given actions keep their own handlers. Wrapping a list twice would call
  // `close` twice.
  return actions.map((action) => ({
    ...action,
    onPress() {
      // The order matters to an action that opens another window: its menu has been told to close
      // by then.
      close();
      return action.onPress();
    },
  }));
}

/** One row of a sheet or a menu. */
export function SheetItem({ label, destructive, disabled = false, onPress, Icon }: SheetAction) {
  const { colors } = useTheme();
  // For the label, disabled wins over destructive and gives the muted colour. The icon depends on
  // `destructive` alone.
  const labelColor = destructive ? colors.danger : colors.ink;
  return (
    <Pressable
      accessibilityRole="button"
      disabled={disabled}
      onPress={() => onPress()}
      style={({ pressed }) => [styles.row, pressed && styles.pressed, disabled && styles.disabled]}
    >
      {Icon && <Icon color={destructive ? colors.danger : colors.muted} size={20} />}
      <Text style={[styles.label, { color: disabled ? colors.muted : labelColor }]}>{label}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingVertical: spacing.md,
    paddingHorizontal: spacing.lg,
  },
  pressed: { opacity: 0.6 },
  disabled: { opacity: 0.5 },
  label: { flexShrink: 1, fontSize: fontSize.md, lineHeight: lineHeight.md },
});
