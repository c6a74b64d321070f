/*
 * A one-line search input between a magnifier icon and an optional close button. The parent owns
 * the text, and the variant picks only the look of the row.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { TextInput, View } from "../../foundation/trackedToolkit";
import { GlyphButton } from "../buttons/GlyphButton";
import { IconClose, IconSearch } from "../icons/actions";

export interface SearchFieldProps {
  value: string;
  onChangeText(text: string): unknown;
  placeholder?: string;
  autoFocus?: boolean;
  /** "inputPanel" is for the panel at the bottom of a conversation. */
  variant?: "default" | "inputPanel";
  /**
   * The close button is there only when this is given. What closing does, such as emptying the
   * text, is up to the parent.
   */
  onClose?(): unknown;
  closeLabel?: string;
  onFocus?(): unknown;
  onBlur?(): unknown;
}

/**
 * What is left in `input` goes to the text input as it is, so a prop added to the interface
 * reaches it unless it is taken out here.
 */
export function SearchField({ variant = "default", onClose, closeLabel, ...input }: SearchFieldProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  // The placeholder doubles as the name for screen readers, as the field has no visible label.
  return (
    <View style={[styles.row, styles[variant]]}>
      <IconSearch color={colors.muted} size={20} />
      <TextInput
        {...input}
        accessibilityLabel={input.placeholder}
        placeholderTextColor={colors.placeholder}
        autoCapitalize="none"
        autoCorrect={false}
        enterKeyHint="search"
        style={styles.input}
      />
      {onClose && (
        <GlyphButton
          Icon={IconClose}
          color={colors.muted}
          size={20}
          label={closeLabel ?? t("common.close")}
          onPress={onClose}
        />
      )}
    </View>
  );
}

/**
 * `default` and `inputPanel` are looked up by the value of `variant`, so a new variant needs a
 * style of the same name.
 */
const useStyles = makeStyles(({ colors }) => ({
  row: { flexDirection: "row", alignItems: "center", gap: spacing.sm, paddingHorizontal: spacing.md },
  default: { minHeight: 46, borderRadius: radius.lg, backgroundColor: colors.surfaceMuted },
  inputPanel: { minHeight: 44, borderRadius: radius.md, backgroundColor: colors.background },
  input: {
    flex: 1,
    minWidth: 0,
    minHeight: 44,
    paddingVertical: spacing.sm,
    color: colors.ink,
    fontSize: fontSize.md,
  },
}));
