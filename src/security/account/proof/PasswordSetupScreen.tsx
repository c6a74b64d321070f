import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { useMainNavigation } from "../../../routes/routes";
import { useAuthStore } from "../../../session/account/authStore";
import { checkNewPassword } from "../../../session/signIn/newPassword";
import { whileBusy } from "../../../uikit/forms/busyFlag";
import { NewPasswordField } from "../../../uikit/forms/fields";
import { problemText } from "../../../uikit/forms/problemText";
import { useForm } from "../../../uikit/forms/useForm";
import { PrimaryButton } from "../../../uikit/UiKit";
import { ProofForm } from "./ProofForm";
import { ProofSteps } from "./ProofSteps";
import { accountPasswordApi } from "./proofApis";
import type { ProofKind } from "./proofRules";
import { useAccountProof } from "./useAccountProof";

export function PasswordSetupScreen() {
  const navigation = useMainNavigation();
  const email = useAuthStore((state) => state.user?.email);
  const entry = useAccountProof(accountPasswordApi.requestCode);
  const { values, field, check } = useForm({ password: "", repeat: "" });
  const [isProved, setProved] = useState(false);
  const [busy, setBusy] = useState(false);

  function handleNext(typed?: string): void {
    if (busy || entry.pauseSeconds > 0) return;
    const request = () => accountPasswordApi.checkProof(entry.proofOf(typed)).then(() => setProved(true));
    void whileBusy(setBusy, request, entry.fail);
  }

  function handleSubmit(): void {
    const problem = checkNewPassword(values.password, values.repeat);
    const faultyField = problem === "mismatch" ? "repeat" : "password";
    if (busy || !check({ [faultyField]: problem && problemText(problem) })) return;
    const body = { newPassword: values.password, ...entry.proofOf() };
    const request = () => accountPasswordApi.change(body).then(() => navigation.goBack());
    void whileBusy(setBusy, request, (error) => entry.fail(error) && setProved(false));
  }

  return (
    <ProofSteps
      title={t("security.passwordTitle")}
      subtitle={isProved ? t("security.passwordNewHint") : proofHint(entry.kind, email)}
      isLoaded={entry.isLoaded}
      onBack={isProved ? () => setProved(false) : undefined}
    >
      {isProved ? (
        <>
          <NewPasswordField {...field("password", "repeat")} autoFocus />
          <NewPasswordField
            {...field("repeat")}
            label={t("auth.recovery.passwordRepeat")}
            placeholder={t("auth.recovery.passwordRepeat")}
            hint={undefined}
            returnKeyType="done"
            onSubmitEditing={handleSubmit}
          />
          <PrimaryButton
            title={t("security.passwordTitle")}
            disabled={!values.password || !values.repeat}
            loading={busy}
            onPress={handleSubmit}
          />
        </>
      ) : (
        <ProofForm entry={entry} onPin={handleNext} onCode={handleNext}>
          <PrimaryButton
            title={t("security.passwordNext")}
            disabled={!entry.isComplete}
            loading={busy}
            onPress={() => handleNext()}
          />
        </ProofForm>
      )}
    </ProofSteps>
  );
}

function proofHint(kind: ProofKind, email: string | null | undefined): string {
  if (kind === "pin") return t("security.passwordPinHint");
  return email ? t("security.passwordCodeHintEmail", { email }) : t("security.passwordCodeHint");
}
