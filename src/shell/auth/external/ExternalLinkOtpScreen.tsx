import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { useAppConfigStore } from "../../../session/config/appConfigStore";
import { getOrCreateDeviceId } from "../../../session/device/deviceId";
import { authApi } from "../../../session/signIn/authApi";
import { applyAuthorization } from "../../../session/signIn/authResult";
import { useCountdown } from "../../../uikit/timers/useCountdown";
import { AuthStep } from "../../../uikit/UiKit";
import { EMAIL_CODE_LENGTH } from "../../../wire/constants";
import { useAuthNavigation, useRouteParams } from "../../routes";
import { useBusyFlag, whileBusy } from "../common/busyFlag";
import { CodeForm } from "../common/CodeForm";
import { alertResendFailure, reportRefusal } from "../common/failures";

/** For a refused resend that names no wait of its own. */
const RESEND_WAIT_SEC = 300;

/** A provider named the address of an existing account; a code mailed there proves that it is the same person. */
export function ExternalLinkOtpScreen() {
  const navigation = useAuthNavigation();
  const { authHash, emailMask, accountUserName, delivered } = useRouteParams<"ExternalLinkOtp">();
  const { otpResendCooldownSec, otpTtlSec } = useAppConfigStore((state) => state.config);
  const countdown = useCountdown(otpResendCooldownSec);
  const { loading, setLoading } = useBusyFlag();
  const [code, setCode] = useState("");

  async function confirm(typed: string): Promise<void> {
    const deviceId = await getOrCreateDeviceId();
    const { data } = await authApi.externalConfirm({ authHash, code: typed, deviceId });
    await applyAuthorization(data);
  }

  async function handleVerify(typed: string): Promise<void> {
    if (loading) return;
    if (typed.length !== EMAIL_CODE_LENGTH)
      return Alert.alert(t("common.error"), t("auth.enterSixDigitCode"));
    await whileBusy(
      setLoading,
      () => confirm(typed),
      (error) => {
        setCode("");
        reportRefusal(error, navigation, t("auth.codeInvalid"));
      },
    );
  }

  async function handleResend(): Promise<void> {
    try {
      const { data } = await authApi.externalResend(authHash);
      navigation.setParams({ delivered: data.delivered });
      countdown.restart(data.timeout);
    } catch (error) {
      alertResendFailure(error, RESEND_WAIT_SEC);
    }
  }

  const facts = { userName: accountUserName, emailMask, minutes: Math.round(otpTtlSec / 60) };
  return (
    <AuthStep
      title={t("auth.confirmationTitle")}
      subtitle={t(delivered ? "auth.linkOtpSubtitle" : "auth.linkOtpSubtitlePending", facts)}
      cancelLabel={t("common.cancel")}
      onCancel={() => navigation.goBack()}
    >
      <CodeForm
        code={code}
        onChange={setCode}
        length={EMAIL_CODE_LENGTH}
        delivered={delivered}
        submitTitle={t("common.confirm")}
        loading={loading}
        onSubmit={handleVerify}
        resendInSeconds={countdown.seconds}
        onResend={handleResend}
      />
    </AuthStep>
  );
}
