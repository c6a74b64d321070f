/*
 * Dialog for a forgotten PIN, which either takes the account's password or passes the user on to
 * the way by e-mail. Only the typed password is handled here; visibility, progress and the error
 * text come from the caller.
 */
import { t } from "../../../foundation/i18n/translate";
import { FormField } from "../../../uikit/forms/fields";
import { PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import { ErrorNote } from "../../ErrorNote";
import { PromptDialog } from "../../PromptDialog";
import { useTypedEntry } from "../../useTypedEntry";

interface PinForgotSheetProps {
  visible: boolean;
  /** The backup has a history that this phone lacks, and without the PIN only the recovery key opens it. */
  closesBackup: boolean;
  error: string | null;
  busy: boolean;
  onSubmit(password: string): unknown;
  onByEmail(): unknown;
  onCancel(): unknown;
}

export function PinForgotSheet(props: PinForgotSheetProps) {
  const { visible, closesBackup, error, busy, onSubmit, onByEmail, onCancel } = props;
  const { text: password, setText: setPassword } = useTypedEntry(visible);

  // The keyboard's submit key calls this as well and does not pass through the button's disabled
  // and loading states. Without these checks it could send an empty password or a second request.
  function submit(): void {
    if (password && !busy) onSubmit(password);
  }

  // Both secondary buttons are disabled while busy, so the way by e-mail cannot be started from
  // here beside a running removal by password.
  return (
    <PromptDialog
      visible={visible}
      title={t("pin.forgotTitle")}
      hint={t(closesBackup ? "pin.forgotClosesBackup" : "pin.forgotText")}
      onClose={onCancel}
    >
      <FormField
        flush
        placeholder={t("pin.forgotPassword")}
        secureTextEntry
        autoComplete="current-password"
        autoFocus
        value={password}
        onChangeText={setPassword}
        onSubmitEditing={submit}
      />
      <ErrorNote text={error} />
      <PrimaryButton title={t("pin.forgotSubmit")} disabled={!password} loading={busy} onPress={submit} />
      <SecondaryButton variant="ghost" title={t("pin.forgotByEmail")} disabled={busy} onPress={onByEmail} />
      <SecondaryButton title={t("common.cancel")} disabled={busy} onPress={onCancel} />
    </PromptDialog>
  );
}
