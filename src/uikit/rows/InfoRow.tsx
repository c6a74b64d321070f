/*
 * Lays out a value with its label and an optional hint beneath, between two optional side
 * elements. Nothing here reacts to presses; a control passed at either side handles its own.
 */
import type { ReactNode } from "react";
import { fontSize, lineHeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";

interface InfoRowProps {
  value: string;
  /**
   * Falls back to the theme's ink colour; the label and hint stay muted either way.
   */
  valueColor?: string;
  label: string;
  hint?: string;
  left?: ReactNode;
  right?: ReactNode;
}

/** A read-only value above its label. */
export function InfoRow({ value, valueColor, label, hint, left, right }: InfoRowProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.row}>
      {left}
      <View style={styles.texts}>
        <Text style={[styles.value, { color: valueColor ?? colors.ink }]}>{value}</Text>
        <Text style={styles.label}>{label}</Text>
        {hint ? <Text style={styles.hint}>{hint}</Text> : null}
      </View>
      {right}
    </View>
  );
}

/**
 * The texts take all the spare width, which pushes the right element to the edge and makes long
 * values wrap. The row's gap applies only between elements that exist.
 */
const useStyles = makeStyles(({ colors }) => ({
  row: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.md,
  },
  texts: { flex: 1 },
  value: { fontSize: fontSize.md, lineHeight: lineHeight.md },
  label: { marginTop: 2, color: colors.muted, fontSize: fontSize.sm },
  hint: { marginTop: spacing.xs, color: colors.muted, fontSize: fontSize.sm, lineHeight: lineHeight.sm },
}));
