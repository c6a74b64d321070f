import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { useAppConfigStore } from "../../../session/config/appConfigStore";
import { getOrCreateDeviceId } from "../../../session/device/deviceId";
import { authApi } from "../../../session/signIn/authApi";
import { applyAuthorization } from "../../../session/signIn/authResult";
import { useCountdown } from "../../../uikit/timers/useCountdown";
import { AuthStep } from "../../../uikit/UiKit";
import type { Authorization } from "../../../wire/auth";
import { EMAIL_CODE_LENGTH } from "../../../wire/constants";
import { useAuthNavigation } from "../../routes";
import { markWelcomePending } from "../../welcome/welcomeFlag";
import { useBusyFlag, whileBusy } from "../common/busyFlag";
import { CodeForm } from "../common/CodeForm";
import { cancelCode } from "../common/cancelCode";
import { alertFailure, alertResendFailure } from "../common/failures";
import { consentOnWire } from "../legal/consent";
import { type SignUpDraft, useSignUpDraftStore } from "./signUpDraft";
import { maskEmail } from "./signUpRules";

export function SignUpCodeScreen() {
  const draft = useSignUpDraftStore((state) => state.draft);
  return draft ? <SignUpCodeStep draft={draft} /> : null;
}

function SignUpCodeStep({ draft }: { draft: SignUpDraft }) {
  const navigation = useAuthNavigation();
  const { refreshed, clear } = useSignUpDraftStore();
  const cooldownSec = useAppConfigStore((state) => state.config.otpResendCooldownSec);
  const { authHash, email, delivered, length = EMAIL_CODE_LENGTH, timeout = cooldownSec } = draft;
  const countdown = useCountdown(timeout);
  const { loading, setLoading } = useBusyFlag();
  const [code, setCode] = useState("");

  async function handleSubmit(typed: string): Promise<void> {
    if (loading || typed.length !== length) return;
    await whileBusy(
      setLoading,
      async () => enterNewAccount(await createAccount(draft, typed), draft),
      (error) => {
        setCode("");
        alertFailure(error, t("auth.codeInvalid"));
      },
    );
  }

  async function handleResend(): Promise<void> {
    try {
      const { data } = await authApi.resendCode(authHash);
      refreshed(data.timeout, data.delivered);
      countdown.restart(data.timeout);
      setCode("");
    } catch (error) {
      alertResendFailure(error);
    }
  }

  function handleCancel(): void {
    cancelCode(authHash);
    clear();
    navigation.goBack();
  }

  return (
    <AuthStep
      title={t("auth.confirmationTitle")}
      subtitle={t(delivered ? "auth.signUpStep2" : "auth.signUpStep2Pending", { email: maskEmail(email) })}
      cancelLabel={t("common.cancel")}
      onCancel={handleCancel}
    >
      <CodeForm
        code={code}
        onChange={setCode}
        length={length}
        delivered={delivered}
        submitTitle={t("auth.createAccount")}
        loading={loading}
        onSubmit={handleSubmit}
        resendInSeconds={countdown.seconds}
        onResend={handleResend}
      />
    </AuthStep>
  );
}

async function createAccount(draft: SignUpDraft, code: string): Promise<Authorization> {
  const { authHash, displayName, userName, password, consent } = draft;
  const deviceId = await getOrCreateDeviceId();
  const account = { displayName, userName, password, ...consentOnWire(consent) };
  return (await authApi.signUp({ authHash, code, deviceId, ...account })).data;
}

async function enterNewAccount(authorization: Authorization, draft: SignUpDraft): Promise<void> {
  const drafts = useSignUpDraftStore.getState();
  drafts.clear();
  await markWelcomePending();
  try {
    await applyAuthorization(authorization);
  } catch (error) {
    // The code was right, so it is not blamed; and without its draft the page would stay blank.
    drafts.start(draft);
    alertFailure(error, t("auth.signInErrorTitle"));
  }
}
