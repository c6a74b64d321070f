import { useEffect, useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { authApi } from "../../../session/signIn/authApi";
import { type RecoveryDraft, useRecoveryDraftStore } from "../../../session/signIn/recoveryDraft";
import { recoveryNextStep } from "../../../session/signIn/recoveryRules";
import { useCountdown } from "../../../uikit/timers/useCountdown";
import { AuthStep, InlineNotice } from "../../../uikit/UiKit";
import { useAuthNavigation } from "../../routes";
import { useBusyFlag, whileBusy } from "../common/busyFlag";
import { CodeForm } from "../common/CodeForm";
import { cancelCode } from "../common/cancelCode";
import { alertRecoveryFailure, leaveRecovery } from "./recoveryAlerts";

export function RecoveryCodeScreen() {
  const draft = useRecoveryDraftStore((state) => state.draft);
  return draft ? <RecoveryCodeStep draft={draft} /> : null;
}

function RecoveryCodeStep({ draft }: { draft: RecoveryDraft }) {
  const { authHash, emailShown, length, delivered } = draft;
  const navigation = useAuthNavigation();
  const { codeVerified, refreshed } = useRecoveryDraftStore();
  const countdown = useCountdown(draft.timeout);
  const { loading, setLoading } = useBusyFlag();
  const [code, setCode] = useState("");

  // A later step may find that the accepted code has died, and come back for a new one.
  useEffect(() => {
    if (!draft.code) setCode("");
  }, [draft.code]);

  async function verify(typed: string): Promise<void> {
    const { data: pinState } = await authApi.checkRecoveryPassword(authHash, typed);
    // After a cancel there is no draft, and the next step would be a blank page.
    if (!navigation.isFocused()) return;
    codeVerified(typed, pinState);
    navigation.navigate(recoveryNextStep(pinState, draft.newPassword !== null));
  }

  async function submit(typed: string): Promise<void> {
    if (loading || typed.length !== length) return;
    await whileBusy(
      setLoading,
      () => verify(typed),
      (error) => {
        setCode("");
        alertRecoveryFailure(error, t("auth.codeInvalid"), "code", navigation);
      },
    );
  }

  async function resend(): Promise<void> {
    try {
      const { data } = await authApi.resendCode(authHash);
      refreshed(data.timeout, data.delivered);
      countdown.restart(data.timeout);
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
        code={code}
        onChange={setCode}
        length={length}
        delivered={delivered}
        submitTitle={t("auth.recovery.continue")}
        loading={loading}
        onSubmit={submit}
        resendInSeconds={countdown.seconds}
        onResend={resend}
      />
    </AuthStep>
  );
}
