import { t } from "../../../foundation/i18n/translate";
import { useAuthNavigation } from "../../../routes/routes";
import { useAppConfigStore } from "../../../session/config/appConfigStore";
import { getOrCreateDeviceId } from "../../../session/device/deviceId";
import { authApi } from "../../../session/signIn/authApi";
import { applyAuthorization } from "../../../session/signIn/authResult";
import { signUp } from "../../../session/signIn/newPasswordEntry";
import { AuthStep } from "../../../uikit/UiKit";
import type { Authorization } from "../../../wire/auth";
import { EMAIL_CODE_LENGTH } from "../../../wire/constants";
import { markWelcomePending } from "../../welcome/welcomeFlag";
import { CodeForm } from "../common/CodeForm";
import { cancelCode } from "../common/cancelCode";
import { alertFailure, alertResendFailure, verdictOn } from "../common/failures";
import { useMailedCode } from "../common/useMailedCode";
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
  const entry = useMailedCode({
    length,
    timeout,
    verify: async (code) => enterNewAccount(await createAccount(draft, code), draft),
    onFailure: (error) => alertFailure(error, verdictOn(error, t("auth.codeInvalid"))),
  });

  async function handleResend(): Promise<void> {
    try {
      const { data } = await authApi.resendCode(authHash);
      refreshed(data.timeout, data.delivered);
      entry.countdown.restart(data.timeout);
      entry.setCode("");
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
        entry={entry}
        delivered={delivered}
        submitTitle={t("auth.createAccount")}
        onResend={handleResend}
      />
    </AuthStep>
  );
}

async function createAccount(draft: SignUpDraft, code: string): Promise<Authorization> {
  const { authHash, email, displayName, userName, password, consent } = draft;
  const deviceId = await getOrCreateDeviceId();
  const account = { displayName, userName, password, ...consentOnWire(consent) };
  return signUp(email, { authHash, code, deviceId, ...account });
}

async function enterNewAccount(authorization: Authorization, draft: SignUpDraft): Promise<void> {
  const drafts = useSignUpDraftStore.getState();
  drafts.clear();
  await markWelcomePending();
  try {
    await applyAuthorization(authorization);
  } catch (error) {
    // The code was right, so no code error is shown. The draft is put back, or the page would stay blank.
    drafts.start(draft);
    alertFailure(error, t("auth.signInErrorTitle"));
  }
}
