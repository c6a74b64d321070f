/*
 * Sets a new account password in two steps: the user proves who they are by PIN or code, then
 * enters the password. The proof is checked by itself first and sent again with the change, so the
 * entry has to keep it in between. Success closes the screen, along with a notice that may lie
 * beneath it.
 */
import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { CommonActions } from "../../../platform/navigation";
import { closeScreen, type MainNavigation, useMainNavigation } from "../../../routes/routes";
import { useAuthStore } from "../../../session/account/authStore";
import { whileBusy } from "../../../uikit/forms/busyFlag";
import { NewPasswordForm, useNewPasswordForm } from "../../../uikit/forms/NewPasswordForm";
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
  // The form's state is created here, above the step that shows it, so it outlasts a return to the
  // proof.
  const form = useNewPasswordForm();
  const [isProved, setProved] = useState(false);
  const [busy, setBusy] = useState(false);

  // Both the form's callbacks and the button end up here, so a second call during a request or a
  // pause is dropped.
  function handleNext(typed?: string): void {
    if (busy || entry.pauseSeconds > 0) return;
    const request = () => accountPasswordApi.checkProof(entry.proofOf(typed)).then(() => setProved(true));
    void whileBusy(setBusy, request, entry.fail);
  }

  // No typed value is at hand any more, so proofOf takes the proof from the entry.
  function handleSubmit(newPassword: string): void {
    const body = { newPassword, ...entry.proofOf() };
    const request = () => accountPasswordApi.change(body).then(() => close(navigation));
    // When entry.fail answers with a truthy value, the user goes back to the proof. Otherwise the
    // password form stays open.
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
        <NewPasswordForm
          form={form}
          action={t("security.passwordTitle")}
          loading={busy}
          onSubmit={handleSubmit}
        />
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

/** The notice of a denial has asked for this very password, and goes too. */
function close(navigation: MainNavigation): void {
  // Source and target together make goBack take out that one route from within the stack, not the
  // top one. From [A, notice, this screen] it leaves [A, this screen], and closeScreen then
  // returns to A. Without this the user would land on the notice again.
  const { key: target, routes } = navigation.getState();
  const notice = routes.find(({ name }) => name === "PrimarySwitchDenied");
  if (notice) navigation.dispatch({ ...CommonActions.goBack(), source: notice.key, target });
  closeScreen(navigation);
}

/**
 * The wording follows the kind of proof. A code hint without a known address stays general.
 */
function proofHint(kind: ProofKind, email: string | null | undefined): string {
  if (kind === "pin") return t("security.passwordPinHint");
  return email ? t("security.passwordCodeHintEmail", { email }) : t("security.passwordCodeHint");
}
