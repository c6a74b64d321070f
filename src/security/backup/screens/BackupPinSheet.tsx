/*
 * Asks for the account PIN in a dialog, for a backup run as well as for a restore. Digits reach
 * the caller through one check, whether typing or the button sends them. The pause comes from the
 * shared account PIN store, where confirmPin notes it after a failed check, so a pause earned
 * elsewhere holds here too.
 */
import { t } from "../../../foundation/i18n/translate";
import { useAccountPinStore } from "../../../session/pin/accountPinStore";
import { isValidPin, PIN_LENGTH } from "../../../session/pin/pinRules";
import { pinWaitLine } from "../../../session/pin/pinTexts";
import { Note } from "../../../uikit/forms/Note";
import { usePinPause } from "../../../uikit/timers/usePinPause";
import { PinCells, PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import { ErrorNote } from "../../ErrorNote";
import { PromptDialog } from "../../PromptDialog";
import { useTypedEntry } from "../../useTypedEntry";
import type { BackupPinReason } from "../policy";
import { backupPinReasonText } from "../texts";

interface BackupPinSheetProps {
  visible: boolean;
  error?: string | null;
  /** The error is about the PIN, which is then typed anew. */
  isPinWrong?: boolean;
  busy?: boolean;
  /** A restore has none. */
  reason?: BackupPinReason;
  onSubmit(pin: string): unknown;
  onCancel(): unknown;
}

export function BackupPinSheet({
  visible,
  error = null,
  isPinWrong = false,
  busy,
  reason,
  onSubmit,
  onCancel,
}: BackupPinSheetProps) {
  // Only an error about the PIN is handed on as a refusal. Any other error is just shown as text
  // below.
  const { text: pin, setText: setPin, refusals } = useTypedEntry(visible, isPinWrong ? error : null);
  const pauseSeconds = usePinPause(useAccountPinStore((store) => store.retryAt));
  const isPaused = pauseSeconds > 0;
  const title = t("backup.pinSheet.confirmTitle");
  const hint = reason ? backupPinReasonText(reason).sheet : t("backup.pinSheet.confirmHint");

  // Typing calls this without passing the button, so the button's disabled state alone would not
  // hold back a second or a paused attempt.
  function submit(digits: string): void {
    if (isValidPin(digits) && !busy && !isPaused) onSubmit(digits);
  }

  // The digits are passed on directly, because the pin of this render is still the old one. A full
  // valid PIN is thus sent without a press of the button.
  function type(digits: string): void {
    setPin(digits);
    submit(digits);
  }

  // The cells are marked wrong only while they are empty, so the first new digit clears the mark.
  return (
    <PromptDialog visible={visible} title={title} hint={hint} onClose={onCancel}>
      <PinCells
        accessibilityLabel={title}
        length={PIN_LENGTH}
        value={pin}
        onChange={type}
        error={isPinWrong && pin === ""}
        shakeKey={refusals}
        disabled={isPaused}
      />
      <ErrorNote text={error} />
      {isPaused && <Note tone="danger">{pinWaitLine(pauseSeconds)}</Note>}
      <PrimaryButton
        title={t("common.done")}
        disabled={!isValidPin(pin) || isPaused}
        loading={busy}
        onPress={() => submit(pin)}
      />
      <SecondaryButton title={t("common.cancel")} onPress={onCancel} />
    </PromptDialog>
  );
}
