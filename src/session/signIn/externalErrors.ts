/*
 * Turns a failed external sign-in into an alert or, for a blocked account, into the Blocked
 * screen. reportExternalError goes by the HTTP status first and by the server's error code second,
 * and leaves the remaining cases to describeExternalError for their wording.
 */
import {
  extractApiError,
  getErrorCode,
  getErrorParams,
  getRetryAfter,
  getStatus,
} from "../../foundation/errors/apiError";
import { errorMessageOf, nativeCodeOf } from "../../foundation/errors/errorMessage";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { ApiErrorCode } from "../../wire/errors";
import { DEFAULT_RETRY_AFTER_SEC } from "./recoveryRules";
import type { SignInNavigation } from "./signInNavigation";

export function describeExternalError(error: unknown, title: string): string {
  const fallback = t("auth.signInViaFailed", { provider: title });
  // With a status the server has answered, and its text is preferred. Without one the error arose
  // on the phone or on the way, and its own message is shown.
  if (getStatus(error) !== undefined) return extractApiError(error, fallback);
  const message = errorMessageOf(error);
  console.warn(`[external-auth] ${title}: ${nativeCodeOf(error) ?? "no-code"}`, message);
  // A message of nothing but spaces gives way to the fallback.
  return message.trim() || fallback;
}

export function reportExternalError(error: unknown, title: string, navigation: SignInNavigation): void {
  const status = getStatus(error);
  if (status === 429) {
    const seconds = getRetryAfter(error, DEFAULT_RETRY_AFTER_SEC);
    Alert.alert(t("auth.tooManyAttemptsTitle"), t("auth.waitAndRetry", { seconds }));
    return;
  }
  // The codes count only under 403; with another status the same code ends in the general alert.
  switch (status === 403 ? getErrorCode(error) : undefined) {
    case ApiErrorCode.RegistrationClosed:
      Alert.alert(t("auth.signInErrorTitle"), t("auth.externalRegistrationClosed"));
      break;
    // This alert also offers a way on, through recovery by email.
    case ApiErrorCode.ExternalLoginDisabled:
      Alert.alert(t("auth.signInErrorTitle"), extractApiError(error, ""), [
        { text: t("common.cancel"), style: "cancel" },
        { text: t("auth.cantSignIn"), onPress: () => navigation.navigate("RecoveryEmail", {}) },
      ]);
      break;
    case ApiErrorCode.UserBlocked: {
      const { reason, blockedUntil } = getErrorParams(error);
      navigation.navigate("Blocked", { reason, blockedUntil });
      break;
    }
    default:
      Alert.alert(t("auth.signInErrorTitle"), describeExternalError(error, title));
  }
}
