/*
 * Provides the dimmed full-window card that several overlays share, along with its title and text.
 * The card is an ordinary absolutely positioned view, so what covers it depends on where it is
 * rendered. Title and text are exported on their own too, so that other windows can use the same
 * type.
 */
import type { ReactNode } from "react";
import {
  fontSize,
  fontWeight,
  lineHeight,
  makeStyles,
  radius,
  spacing,
  useTheme,
} from "../../foundation/theme";
import { StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { Backdrop } from "../../uikit/modals/Backdrop";

interface OverlayCardProps {
  title: string;
  /** Without it the backdrop only swallows touches. */
  onBackdropPress?(): void;
  children: ReactNode;
}

/** A card over the whole window. Unlike a modal window it keeps its place among the app's layers. */
export function OverlayCard({ title, onBackdropPress, children }: OverlayCardProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  // The insets widen the padding, which centres the card in the space between the system bars. The
  // backdrop is absolutely positioned and ignores this padding, so it dims the strips behind the
  // bars as well.
  const clearOfBars = { paddingTop: top + spacing.lg, paddingBottom: bottom + spacing.lg };
  return (
    <View style={[StyleSheet.absoluteFill, styles.area, clearOfBars]}>
      {onBackdropPress ? (
        <Backdrop color={colors.overlay} onPress={onBackdropPress} />
      ) : (
        <View style={[StyleSheet.absoluteFill, styles.backdrop]} />
      )}
      <View role="dialog" aria-modal aria-label={title} style={styles.card}>
        <CardTitle>{title}</CardTitle>
        {children}
      </View>
    </View>
  );
}

export function CardTitle({ children }: { children: string }) {
  return (
    <Text accessibilityRole="header" style={useStyles().title}>
      {children}
    </Text>
  );
}

/**
 * An error differs in colour alone; its style comes last in the list and so overrides the normal
 * one.
 */
export function CardText({ children, isError }: { children: string; isError?: boolean }) {
  const styles = useStyles();
  return <Text style={[styles.text, isError && styles.error]}>{children}</Text>;
}

/**
 * In a window 800 wide the card stops at 420; in one 360 wide it takes what the side padding
 * leaves. Because it may shrink, tall content is held within the window, and a ScrollView inside
 * can scroll.
 */
const useStyles = makeStyles(({ colors }) => ({
  area: { alignItems: "center", justifyContent: "center", paddingHorizontal: spacing.lg },
  backdrop: { backgroundColor: colors.overlay },
  card: {
    width: "100%",
    maxWidth: 420,
    flexShrink: 1,
    gap: spacing.md,
    padding: spacing.xl,
    borderRadius: radius.lg,
    backgroundColor: colors.surface,
  },
  title: { color: colors.ink, fontSize: fontSize.lg, lineHeight: lineHeight.lg, fontWeight: fontWeight.bold },
  text: { color: colors.inkSecondary, fontSize: fontSize.sm, lineHeight: lineHeight.sm },
  error: { color: colors.danger },
}));
