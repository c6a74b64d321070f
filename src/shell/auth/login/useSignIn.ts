/*
 * Holds a login and password form, checks that both fields are filled, sends them with a device id
 * and passes the answer on to applyExternalResponse along with the navigation. A submit enters
 * through handleLogin, which runs signIn under the caller's busy flag and leaves failures to
 * report, where one of three alerts is chosen. The login is trimmed once per render, so the same
 * trimmed value is checked, sent and offered to recovery.
 */
import { ApiErrorCode, extractApiError, isApiError } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import type { AuthNavigation } from "../../../routes/routes";
import { getOrCreateDeviceId } from "../../../session/device/deviceId";
import { authApi } from "../../../session/signIn/authApi";
import { applyExternalResponse } from "../../../session/signIn/authResult";
import { recoveryEmailPrefill } from "../../../session/signIn/recoveryRules";
import { type BusyFlag, whileBusy } from "../../../uikit/forms/busyFlag";
import { useForm } from "../../../uikit/forms/useForm";
import { alertWait, isForbidden, isRateLimited, reportRefusal, verdictOn } from "../common/failures";

export type SignIn = ReturnType<typeof useSignIn>;

/** Signing in with a login and a password. */
export function useSignIn(navigation: AuthNavigation, { loading, setLoading }: BusyFlag) {
  const { values, field, check } = useForm({ login: "", password: "" });
  const login = values.login.trim();
  // Blanks may be part of a password.
  const { password } = values;

  function openRecovery(): void {
    navigation.navigate("RecoveryEmail", { email: recoveryEmailPrefill(login) });
  }

  async function signIn(): Promise<void> {
    const { data } = await authApi.signIn({ login, password, deviceId: await getOrCreateDeviceId() });
    await applyExternalResponse(data, navigation);
  }

  function report(error: unknown): void {
    const title = t("auth.signInErrorTitle");
    // Both tests must hold: a rate limit with some other code passes this branch by and does not
    // get the waiting alert.
    if (isRateLimited(error) && isApiError(error, ApiErrorCode.PrimarySwitchLimitExceeded)) {
      alertWait(error, title);
    } else if (isForbidden(error, ApiErrorCode.PasswordRevoked)) {
      Alert.alert(title, extractApiError(error, ""), [
        { text: t("common.cancel"), style: "cancel" },
        { text: t("auth.cantSignIn"), onPress: openRecovery },
      ]);
    } else {
      reportRefusal(error, navigation, verdictOn(error, t("auth.wrongCredentials")), title);
    }
  }

  async function handleLogin(): Promise<void> {
    if (loading) return;
    // A login made only of blanks is already trimmed to nothing and counts as missing, while a
    // password of three blanks counts as filled.
    const required = (text: string) => (text ? undefined : t("auth.fieldRequired"));
    if (check({ login: required(login), password: required(password) })) {
      await whileBusy(setLoading, signIn, report);
    }
  }

  return { field, loading, handleLogin, openRecovery };
}
