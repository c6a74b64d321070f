/*
 * Draws the filled and the quieter text buttons of a screen. PrimaryButton and SecondaryButton
 * only choose a face and a text colour; the shared Button does the rest, including the loading and
 * disabled states. Shrinking on press comes from PressableScale.
 */
import {
  fontSize,
  fontWeight,
  lineHeight,
  makeStyles,
  radius,
  spacing,
  useTheme,
} from "../../foundation/theme";
import { ActivityIndicator, StyleSheet, Text, type ViewStyle } from "../../foundation/trackedToolkit";
import { PressableScale } from "./PressableScale";

interface ButtonProps {
  title: string;
  onPress?(): unknown;
  /**
   * Shows a spinner instead of the title and blocks presses, just as disabled does.
   */
  loading?: boolean;
  disabled?: boolean;
  /** For the end of a row, whose own texts need the room. */
  compact?: boolean;
  testID?: string;
}

/**
 * Each name is also a key of useFaces, so a new variant needs a face there.
 */
export type SecondaryVariant = "soft" | "outline" | "dangerOutline" | "ghost";

/** Any larger, and a long title would leave the row of a narrow phone no room for a name. */
const MAX_COMPACT_TITLE_SCALE = 1.1;

/** The one call to action of a screen. */
export function PrimaryButton(props: ButtonProps) {
  const { colors } = useTheme();
  // The face and colour come after the spread, so props cannot replace them.
  return <Button {...props} face={useFaces().primary} color={colors.onAccent} />;
}

export function SecondaryButton({
  variant = "soft",
  ...props
}: ButtonProps & { variant?: SecondaryVariant }) {
  const { colors } = useTheme();
  // Colours the spinner as well as the title, so both stay readable on the same face.
  const color = variant === "dangerOutline" ? colors.danger : colors.brand;
  // The hook runs first and its result is indexed afterwards, so changing the variant does not
  // alter the order of hooks.
  return <Button {...props} face={useFaces()[variant]} color={color} />;
}

function Button({
  title,
  onPress,
  loading = false,
  disabled = false,
  compact = false,
  testID,
  face,
  color,
}: ButtonProps & { face: ViewStyle; color: string }) {
  const inert = loading || disabled;
  // An undefined scaleTo falls back to PressableScale's default, whereas 1 keeps an inert button
  // from shrinking.
  return (
    <PressableScale
      accessibilityRole="button"
      // The spinner takes the title's place, but the button keeps its name.
      aria-label={loading ? title : undefined}
      accessibilityState={{ busy: loading, disabled: inert }}
      testID={testID}
      disabled={inert}
      scaleTo={inert ? 1 : undefined}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        compact && styles.compact,
        face,
        pressed && styles.pressed,
        inert && styles.inert,
      ]}
    >
      {loading ? (
        <ActivityIndicator color={color} />
      ) : (
        <Text
          maxFontSizeMultiplier={compact ? MAX_COMPACT_TITLE_SCALE : undefined}
          style={[styles.title, compact && styles.compactTitle, { color }]}
        >
          {title}
        </Text>
      )}
    </PressableScale>
  );
}

/**
 * The outlined faces and ghost set no background, so whatever lies behind the button shows
 * through.
 */
const useFaces = makeStyles(({ colors }) => ({
  primary: { backgroundColor: colors.cta },
  soft: { backgroundColor: colors.brandSoft },
  outline: { borderWidth: 1, borderColor: colors.brand },
  dangerOutline: { borderWidth: 1, borderColor: colors.danger },
  ghost: {},
}));

/**
 * Heights are minimums, so a title that wraps or is enlarged makes the button grow. Compact styles
 * are listed after the base ones and replace them: 44 instead of 50.
 */
const styles = StyleSheet.create({
  button: {
    minHeight: 50,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
    borderRadius: radius.md,
    alignItems: "center",
    justifyContent: "center",
  },
  compact: { minHeight: 44, paddingHorizontal: spacing.sm },
  compactTitle: { fontSize: fontSize.sm, lineHeight: lineHeight.sm },
  pressed: { opacity: 0.9 },
  inert: { opacity: 0.45 },
  title: {
    fontSize: fontSize.md,
    lineHeight: lineHeight.md,
    fontWeight: fontWeight.semibold,
    textAlign: "center",
  },
});
