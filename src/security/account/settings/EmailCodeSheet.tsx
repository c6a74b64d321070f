/*
 * Dialog that takes a mailed code and hands it over at the last digit, which is why it has no send
 * button. The typed digits come from useTypedEntry, while visibility, progress, error and the
 * code's length belong to the caller.
 */
import { t } from "../../../foundation/i18n/translate";
import { OtpSlots, SecondaryButton } from "../../../uikit/UiKit";
import { ErrorNote } from "../../ErrorNote";
import { PromptDialog } from "../../PromptDialog";
import { useTypedEntry } from "../../useTypedEntry";

interface EmailCodeSheetProps {
  visible: boolean;
  length: number;
  delivered: boolean;
  title: string;
  error: string | null;
  busy: boolean;
  onSubmit(code: string): unknown;
  onCancel(): unknown;
}

/** The last digit sends the code. */
export function EmailCodeSheet(props: EmailCodeSheetProps) {
  const { visible, length, delivered, title, error, busy, onSubmit, onCancel } = props;
  const { text: code, setText: setCode } = useTypedEntry(visible, error);
  const hint = t(delivered ? "pin.codeHint" : "pin.codeNotDelivered");
  // The slots are marked as wrong only while they are empty, so the mark goes with the first digit
  // of a new try. A code completed while busy is not submitted.
  return (
    <PromptDialog visible={visible} title={title} hint={hint} onClose={onCancel}>
      <OtpSlots
        length={length}
        value={code}
        onChange={setCode}
        onComplete={(digits) => busy || onSubmit(digits)}
        error={Boolean(error) && code === ""}
      />
      <ErrorNote text={error} />
      <SecondaryButton title={t("common.cancel")} disabled={busy} onPress={onCancel} />
    </PromptDialog>
  );
}
