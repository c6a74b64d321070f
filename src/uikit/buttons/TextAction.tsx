import { fontSize, fontWeight, useTheme } from "../../foundation/theme";
import { Pressable, StyleSheet, Text } from "../../foundation/trackedToolkit";

interface TextActionProps {
  label: string;
  /** The brand colour unless another is named. */
  color?: string;
  disabled?: boolean;
  onPress(): unknown;
}

/** Any larger, and a long word would leave the row of a narrow phone no room for its own text. */
const MAX_LABEL_SCALE = 1.1;

/** A small button at the end of a row that is nothing but its word. */
export function TextAction({ label, color, disabled, onPress }: TextActionProps) {
  const { colors } = useTheme();
  return (
    <Pressable
      accessibilityRole="button"
      hitSlop={8}
      disabled={disabled}
      onPress={() => onPress()}
      style={({ pressed }) => (pressed || disabled) && styles.dimmed}
    >
      <Text maxFontSizeMultiplier={MAX_LABEL_SCALE} style={[styles.label, { color: color ?? colors.brand }]}>
        {label}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  label: { fontSize: fontSize.sm, fontWeight: fontWeight.semibold },
  dimmed: { opacity: 0.6 },
});
