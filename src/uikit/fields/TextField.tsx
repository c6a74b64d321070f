/*
 * The general text field: a label, a box with the input and its buttons, and below it a line for
 * the error or the hint. The parent holds the text and the error, while the field itself remembers
 * only whether a password is revealed. Props it does not use itself pass through to the input, so
 * that forms can set keyboard and autofill options on it.
 */
import { type ComponentRef, type Ref, useState } from "react";
import { t } from "../../foundation/i18n/translate";
import {
  fontSize,
  fontWeight,
  lineHeight,
  makeStyles,
  radius,
  spacing,
  useTheme,
} from "../../foundation/theme";
import { Text, TextInput, type TextInputProps, View } from "../../foundation/trackedToolkit";
import { GlyphButton } from "../buttons/GlyphButton";
import { IconEye, IconEyeOff } from "../icons/account";
import type { IconComponent } from "../icons/icon";
import { Appear } from "../motion/Appear";

export type TextFieldRef = ComponentRef<typeof TextInput>;

/**
 * Inherits the props of the input, of which `style` reaches the input and not the box around it.
 */
export interface TextFieldProps extends TextInputProps {
  label?: string;
  hint?: string;
  /** Takes the place of the hint. An empty text is no error. */
  error?: string | null;
  /**
   * Drawn before the input and no part of its value, so the parent gets the text without it.
   */
  prefix?: string;
  /**
   * `label` names the button for screen readers, as it shows only an icon.
   */
  action?: { icon: IconComponent; label: string; onPress(): unknown };
  /** Leaves the room below it to its container, as in a dialog. */
  flush?: boolean;
  ref?: Ref<TextFieldRef>;
}

const ICON_SIZE = 22;

/**
 * `style` and `secureTextEntry` are taken out of the rest because the field combines them with its
 * own styles and state.
 */
export function TextField({
  label,
  hint,
  error,
  prefix,
  action,
  flush,
  style,
  secureTextEntry,
  ...input
}: TextFieldProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  // Starts hidden at each mount. It has an effect only with `secureTextEntry`, which also brings
  // the button that toggles it.
  const [revealed, setRevealed] = useState(false);

  // The order of props on the input matters: those before the spread are defaults that a caller
  // may replace, those after it are settled here. An empty `error` counts as none throughout, so
  // the border stays plain and the hint stays. The error text is also the key of its wrapper, so a
  // different error mounts anew and appears again in place of silently changing its words.
  return (
    <View style={!flush && styles.field}>
      {label ? <Text style={styles.label}>{label}</Text> : null}
      <View style={[styles.box, error ? styles.invalid : null]}>
        {prefix ? <Text style={styles.prefix}>{prefix}</Text> : null}
        <TextInput
          accessibilityLabel={label ?? input.placeholder}
          accessibilityHint={error || undefined}
          placeholderTextColor={colors.placeholder}
          {...input}
          secureTextEntry={secureTextEntry && !revealed}
          style={[styles.input, input.multiline && styles.multiline, style]}
        />
        {action && (
          <View style={styles.button}>
            <GlyphButton
              Icon={action.icon}
              size={ICON_SIZE}
              color={colors.muted}
              label={action.label}
              onPress={action.onPress}
            />
          </View>
        )}
        {secureTextEntry && (
          <View style={styles.button}>
            <GlyphButton
              Icon={revealed ? IconEyeOff : IconEye}
              size={ICON_SIZE}
              color={colors.muted}
              label={t(revealed ? "common.hidePassword" : "common.showPassword")}
              onPress={() => setRevealed(!revealed)}
            />
          </View>
        )}
      </View>
      {/* Screen readers announce only what changes inside a region that was there before. */}
      <View accessibilityLiveRegion="polite">
        {error ? (
          <Appear key={error} fadesOut>
            <Text style={[styles.note, styles.error]}>{error}</Text>
          </Appear>
        ) : null}
      </View>
      {hint && !error ? (
        <Text textBreakStrategy="balanced" style={styles.note}>
          {hint}
        </Text>
      ) : null}
    </View>
  );
}

/**
 * `minWidth: 0` lets the input shrink beside a prefix and buttons, where a long text could
 * otherwise push them out of the box.
 */
const useStyles = makeStyles(({ colors }) => ({
  field: { marginBottom: spacing.lg },
  label: {
    marginBottom: spacing.sm,
    marginLeft: spacing.xs,
    color: colors.muted,
    fontSize: fontSize.sm,
    fontWeight: fontWeight.medium,
  },
  box: {
    minHeight: 50,
    flexDirection: "row",
    alignItems: "center",
    paddingHorizontal: spacing.lg,
    borderWidth: 1.5,
    // In the light looks the fill alone hardly stands off the page.
    borderColor: colors.border,
    borderRadius: radius.md,
    backgroundColor: colors.surfaceMuted,
  },
  invalid: { borderColor: colors.danger },
  prefix: { marginRight: spacing.xs, color: colors.muted, fontSize: fontSize.md },
  input: { flex: 1, minWidth: 0, minHeight: 50, padding: 0, color: colors.ink, fontSize: fontSize.md },
  // Several lines start at the top, where one line is centred.
  multiline: { paddingVertical: 14, lineHeight: lineHeight.md },
  button: { marginLeft: spacing.md },
  note: {
    marginTop: 6,
    marginHorizontal: spacing.xs,
    color: colors.muted,
    fontSize: fontSize.xs,
    lineHeight: lineHeight.xs,
  },
  error: { color: colors.danger },
}));
