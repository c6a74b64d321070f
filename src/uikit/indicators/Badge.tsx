/*
 * Shows a short label in a coloured pill. A tone names a pair of theme colours, and these are
 * looked up at each render, so the pill follows the current theme.
 */
import { fontSize, fontWeight, radius, spacing, useTheme } from "../../foundation/theme";
import { StyleSheet, Text, View } from "../../foundation/trackedToolkit";

/**
 * Holds keys of the theme's colours, not colours. The const assertion keeps them as literal types,
 * so they can index the theme.
 */
const TONES = {
  pending: { background: "pendingBg", text: "pendingText" },
  muted: { background: "surfaceMuted", text: "muted" },
  accent: { background: "brandSoft", text: "brand" },
} as const;

export function Badge({ label, tone = "pending" }: { label: string; tone?: keyof typeof TONES }) {
  const { colors } = useTheme();
  const { background, text } = TONES[tone];
  return (
    <View style={[styles.pill, { backgroundColor: colors[background] }]}>
      <Text style={[styles.label, { color: colors[text] }]}>{label}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  pill: {
    alignSelf: "flex-start",
    paddingHorizontal: spacing.md,
    paddingVertical: 5,
    borderRadius: radius.pill,
  },
  label: { fontSize: fontSize.xs, fontWeight: fontWeight.semibold },
});
