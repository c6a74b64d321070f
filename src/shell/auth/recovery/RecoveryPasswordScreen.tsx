/*
 * Lets the user choose a new password once a code has been accepted, and either saves it at once
 * or carries it to the PIN step. The draft's PIN state decides which, and the server can still
 * overrule it by answering that a PIN is required.
 */
import { ApiErrorCode, isApiError } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { useAuthNavigation } from "../../../routes/routes";
import { type RecoveryDraft, useRecoveryDraftStore } from "../../../session/signIn/recoveryDraft";
import { recoveryNeedsPin } from "../../../session/signIn/recoveryRules";
import { NewPasswordForm, useNewPasswordForm } from "../../../uikit/forms/NewPasswordForm";
import { AuthStep } from "../../../uikit/UiKit";
import { alertRecoveryFailure } from "./recoveryAlerts";
import { useRecoverySubmit } from "./useRecoverySubmit";

export function RecoveryPasswordScreen() {
  const draft = useRecoveryDraftStore((state) => state.draft);
  return draft?.code ? <RecoveryPasswordStep draft={draft} /> : null;
}

function RecoveryPasswordStep({ draft }: { draft: RecoveryDraft }) {
  const navigation = useAuthNavigation();
  const { passwordChosen, pinStateChanged } = useRecoveryDraftStore();
  const form = useNewPasswordForm();
  const { loading, submit } = useRecoverySubmit();

  function askForPin(password: string): void {
    // The password is stored first, because the PIN screen renders nothing without it.
    passwordChosen(password);
    navigation.navigate("RecoveryPin");
  }

  async function save(password: string): Promise<void> {
    if (recoveryNeedsPin(draft.pinState)) return askForPin(password);

    // The submit function resolves to the error instead of throwing it, so the result is inspected
    // here and no try block is needed.
    const error = await submit(draft, password);
    if (isApiError(error, ApiErrorCode.AccountPinRequired)) {
      // The PIN was set after the code had been accepted, so the draft's PIN state is out of date
      // and is corrected before the PIN is asked for.
      pinStateChanged({ type: "accountPinSet" });
      askForPin(password);
    } else if (error) {
      alertRecoveryFailure(error, t("auth.signInErrorTitle"), "password", navigation);
    }
  }

  return (
    <AuthStep
      title={t(draft.hasPassword ? "auth.recovery.newPasswordTitle" : "auth.recovery.createPasswordTitle")}
      subtitle={draft.hasPassword ? undefined : t("auth.recovery.createPasswordHint")}
    >
      <NewPasswordForm form={form} action={t("auth.recovery.save")} loading={loading} onSubmit={save} />
    </AuthStep>
  );
}
