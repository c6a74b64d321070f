import { t } from "../../../foundation/i18n/translate";
import { isValidPin, PIN_LENGTH } from "../../../session/pin/pinRules";
import { PinCells, PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import { ErrorNote } from "../../ErrorNote";
import { PromptDialog } from "../../PromptDialog";
import { useTypedEntry } from "../../useTypedEntry";
import type { BackupPinReason } from "../policy";
import { backupPinReasonText } from "../texts";

interface BackupPinSheetProps {
  visible: boolean;
  error?: string | null;
  busy?: boolean;
  /** A restore has none. */
  reason?: BackupPinReason;
  onSubmit(pin: string): unknown;
  onCancel(): unknown;
}

export function BackupPinSheet({
  visible,
  error = null,
  busy,
  reason,
  onSubmit,
  onCancel,
}: BackupPinSheetProps) {
  const { text: pin, setText: setPin, refusals } = useTypedEntry(visible, error);
  const title = t("backup.pinSheet.confirmTitle");
  const hint = reason ? backupPinReasonText(reason).sheet : t("backup.pinSheet.confirmHint");

  function submit(digits: string): void {
    if (isValidPin(digits) && !busy) onSubmit(digits);
  }

  function type(digits: string): void {
    setPin(digits);
    submit(digits);
  }

  return (
    <PromptDialog visible={visible} title={title} hint={hint} onClose={onCancel}>
      <PinCells
        accessibilityLabel={title}
        length={PIN_LENGTH}
        value={pin}
        onChange={type}
        error={Boolean(error) && pin === ""}
        shakeKey={refusals}
      />
      <ErrorNote text={error} />
      <PrimaryButton
        title={t("common.done")}
        disabled={!isValidPin(pin)}
        loading={busy}
        onPress={() => submit(pin)}
      />
      <SecondaryButton title={t("common.cancel")} onPress={onCancel} />
    </PromptDialog>
  );
}
