/*
 * Frames one onboarding step: a row with an action on either side, then a scrolling column with
 * the title, an optional text and the step's own content. The busy and enabled flags decide which
 * of the two actions can be pressed. Safe area insets are applied here, the top one to the frame
 * and the bottom one inside the scrolled content.
 */
import type { ReactNode } from "react";
import {
  fontSize,
  fontWeight,
  HERO_TITLE,
  lineHeight,
  makeStyles,
  spacing,
  useByScreen,
  useTheme,
} from "../../foundation/theme";
import {
  ActivityIndicator,
  Pressable,
  ScrollView,
  type StyleProp,
  Text,
  type TextStyle,
  View,
} from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { FORM_COLUMN } from "./formColumn";
import { KeyboardFrame } from "./KeyboardFrame";

/**
 * Each action appears only when both its label and its handler are given.
 */
interface OnboardingStepProps {
  leftLabel?: string;
  onLeft?(): unknown;
  rightLabel?: string;
  onRight?(): unknown;
  rightEnabled?: boolean;
  /**
   * While true, the left action is disabled and a spinner stands in place of the right one, so
   * neither can be pressed. This overrides rightEnabled.
   */
  busy?: boolean;
  title: string;
  text?: string;
  children?: ReactNode;
}

export function OnboardingStep(props: OnboardingStepProps) {
  const {
    leftLabel,
    onLeft,
    rightLabel,
    onRight,
    rightEnabled = true,
    busy = false,
    title,
    text,
    children,
  } = props;
  const { colors } = useTheme();
  const styles = useStyles();
  const hero = useByScreen(HERO_TITLE);
  // The bottom inset goes into the scrolled content rather than the frame, so content may pass
  // through that area while scrolling, yet its end can be brought clear of it.
  const { top, bottom } = useSafeAreaInsets();

  return (
    <KeyboardFrame style={[styles.frame, { paddingTop: top }]}>
      <View style={styles.header}>
        <HeaderAction label={leftLabel} onPress={onLeft} disabled={busy} />
        {busy ? (
          <ActivityIndicator color={colors.brand} />
        ) : (
          <HeaderAction
            label={rightLabel}
            onPress={onRight}
            disabled={!rightEnabled}
            style={[styles.forward, !rightEnabled && styles.unavailable]}
          />
        )}
      </View>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.content, { paddingBottom: bottom + spacing.xl }]}
      >
        <Text accessibilityRole="header" textBreakStrategy="balanced" style={[styles.title, hero]}>
          {title}
        </Text>
        {text ? (
          <Text textBreakStrategy="balanced" style={styles.text}>
            {text}
          </Text>
        ) : null}
        {children}
      </ScrollView>
    </KeyboardFrame>
  );
}

interface HeaderActionProps {
  label?: string;
  onPress?(): unknown;
  disabled: boolean;
  style?: StyleProp<TextStyle>;
}

/** Without an action this still takes up its space at the end of the row. */
function HeaderAction({ label, onPress, disabled, style }: HeaderActionProps) {
  const styles = useStyles();
  // The header spreads its two children to opposite ends. Were nothing returned for a missing left
  // action, the right one would become the first child and move to the left edge.
  if (!label || !onPress) return <View />;
  return (
    <Pressable accessibilityRole="button" hitSlop={12} disabled={disabled} onPress={onPress}>
      <Text style={[styles.action, style]}>{label}</Text>
    </Pressable>
  );
}

/**
 * The muted colour of "unavailable" wins over the brand colour of "action" because HeaderAction
 * puts the passed style last.
 */
const useStyles = makeStyles(({ colors }) => ({
  frame: { backgroundColor: colors.background },
  header: {
    minHeight: 52,
    flexDirection: "row",
    alignItems: "center",
    justifyContent: "space-between",
    paddingHorizontal: spacing.lg,
  },
  action: { color: colors.brand, fontSize: fontSize.md },
  forward: { fontWeight: fontWeight.semibold },
  content: { ...FORM_COLUMN, paddingTop: spacing.xl },
  unavailable: { color: colors.muted },
  title: {
    paddingHorizontal: spacing.lg,
    color: colors.ink,
    fontWeight: fontWeight.bold,
    textAlign: "center",
  },
  text: {
    marginTop: spacing.sm,
    marginBottom: spacing.xl,
    paddingHorizontal: spacing.lg,
    color: colors.muted,
    fontSize: fontSize.md,
    lineHeight: lineHeight.md,
    textAlign: "center",
  },
}));
