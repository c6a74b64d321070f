/*
 * Takes the mailed recovery code, has the server check it and opens whichever step comes next. The
 * recovery draft store is the shared state: it supplies the hash, code length and timeout, and
 * receives the accepted code with the PIN state. The typed text and the countdown live in the
 * entry from useMailedCode, so a resend has to update both places.
 */
import { useEffect } from "react";
import { t } from "../../../foundation/i18n/translate";
import { useAuthNavigation } from "../../../routes/routes";
import { authApi } from "../../../session/signIn/authApi";
import { type RecoveryDraft, useRecoveryDraftStore } from "../../../session/signIn/recoveryDraft";
import { recoveryNextStep } from "../../../session/signIn/recoveryRules";
import { AuthStep, InlineNotice } from "../../../uikit/UiKit";
import { CodeForm } from "../common/CodeForm";
import { cancelCode } from "../common/cancelCode";
import { verdictOn } from "../common/failures";
import { useMailedCode } from "../common/useMailedCode";
import { alertRecoveryFailure, leaveRecovery } from "./recoveryAlerts";

export function RecoveryCodeScreen() {
  const draft = useRecoveryDraftStore((state) => state.draft);
  return draft ? <RecoveryCodeStep draft={draft} /> : null;
}

function RecoveryCodeStep({ draft }: { draft: RecoveryDraft }) {
  const { authHash, emailShown, length, timeout, delivered } = draft;
  const navigation = useAuthNavigation();
  const { codeVerified, refreshed } = useRecoveryDraftStore();
  const entry = useMailedCode({
    length,
    timeout,
    verify,
    onFailure: (error) =>
      alertRecoveryFailure(error, verdictOn(error, t("auth.codeInvalid")), "code", navigation),
  });
  const { setCode } = entry;

  // A later step may find that the accepted code has died, and come back for a new one.
  useEffect(() => {
    // When a later step drops the accepted code from the draft, this screen is still mounted with
    // the old digits in its field, and they must not be submitted again.
    if (!draft.code) setCode("");
  }, [draft.code, setCode]);

  async function verify(typed: string): Promise<void> {
    const { data: pinState } = await authApi.checkRecoveryPassword(authHash, typed);
    // After a cancel there is no draft, and the next step would be a blank page.
    if (!navigation.isFocused()) return;
    // The code goes into the draft before the navigation, because the password and PIN screens
    // render nothing while draft.code is empty.
    codeVerified(typed, pinState);
    // A password kept from an earlier visit to the PIN step is reported here, so a user who came
    // back only for a new code need not choose it again.
    navigation.navigate(recoveryNextStep(pinState, draft.newPassword !== null));
  }

  async function resend(): Promise<void> {
    try {
      const { data } = await authApi.resendCode(authHash);
      refreshed(data.timeout, data.delivered);
      entry.countdown.restart(data.timeout);
      setCode("");
    } catch (error) {
      alertRecoveryFailure(error, t("auth.sendCodeFailed"), "code", navigation);
    }
  }

  function cancel(): void {
    cancelCode(authHash);
    leaveRecovery(navigation);
  }

  return (
    <AuthStep
      title={t("auth.recovery.title")}
      subtitle={t(delivered ? "auth.recovery.codeSent" : "auth.recovery.codePending", { email: emailShown })}
      cancelLabel={t("common.cancel")}
      onCancel={cancel}
    >
      {draft.lockedByProtection && <InlineNotice text={t("auth.recovery.locked")} />}
      <CodeForm
        entry={entry}
        delivered={delivered}
        submitTitle={t("auth.recovery.continue")}
        onResend={resend}
      />
    </AuthStep>
  );
}
