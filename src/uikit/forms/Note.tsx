import { fontSize, lineHeight, useTheme } from "../../foundation/theme";
import { StyleSheet, Text, type TextProps } from "../../foundation/trackedToolkit";

export type NoteTone = "muted" | "brand" | "cta" | "danger";

/** A small centred line that explains a form or tells how it stands. */
export function Note({ tone = "muted", style, ...text }: TextProps & { tone?: NoteTone }) {
  const { colors } = useTheme();
  return (
    <Text textBreakStrategy="balanced" {...text} style={[styles.note, { color: colors[tone] }, style]} />
  );
}

const styles = StyleSheet.create({
  note: { fontSize: fontSize.sm, lineHeight: lineHeight.sm, textAlign: "center" },
});
