/*
 * Fills an otherwise empty area with a title and, where given, an icon, a hint and up to two
 * actions, stacked in that order. Each optional part is wrapped only when present, so a missing
 * one leaves no margin behind.
 */
import type { ReactNode } from "react";
import { fontSize, fontWeight, lineHeight, makeStyles, spacing } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";

interface EmptyStateProps {
  title: string;
  /**
   * An empty string counts as no hint.
   */
  hint?: string;
  icon?: ReactNode;
  /**
   * The caller brings the whole control with its own press handling; only the spacing above it is
   * set here.
   */
  primaryAction?: ReactNode;
  secondaryAction?: ReactNode;
}

/** Centres itself in whatever room its parent has left. */
export function EmptyState({ title, hint, icon, primaryAction, secondaryAction }: EmptyStateProps) {
  const styles = useStyles();
  return (
    <View style={styles.column}>
      {icon ? <View style={styles.disc}>{icon}</View> : null}
      <Text textBreakStrategy="balanced" style={styles.title}>
        {title}
      </Text>
      {hint ? (
        <Text textBreakStrategy="balanced" style={styles.hint}>
          {hint}
        </Text>
      ) : null}
      {primaryAction ? <View style={styles.primary}>{primaryAction}</View> : null}
      {secondaryAction ? <View style={styles.secondary}>{secondaryAction}</View> : null}
    </View>
  );
}

/**
 * `flexGrow` without `flex: 1` lets the column fill spare room yet keep the height of its content
 * when room is short. The disc's radius is half its 72-unit side, and it centres itself because
 * the column stretches its children, the actions included.
 */
const useStyles = makeStyles(({ colors }) => ({
  column: { flexGrow: 1, justifyContent: "center", padding: spacing.xxl },
  disc: {
    width: 72,
    height: 72,
    marginBottom: spacing.lg,
    borderRadius: 36,
    backgroundColor: colors.brandSoft,
    alignSelf: "center",
    alignItems: "center",
    justifyContent: "center",
  },
  title: {
    color: colors.ink,
    fontSize: fontSize.lg,
    lineHeight: lineHeight.lg,
    fontWeight: fontWeight.bold,
    textAlign: "center",
  },
  hint: {
    marginTop: spacing.sm,
    color: colors.muted,
    fontSize: fontSize.sm,
    lineHeight: lineHeight.sm,
    textAlign: "center",
  },
  primary: { marginTop: spacing.xl },
  secondary: { marginTop: spacing.md },
}));
