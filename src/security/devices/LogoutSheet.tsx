/*
 * Offers three ways out of a bottom dialog: sign out and keep the data, sign out and wipe it, or
 * cancel. Keeping reports to the owner at once, while wiping passes through a second confirmation
 * first. The sheet signs nobody out itself; it only hands the choice over as the wipeData flag.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Pressable, StyleSheet, Text } from "../../foundation/trackedToolkit";
import { Note } from "../../uikit/forms/Note";
import { confirmDestructive } from "../../uikit/modals/confirmDestructive";
import { DialogModal } from "../../uikit/modals/DialogModal";

interface LogoutSheetProps {
  visible: boolean;
  onCancel(): void;
  /**
   * Gets false straight from the first option, and true only after the wipe has been confirmed.
   */
  onConfirm(wipeData: boolean): void;
}

/** Asks how to sign out. It never hides itself: its owner does, before signing out. */
export function LogoutSheet({ visible, onCancel, onConfirm }: LogoutSheetProps) {
  const styles = useStyles();

  // Leaves the sheet open under the question, since nothing here calls onCancel. The owner hears
  // of the wipe only from the confirmed callback.
  function confirmWipe(): void {
    const question = {
      title: t("logout.wipeConfirmTitle"),
      message: t("logout.wipeConfirmText"),
      button: t("logout.wipeConfirm"),
    };
    confirmDestructive(question, () => onConfirm(true));
  }

  return (
    <DialogModal visible={visible} onClose={onCancel} align="bottom" cardStyle={styles.card}>
      <Text accessibilityRole="header" style={styles.title}>
        {t("logout.title")}
      </Text>
      <Option
        tone="brand"
        title={t("logout.keep")}
        hint={t("logout.keepHint")}
        onPress={() => onConfirm(false)}
      />
      <Option tone="danger" title={t("logout.wipe")} hint={t("logout.wipeHint")} onPress={confirmWipe} />
      <Option tone="muted" title={t("common.cancel")} onPress={() => onCancel()} />
    </DialogModal>
  );
}

interface OptionProps {
  /**
   * Doubles as a key into the theme's colours, so a new tone must also be the name of a colour
   * there.
   */
  tone: "brand" | "danger" | "muted";
  title: string;
  hint?: string;
  onPress(): void;
}

function Option({ tone, title, hint, onPress }: OptionProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <Pressable
      accessibilityRole="button"
      onPress={onPress}
      style={({ pressed }) => [styles.option, pressed && styles.pressed]}
    >
      <Text style={[styles.optionTitle, { color: colors[tone] }]}>{title}</Text>
      {hint ? <Note>{hint}</Note> : null}
    </Pressable>
  );
}

/**
 * The card has no padding or gap, so the options reach its edges and their dividers run the full
 * width. Each option draws its own top border: three options give three lines, the first one under
 * the title and none below the last.
 */
const useStyles = makeStyles(({ colors }) => ({
  card: { gap: 0, padding: 0 },
  title: {
    padding: spacing.lg,
    color: colors.ink,
    fontSize: fontSize.lg,
    lineHeight: lineHeight.lg,
    fontWeight: fontWeight.bold,
    textAlign: "center",
  },
  option: {
    minHeight: 52,
    justifyContent: "center",
    gap: spacing.xs,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.md,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.divider,
  },
  pressed: { backgroundColor: colors.surfaceMuted },
  optionTitle: {
    fontSize: fontSize.md,
    lineHeight: lineHeight.md,
    fontWeight: fontWeight.semibold,
    textAlign: "center",
  },
}));
