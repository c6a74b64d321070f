/*
 * Decides what the recovery screens show and where they lead, from the server's errors and the
 * state of the account's PIN. The functions keep no state of their own: the caller passes in the
 * draft's values, and only the current time is read from the clock by default. Errors are sorted
 * by their code, first into messages for a step and then, on the PIN step, into the step that can
 * mend them.
 */
import { extractApiError, getErrorCode, getRetryAfter, isApiError } from "../../foundation/errors/apiError";
import { formatUntil } from "../../foundation/format/dates";
import { t } from "../../foundation/i18n/translate";
import { now as currentTime } from "../../platform/clock";
import { ApiErrorCode } from "../../wire/errors";
import type { AccountPinState } from "../../wire/records";
import { pinErrorText, pinResetPostponeWarning, pinResetScheduledLine } from "../pin/pinTexts";

/**
 * Counted from the draft's codeIssuedAt. It also limits how long a reloaded page can bring its
 * draft back, so both must use this one value.
 */
export const RECOVERY_CODE_TTL_MS = 15 * 60_000;
/** For a refusal that names no wait of its own. */
export const DEFAULT_RETRY_AFTER_SEC = 60;

export type RecoveryStep = "email" | "code" | "password";
export type RecoveryPinOutcome = "pin" | "newCode" | "password" | "pinGone" | "other";

export interface RecoveryPinView {
  waitSeconds: number;
  /** Set when the code will have expired before the PIN may be tried again. */
  restartLine: string | null;
  pendingLine: string | null;
  postponeLine: string | null;
  canForget: boolean;
}

/** The sign-in field also takes phone numbers and user names, which are of no use for a recovery. */
export function recoveryEmailPrefill(text: string): string {
  const trimmed = text.trim();
  // Exactly one @ with something on both sides and no inner space is enough: " a@b " gives "a@b",
  // while "+7900" and "a@b@c" give an empty field.
  return /^[^\s@]+@[^\s@]+$/.test(trimmed) ? trimmed : "";
}

export function isRecoveryFlowDead(error: unknown): boolean {
  return isApiError(error, ApiErrorCode.AuthHashInvalid);
}

export function recoveryNeedsNewCode(error: unknown): boolean {
  return isApiError(error, ApiErrorCode.CodeExpired) || isApiError(error, ApiErrorCode.CodeAttemptsExceeded);
}

/**
 * A pending reset still asks for the PIN. Null, which the draft holds until a code is verified,
 * does not.
 */
export function recoveryNeedsPin(pinState: AccountPinState | null): boolean {
  return pinState?.type === "accountPinSet" || pinState?.type === "accountPinResetPending";
}

/**
 * The PIN comes after the password, so without a chosen password the answer is the password screen
 * even when a PIN is set.
 */
export function recoveryNextStep(pinState: AccountPinState | null, passwordChosen: boolean) {
  return passwordChosen && recoveryNeedsPin(pinState) ? "RecoveryPin" : "RecoveryPassword";
}

export function recoveryErrorMessage(
  error: unknown,
  fallback: string,
  step: RecoveryStep,
): { title: string; message: string } {
  const title = t("common.error");
  // Worked out before the switch because several cases keep this text and change only the title.
  const message = extractApiError(error, fallback);
  switch (getErrorCode(error)) {
    case ApiErrorCode.InputInvalid:
      // The same code can refuse any input, so the hint about the e-mail address is right only on
      // the step that asks for it.
      return { title, message: step === "email" ? t("auth.recovery.emailInvalid") : message };
    case ApiErrorCode.UserNotFound:
      return { title, message: t("auth.recovery.accountNotFound") };
    case ApiErrorCode.FloodWait: {
      const seconds = getRetryAfter(error, DEFAULT_RETRY_AFTER_SEC);
      return { title: t("auth.tooManyRequestsTitle"), message: t("auth.waitAndResendCode", { seconds }) };
    }
    case ApiErrorCode.PasswordRecoveryLimitExceeded:
      return { title: t("auth.tooManyAttemptsTitle"), message };
    case ApiErrorCode.AccountIpBlocked:
    case ApiErrorCode.IpBlocked:
      return { title: t("auth.ipBlockedTitle"), message };
    default:
      return { title, message };
  }
}

export function recoveryPinOutcome(error: unknown): RecoveryPinOutcome {
  // The order matters: whatever has a PIN text stays on the PIN step, and only the rest is sorted
  // by what has to be entered anew.
  if (pinErrorText(error) !== null) return "pin";
  if (recoveryNeedsNewCode(error)) return "newCode";
  const code = getErrorCode(error);
  if (code === ApiErrorCode.PasswordTooShort || code === ApiErrorCode.PasswordTooLong) return "password";
  // If the PIN has been removed meanwhile, asking for it again would lead nowhere, so this has an
  // outcome of its own.
  return code === ApiErrorCode.AccountPinNotSet ? "pinGone" : "other";
}

export function recoveryPinView(
  pinState: AccountPinState | null,
  waitSeconds: number,
  codeIssuedAt: number,
  now = currentTime(),
): RecoveryPinView {
  const waitEndsAt = now + waitSeconds * 1000;
  // With a code issued at 0 and a time of 600,000 ms, a wait of 299 s ends at 899,000 ms, before
  // the limit of 900,000, and one of 300 s reaches it. Without the first condition, an expired
  // code would show the line even when there is no pause.
  const outlastsCode = waitSeconds > 0 && waitEndsAt >= codeIssuedAt + RECOVERY_CODE_TTL_MS;
  // A pending reset switches three things at once: both lines appear, and forgetting the PIN is no
  // longer offered.
  const isResetPending = pinState?.type === "accountPinResetPending";
  return {
    waitSeconds,
    restartLine: outlastsCode
      ? t("auth.recovery.pinWaitRestart", { time: formatUntil(waitEndsAt, now) })
      : null,
    pendingLine: isResetPending ? pinResetScheduledLine(pinState.resetAt, now) : null,
    postponeLine: isResetPending ? pinResetPostponeWarning() : null,
    canForget: !isResetPending,
  };
}
