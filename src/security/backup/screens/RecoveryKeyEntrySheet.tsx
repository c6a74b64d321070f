/*
 * Takes a typed recovery key for a restore and shows the progress of that restore in the same
 * dialog.
 */
import { t } from "../../../foundation/i18n/translate";
import { PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import { ErrorNote } from "../../ErrorNote";
import { PromptDialog } from "../../PromptDialog";
import { useTypedEntry } from "../../useTypedEntry";
import { BackupProgressBar } from "../BackupProgressBar";
import { parseRecoveryKey } from "../keys/backupCrypto";
import type { BackupProgress } from "../progress";
import { RecoveryKeyField } from "./RecoveryKeyField";

interface RecoveryKeyEntrySheetProps {
  visible: boolean;
  busy: boolean;
  error: string | null;
  /**
   * It is null while there is nothing to report, and the page behind leaves the bar to this sheet.
   */
  progress: BackupProgress | null;
  /** The key is given in Base64. */
  onSubmit(recoveryKey: string): unknown;
  onCancel(): unknown;
}

export function RecoveryKeyEntrySheet(props: RecoveryKeyEntrySheetProps) {
  const { visible, busy, error, progress, onSubmit, onCancel } = props;
  const { text, setText } = useTypedEntry(visible);
  // The text is parsed anew on each render. Until it gives a key the button stays disabled, and
  // what is submitted is the parsed key, not the text as typed.
  const recoveryKey = parseRecoveryKey(text);
  // While the restore is busy, neither closing the dialog nor the cancel button gets through to
  // the caller.
  return (
    <PromptDialog
      visible={visible}
      title={t("backup.restore.useRecovery")}
      hint={t("backup.restore.recoveryHint")}
      onClose={() => busy || onCancel()}
    >
      <RecoveryKeyField flush value={text} onChangeText={setText} autoFocus />
      <ErrorNote text={error} />
      {progress && <BackupProgressBar progress={progress} />}
      <PrimaryButton
        title={t("backup.restore.action")}
        disabled={!recoveryKey}
        loading={busy}
        onPress={() => recoveryKey && onSubmit(recoveryKey)}
      />
      <SecondaryButton title={t("common.cancel")} disabled={busy} onPress={onCancel} />
    </PromptDialog>
  );
}
