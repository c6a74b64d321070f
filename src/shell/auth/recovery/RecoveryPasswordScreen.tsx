import { ApiErrorCode, isApiError } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { useAuthNavigation } from "../../../routes/routes";
import { checkNewPassword } from "../../../session/signIn/newPassword";
import { type RecoveryDraft, useRecoveryDraftStore } from "../../../session/signIn/recoveryDraft";
import { recoveryNeedsPin } from "../../../session/signIn/recoveryRules";
import { NewPasswordField } from "../../../uikit/forms/fields";
import { problemText } from "../../../uikit/forms/problemText";
import { useForm } from "../../../uikit/forms/useForm";
import { AuthStep, PrimaryButton } from "../../../uikit/UiKit";
import { alertRecoveryFailure } from "./recoveryAlerts";
import { useRecoverySubmit } from "./useRecoverySubmit";

export function RecoveryPasswordScreen() {
  const draft = useRecoveryDraftStore((state) => state.draft);
  return draft?.code ? <RecoveryPasswordStep draft={draft} /> : null;
}

function RecoveryPasswordStep({ draft }: { draft: RecoveryDraft }) {
  const navigation = useAuthNavigation();
  const { passwordChosen, pinStateChanged } = useRecoveryDraftStore();
  const { values, field, check } = useForm({ password: "", repeat: "" });
  const { loading, submit } = useRecoverySubmit();
  const { password, repeat } = values;

  function askForPin(): void {
    passwordChosen(password);
    navigation.navigate("RecoveryPin");
  }

  async function save(): Promise<void> {
    if (loading) return;
    const problem = checkNewPassword(password, repeat);
    const faultyField = problem === "mismatch" ? "repeat" : "password";
    if (!check({ [faultyField]: problem && problemText(problem) })) return;
    if (recoveryNeedsPin(draft.pinState)) return askForPin();

    const error = await submit(draft, password);
    if (isApiError(error, ApiErrorCode.AccountPinRequired)) {
      pinStateChanged({ type: "accountPinSet" });
      askForPin();
    } else if (error) {
      alertRecoveryFailure(error, t("auth.signInErrorTitle"), "password", navigation);
    }
  }

  return (
    <AuthStep
      title={t(draft.hasPassword ? "auth.recovery.newPasswordTitle" : "auth.recovery.createPasswordTitle")}
      subtitle={draft.hasPassword ? undefined : t("auth.recovery.createPasswordHint")}
    >
      <NewPasswordField {...field("password", "repeat")} autoFocus />
      <NewPasswordField
        {...field("repeat")}
        label={t("auth.recovery.passwordRepeat")}
        placeholder={t("auth.recovery.passwordRepeat")}
        hint={undefined}
        returnKeyType="done"
        onSubmitEditing={save}
      />
      <PrimaryButton
        title={t("auth.recovery.save")}
        disabled={!password || !repeat}
        loading={loading}
        onPress={save}
      />
    </AuthStep>
  );
}
