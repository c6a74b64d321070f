/*
 * Takes the mailed sign-up code, creates the account with it and then enters that account. The
 * sign-up draft holds everything typed earlier, and without it the screen renders nothing.
 * Creating and entering can fail separately: a failure to create is judged as a matter of the
 * code, while a failure to enter is reported as a sign-in error. An unknown hash, on checking or
 * on resending, clears the draft and returns to the login.
 */
import { ApiErrorCode, isApiError } from "../../../foundation/errors/apiError";
import { secondsUntil } from "../../../foundation/format/secondsUntil";
import { t } from "../../../foundation/i18n/translate";
import { now } from "../../../platform/clock";
import { useAuthNavigation } from "../../../routes/routes";
import { useAppConfigStore } from "../../../session/config/appConfigStore";
import { getOrCreateDeviceId } from "../../../session/device/deviceId";
import { authApi } from "../../../session/signIn/authApi";
import { signUp } from "../../../session/signIn/newPasswordEntry";
import { AuthStep } from "../../../uikit/UiKit";
import type { Authorization } from "../../../wire/auth";
import { EMAIL_CODE_LENGTH } from "../../../wire/constants";
import { CodeForm } from "../common/CodeForm";
import { cancelCode } from "../common/cancelCode";
import { enterNewAccount } from "../common/enterNewAccount";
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
  // The length and timeout may be missing from the draft, and then the constant and the configured
  // cooldown take their place.
  const { authHash, email, delivered, mailedAt, length = EMAIL_CODE_LENGTH, timeout = cooldownSec } = draft;
  // The wait is counted from the time of mailing, not from the opening of this screen: with a
  // timeout of 60 seconds and a mail sent 20 seconds ago, 40 remain.
  const entry = useMailedCode({
    length,
    timeout: secondsUntil(mailedAt + timeout * 1000, now()),
    verify: async (code) => enter(await createAccount(draft, code)),
    onFailure(error) {
      // Leaving comes first and does not replace the alert, so the user reads the reason on the
      // login screen.
      leaveIfForgotten(error);
      alertFailure(error, verdictOn(error, t("auth.codeInvalid")));
    },
  });

  // Catches its own errors, because one that escaped would reach onFailure and be judged as a
  // wrong code after the account had already been created.
  async function enter(account: Authorization): Promise<void> {
    try {
      await enterNewAccount(account);
    } catch (error) {
      // The code was right, so it is not called wrong.
      entry.setCode("");
      alertFailure(error, t("auth.signInErrorTitle"));
    }
  }

  function leave(): void {
    // Once the draft is gone this screen has nothing to show, so clearing it and going back to the
    // login belong together.
    clear();
    navigation.popTo("Login");
  }

  /** The form asks for another code when the server no longer knows this one. */
  function leaveIfForgotten(error: unknown): void {
    if (isApiError(error, ApiErrorCode.AuthHashInvalid)) leave();
  }

  async function handleResend(): Promise<void> {
    try {
      const { data } = await authApi.resendCode(authHash);
      // The new timeout goes to the draft and to the running countdown, which are separate: the
      // draft serves a later mount, the restart the screen now open.
      refreshed(data.timeout, data.delivered);
      entry.countdown.restart(data.timeout);
      entry.setCode("");
    } catch (error) {
      leaveIfForgotten(error);
      alertResendFailure(error);
    }
  }

  function handleCancel(): void {
    // The cancellation is not awaited, so the user leaves at once whatever becomes of the request.
    cancelCode(authHash);
    leave();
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

/**
 * Joins the draft, the typed code and the device id into one sign-up request. Errors are left to
 * the caller, whose onFailure decides between staying and leaving.
 */
async function createAccount(draft: SignUpDraft, code: string): Promise<Authorization> {
  const { authHash, email, displayName, userName, password, consent } = draft;
  const deviceId = await getOrCreateDeviceId();
  // The consent is spread in its wire form, so its fields lie beside the name and password and not
  // in an object of their own.
  const account = { displayName, userName, password, ...consentOnWire(consent) };
  return signUp(email, { authHash, code, deviceId, ...account });
}
