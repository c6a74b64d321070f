/*
 * Draws a small rounded button with a muted icon and one line of text. It keeps no state: the
 * caller passes what to show and what a press does, as ThemeToggle does for the theme's mode.
 */
import { fontSize, fontWeight, makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { Text, TouchableOpacity } from "../../foundation/trackedToolkit";
import type { IconComponent } from "../icons/icon";

interface CapsuleButtonProps {
  Icon: IconComponent;
  /**
   * Cut off when it does not fit on one line.
   */
  label: string;
  /**
   * Read out in place of the visible label, so it has to contain the value as well; ThemeToggle
   * passes the setting's title followed by the label.
   */
  accessibilityLabel: string;
  onPress(): unknown;
}

/** A quiet button that shows how a setting stands. */
export function CapsuleButton({ Icon, label, accessibilityLabel, onPress }: CapsuleButtonProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <TouchableOpacity
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      activeOpacity={0.6}
      hitSlop={8}
      onPress={onPress}
      style={styles.capsule}
    >
      <Icon color={colors.muted} size={16} />
      <Text numberOfLines={1} style={styles.label}>
        {label}
      </Text>
    </TouchableOpacity>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  capsule: {
    flexDirection: "row",
    alignItems: "center",
    gap: 6,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderRadius: radius.lg,
    backgroundColor: colors.surface,
  },
  label: { color: colors.muted, fontSize: fontSize.xs, fontWeight: fontWeight.semibold },
}));
