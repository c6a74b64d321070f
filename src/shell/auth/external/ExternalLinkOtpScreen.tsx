/*
 * Links an outside sign-in to an existing account by means of a mailed code. useMailedCode holds
 * the digits, the busy flag and the countdown, and CodeForm draws them; this screen supplies the
 * two requests, confirm and resend. A confirmed code yields a session, which is applied at once. A
 * refused one goes through reportRefusal.
 */
import { alertError } from "../../../foundation/errors/alertFailure";
import { t } from "../../../foundation/i18n/translate";
import { useAuthNavigation, useRouteParams } from "../../../routes/routes";
import { useAppConfigStore } from "../../../session/config/appConfigStore";
import { getOrCreateDeviceId } from "../../../session/device/deviceId";
import { authApi } from "../../../session/signIn/authApi";
import { applyAuthorization } from "../../../session/signIn/authResult";
import { AuthStep } from "../../../uikit/UiKit";
import { EMAIL_CODE_LENGTH } from "../../../wire/constants";
import { CodeForm } from "../common/CodeForm";
import { alertResendFailure, reportRefusal, verdictOn } from "../common/failures";
import { useMailedCode } from "../common/useMailedCode";

/** For a refused resend that names no wait of its own. */
const RESEND_WAIT_SEC = 300;

/** A provider named the address of an existing account; a code mailed there proves that it is the same person. */
export function ExternalLinkOtpScreen() {
  const navigation = useAuthNavigation();
  const { authHash, emailMask, accountUserName, delivered } = useRouteParams<"ExternalLinkOtp">();
  const { otpResendCooldownSec, otpTtlSec } = useAppConfigStore((state) => state.config);
  // The countdown starts from the configured cooldown, as the route brings no timeout of its own.
  // By the time onFailure runs, the typed code has already been emptied.
  const entry = useMailedCode({
    length: EMAIL_CODE_LENGTH,
    timeout: otpResendCooldownSec,
    verify: handleVerify,
    onFailure: (error) => reportRefusal(error, navigation, verdictOn(error, t("auth.codeInvalid"))),
    onIncomplete: () => alertError(t("auth.enterSixDigitCode")),
  });

  async function handleVerify(code: string): Promise<void> {
    const { data } = await authApi.externalConfirm({ authHash, code, deviceId: await getOrCreateDeviceId() });
    await applyAuthorization(data);
  }

  // Every failure of the request has to end in the catch: CodeForm awaits this without a catch of
  // its own, and a rejection would leave its resend button disabled.
  async function handleResend(): Promise<void> {
    try {
      const { data } = await authApi.externalResend(authHash);
      // The delivery flag lives in the route parameters, so setting it there redraws both the
      // subtitle and the notice in CodeForm.
      navigation.setParams({ delivered: data.delivered });
      // From the second code on, the wait is the one the server answered with, not the configured
      // one.
      entry.countdown.restart(data.timeout);
    } catch (error) {
      alertResendFailure(error, RESEND_WAIT_SEC);
    }
  }

  // Whole minutes for the subtitle: 600 seconds give 10, and 90 give 1.5, which rounds to 2.
  const facts = { userName: accountUserName, emailMask, minutes: Math.round(otpTtlSec / 60) };
  return (
    <AuthStep
      title={t("auth.confirmationTitle")}
      subtitle={t(delivered ? "auth.linkOtpSubtitle" : "auth.linkOtpSubtitlePending", facts)}
      cancelLabel={t("common.cancel")}
      onCancel={() => navigation.goBack()}
    >
      <CodeForm
        entry={entry}
        delivered={delivered}
        submitTitle={t("common.confirm")}
        onResend={handleResend}
      />
    </AuthStep>
  );
}
