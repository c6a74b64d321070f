/*
 * Turns failed sign-in requests into what the user sees: an alert, or the page for a blocked
 * account. The screens hand over the caught error with a fallback text, and the status and error
 * code choose the path. reportRefusal looks for a block first and leaves the rest to alertFailure,
 * which puts a rate limit before any other message.
 */
import {
  ApiErrorCode,
  extractApiError,
  getErrorParams,
  getRetryAfter,
  getStatus,
  isApiError,
} from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { isAxiosError } from "../../../platform/http";
import { DEFAULT_RETRY_AFTER_SEC } from "../../../session/signIn/recoveryRules";
import type { SignInNavigation } from "../../../session/signIn/signInNavigation";

export const isRateLimited = (error: unknown) => getStatus(error) === 429;
export const isForbidden = (error: unknown, code: string) =>
  getStatus(error) === 403 && isApiError(error, code);

/** What was typed is called wrong only when the server has refused it, not when it could not be checked. */
export function verdictOn(error: unknown, wrongInputText: string): string {
  // A 400 gives the caller's text, a 503 gives "auth.checkFailed", and an axios error without a
  // status gives "auth.noConnection". Any other error without a status, such as one thrown on the
  // device, also ends as "auth.checkFailed".
  const status = getStatus(error);
  if (status !== undefined && status < 500) return wrongInputText;
  return t(status === undefined && isAxiosError(error) ? "auth.noConnection" : "auth.checkFailed");
}

export function alertWait(error: unknown, title = t("auth.tooManyAttemptsTitle")): void {
  Alert.alert(title, t("auth.waitAndRetry", { seconds: getRetryAfter(error, DEFAULT_RETRY_AFTER_SEC) }));
}

export function alertFailure(error: unknown, fallback: string, title = t("common.error")): void {
  // A rate limit drops both the fallback and the caller's title, since the wait matters more than
  // what was being tried.
  if (isRateLimited(error)) alertWait(error);
  else Alert.alert(title, extractApiError(error, fallback));
}

export function alertResendFailure(error: unknown, defaultWaitSec = DEFAULT_RETRY_AFTER_SEC): void {
  // Handled here rather than in alertFailure, because the text speaks of asking for another code
  // and the caller may bring its own default wait.
  if (isRateLimited(error)) {
    const seconds = getRetryAfter(error, defaultWaitSec);
    Alert.alert(t("auth.tooManyRequestsTitle"), t("auth.waitAndResendCode", { seconds }));
  } else {
    alertFailure(error, t("auth.sendCodeFailed"));
  }
}

/** For a request that would have opened a session: a blocked account gets a screen instead of an alert. */
export function reportRefusal(
  error: unknown,
  navigation: SignInNavigation,
  fallback: string,
  title?: string,
): void {
  if (isForbidden(error, ApiErrorCode.UserBlocked)) {
    const { reason, blockedUntil } = getErrorParams(error);
    navigation.navigate("Blocked", { reason, blockedUntil });
  } else {
    alertFailure(error, fallback, title);
  }
}
