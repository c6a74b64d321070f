/*
 * Draws a single pressable word in the brand colour that fades while it is held. The word has no
 * padding, so hitSlop makes the touch area larger than the text.
 */
import { fontSize, fontWeight, useTheme } from "../../foundation/theme";
import { Pressable, StyleSheet, Text } from "../../foundation/trackedToolkit";

/** The word at the end of a tab's header. */
export function HeaderAction({ label, onPress }: { label: string; onPress(): void }) {
  const { colors } = useTheme();
  return (
    <Pressable
      accessibilityRole="button"
      hitSlop={12}
      onPress={onPress}
      style={({ pressed }) => pressed && styles.pressed}
    >
      <Text style={[styles.label, { color: colors.brand }]}>{label}</Text>
    </Pressable>
  );
}

/**
 * Created once, outside the theme, which is why the colour is added at render.
 */
const styles = StyleSheet.create({
  pressed: { opacity: 0.6 },
  label: { fontSize: fontSize.md, fontWeight: fontWeight.semibold },
});
