/*
 * Lays out a step as a header with an optional cancel button above a scrolling form, all inside a
 * frame that makes way for the keyboard. Header and form share the same column width, so they stay
 * aligned on a wide screen.
 */
import type { ReactNode } from "react";
import { fontSize, fontWeight, lineHeight, makeStyles, spacing } from "../../foundation/theme";
import { Pressable, ScrollView, Text, View } from "../../foundation/trackedToolkit";
import { FORM_COLUMN } from "./formColumn";
import { KeyboardFrame } from "./KeyboardFrame";
import { ScreenHeader } from "./ScreenHeader";

interface AuthStepProps {
  title: string;
  subtitle?: string;
  cancelLabel?: string;
  onCancel?(): unknown;
  align?: "center" | "top";
  children?: ReactNode;
}

/** The frame of one step of signing in, signing up or proving who one is. */
export function AuthStep({
  title,
  subtitle,
  cancelLabel,
  onCancel,
  align = "center",
  children,
}: AuthStepProps) {
  const styles = useStyles();
  // The button needs both a label and a handler; with just one of them the header's right side
  // stays empty.
  const cancel =
    cancelLabel && onCancel ? (
      <Pressable accessibilityRole="button" hitSlop={0} onPress={onCancel} style={styles.cancel}>
        <Text style={styles.cancelLabel}>{cancelLabel}</Text>
      </Pressable>
    ) : null;

  // An explicit false keeps the header from following the app's connection, which it would do if
  // the prop were left out.
  return (
    <KeyboardFrame style={styles.frame}>
      <View style={FORM_COLUMN}>
        <ScreenHeader title={title} connecting={false} right={cancel} />
      </View>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={[styles.content, styles[align]]}>
        {subtitle ? (
          <Text textBreakStrategy="balanced" style={styles.subtitle}>
            {subtitle}
          </Text>
        ) : null}
        {children}
      </ScrollView>
    </KeyboardFrame>
  );
}

/**
 * The content grows to at least the height of the scroll view. Without that, "center" would have
 * no spare room to centre a short form in; a long form still scrolls.
 */
const useStyles = makeStyles(({ colors }) => ({
  frame: { backgroundColor: colors.background },
  cancel: { minHeight: 44, justifyContent: "center" },
  cancelLabel: { color: colors.brand, fontSize: fontSize.sm, fontWeight: fontWeight.semibold },
  content: { ...FORM_COLUMN, flexGrow: 1, paddingHorizontal: spacing.xl, paddingBottom: spacing.xxl },
  center: { justifyContent: "center" },
  top: { paddingTop: spacing.xl },
  subtitle: {
    marginBottom: spacing.xl,
    color: colors.muted,
    fontSize: fontSize.sm,
    lineHeight: lineHeight.sm,
    textAlign: "center",
  },
}));
