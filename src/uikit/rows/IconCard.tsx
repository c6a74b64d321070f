/*
 * Draws a bordered card with an icon on the left and a title, an optional text and any further
 * content stacked on the right. It is only a layout: presses belong to whatever the caller puts
 * inside.
 */
import type { ReactNode } from "react";
import { fontSize, fontWeight, makeStyles, radius, spacing } from "../../foundation/theme";
import { StyleSheet, Text, View } from "../../foundation/trackedToolkit";

interface IconCardProps {
  icon: ReactNode;
  title: string;
  text?: string;
  children?: ReactNode;
}

export function IconCard({ icon, title, text, children }: IconCardProps) {
  const styles = useStyles();
  return (
    <View style={styles.card}>
      <View style={styles.icon}>{icon}</View>
      <View style={styles.body}>
        <Text style={styles.title}>{title}</Text>
        {text ? <Text style={styles.text}>{text}</Text> : null}
        {children}
      </View>
    </View>
  );
}

/**
 * The body takes the width beside the icon, so long texts wrap within the card. Its gap spaces the
 * title, text and children, which therefore need no margins of their own.
 */
const useStyles = makeStyles(({ colors }) => ({
  card: {
    flexDirection: "row",
    gap: spacing.md,
    marginBottom: spacing.sm,
    padding: spacing.md,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    borderRadius: radius.md,
  },
  icon: { marginTop: 2 },
  body: { flex: 1, gap: spacing.xs },
  title: { color: colors.ink, fontSize: fontSize.md, lineHeight: 24, fontWeight: fontWeight.semibold },
  text: { color: colors.muted, fontSize: fontSize.sm, lineHeight: 18 },
}));
