/*
 * Shows a recovery key in a dialog, where it can be copied, sent through the system share sheet
 * or, if it is not new, replaced. The key itself controls visibility: a non-null key opens the
 * dialog and null hides it, so no separate open flag is needed. The state held here is whether the
 * key has been copied, which lives in the key box and drives its icon and note.
 */
import { useState } from "react";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, radius, spacing, useTheme } from "../../../foundation/theme";
import { Share, Text, View } from "../../../foundation/trackedToolkit";
import { setString } from "../../../platform/clipboard";
import { TextButton } from "../../../uikit/buttons/TextButton";
import { Note } from "../../../uikit/forms/Note";
import { IconButton, IconCheck, IconCopy, PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import { PromptDialog } from "../../PromptDialog";
import type { KeyNews } from "../keys/recoveryKey";

/**
 * `satisfies` makes the compiler reject this table if `KeyNews` gains a value that has no hint,
 * while `as const` keeps the strings literal.
 */
const HINTS = {
  known: "backup.recoveryWarn",
  added: "backup.recoveryAddedWarn",
  replaced: "backup.recoveryNewWarn",
} as const satisfies Record<KeyNews, string>;

interface RecoveryKeyModalProps {
  /** The key in its groups of four; null hides the dialog. */
  recoveryKey: string | null;
  news: KeyNews;
  /**
   * Without this callback there is no replace button; with it, the button still needs `news` to be
   * "known".
   */
  onRotate?(): unknown;
  onClose(): unknown;
}

export function RecoveryKeyModal({ recoveryKey, news, onRotate, onClose }: RecoveryKeyModalProps) {
  return (
    <PromptDialog
      visible={recoveryKey !== null}
      title={t(news === "known" ? "backup.recoveryTitle" : "backup.recoveryNewTitle")}
      hint={t(HINTS[news])}
      onClose={onClose}
    >
      {recoveryKey !== null && <KeyBox key={recoveryKey} recoveryKey={recoveryKey} />}
      <PrimaryButton title={t("backup.recoverySend")} onPress={() => recoveryKey && share(recoveryKey)} />
      <SecondaryButton title={t("common.done")} onPress={onClose} />
      {onRotate && news === "known" && (
        <TextButton title={t("backup.recoveryRotate")} destructive onPress={onRotate} />
      )}
    </PromptDialog>
  );
}

/**
 * The caller passes the recovery key as the React key too, so another key mounts a new box and the
 * copied mark starts at false again.
 */
function KeyBox({ recoveryKey }: { recoveryKey: string }) {
  const { colors } = useTheme();
  const styles = useStyles();
  const [isCopied, setCopied] = useState(false);
  const Icon = isCopied ? IconCheck : IconCopy;

  function copy(): void {
    setString(recoveryKey);
    setCopied(true);
  }

  // `inRows` swaps the hyphen after every fourth group for a line break, so eight groups show as
  // two rows of four. `copy` takes the key as it was passed in, with its hyphens.
  return (
    <>
      <View style={styles.box}>
        <Text selectable style={styles.key}>
          {inRows(recoveryKey)}
        </Text>
        <IconButton
          tone="soft"
          accessibilityLabel={t("profileLink.copy")}
          icon={<Icon color={colors.brand} size={20} />}
          onPress={copy}
        />
      </View>
      {isCopied && (
        <Note tone="brand" accessibilityRole="alert">
          {t("profileLink.copied")}
        </Note>
      )}
    </>
  );
}

/** Four groups a row. Left to itself, Firefox does not break a line between a hyphen and a digit, but inside the group. */
const inRows = (key: string) => key.replace(/((?:\w{4}-){3}\w{4})-/g, "$1\n");

/**
 * React Native reads `subject` on iOS and `dialogTitle` on Android, so the same text goes in under
 * both names.
 */
function share(key: string): void {
  const subject = t("backup.recoveryShareSubject");
  const content = { title: subject, message: t("backup.recoveryShareText", { key }) };
  bestEffort(Share.share(content, { subject, dialogTitle: subject }), "[backup] ключ не отправился:");
}

const useStyles = makeStyles(({ colors }) => ({
  box: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    padding: spacing.md,
    borderRadius: radius.md,
    backgroundColor: colors.surfaceMuted,
  },
  key: {
    flex: 1,
    color: colors.ink,
    fontSize: fontSize.md,
    lineHeight: lineHeight.lg,
    fontVariant: ["tabular-nums"],
  },
}));
