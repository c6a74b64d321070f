/*
 * Draws a centred line of text that acts as a button at least 44 high. Its colour tells its
 * standing: brand as a rule, danger for a destructive action, muted when disabled.
 */
import { fontSize, fontWeight, lineHeight, makeStyles } from "../../foundation/theme";
import { Pressable, Text, type ViewStyle } from "../../foundation/trackedToolkit";

interface TextButtonProps {
  title: string;
  onPress(): unknown;
  disabled?: boolean;
  /**
   * Gives way to disabled, whose colour comes later in the style list: a disabled destructive
   * title is muted, not red.
   */
  destructive?: boolean;
  /**
   * Placed after the button's own style, so it can override the height and alignment, but not the
   * opacity while pressed.
   */
  style?: ViewStyle;
}

/** This is a secondary action of a form, drawn as a link. */
export function TextButton({ title, onPress, disabled = false, destructive, style }: TextButtonProps) {
  const styles = useStyles();
  return (
    <Pressable
      accessibilityRole="button"
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.button, style, pressed && styles.pressed]}
    >
      <Text style={[styles.title, destructive && styles.destructive, disabled && styles.inert]}>{title}</Text>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  button: { minHeight: 44, alignSelf: "center", justifyContent: "center" },
  pressed: { opacity: 0.6 },
  title: {
    color: colors.brand,
    fontSize: fontSize.sm,
    lineHeight: lineHeight.sm,
    fontWeight: fontWeight.medium,
    // A countdown in the title must not make it jitter.
    fontVariant: ["tabular-nums"],
    textAlign: "center",
  },
  destructive: { color: colors.danger },
  inert: { color: colors.muted },
}));
