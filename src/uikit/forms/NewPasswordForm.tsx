/*
 * Asks for a new password twice and passes it on once both entries are in order. The return key of
 * the first field moves to the second, whose return key submits just as the button does. A problem
 * found on submit goes through the form's `check`, which shows it and focuses the field concerned.
 */
import { t } from "../../foundation/i18n/translate";
import { checkNewPassword } from "../../session/signIn/newPassword";
import { PrimaryButton } from "../buttons/textButtons";
import { NewPasswordField } from "./fields";
import { problemText } from "./problemText";
import { useForm } from "./useForm";

/** The screen holds the texts, so that they outlast a step back. */
export const useNewPasswordForm = () => useForm({ password: "", repeat: "" });

interface NewPasswordFormProps {
  form: ReturnType<typeof useNewPasswordForm>;
  action: string;
  loading: boolean;
  /** It gets only a password that is acceptable and was typed twice. */
  onSubmit(password: string): unknown;
}

export function NewPasswordForm({ form, action, loading, onSubmit }: NewPasswordFormProps) {
  const { values, field, check } = form;
  const { password, repeat } = values;

  function submit(): void {
    // The return key gets here without the button, so a running request has to be ruled out here
    // too.
    if (loading) return;
    const problem = checkNewPassword(password, repeat);
    // Without a problem this names "password" with an empty error, which `check` takes as none: it
    // clears old errors and returns true.
    const faultyField = problem === "mismatch" ? "repeat" : "password";
    if (check({ [faultyField]: problem && problemText(problem) })) onSubmit(password);
  }

  return (
    <>
      <NewPasswordField {...field("password", "repeat")} autoFocus />
      <NewPasswordField
        {...field("repeat")}
        label={t("auth.recovery.passwordRepeat")}
        placeholder={t("auth.recovery.passwordRepeat")}
        hint={undefined}
        returnKeyType="done"
        onSubmitEditing={submit}
      />
      <PrimaryButton title={action} disabled={!password || !repeat} loading={loading} onPress={submit} />
    </>
  );
}
