/*
 * Turns PIN states, waits and errors into lines for the screen. `accountPinLine` chooses by the
 * state's type and builds on the smaller functions, handing its server time down to them so that
 * one line uses one clock.
 */
import { extractApiError, isApiError } from "../../foundation/errors/apiError";
import { formatUntil } from "../../foundation/format/dates";
import { t } from "../../foundation/i18n/translate";
import { now as currentTime } from "../../platform/clock";
import { ApiErrorCode } from "../../wire/errors";
import type { AccountPinState, IsoTime } from "../../wire/records";
import { serverClock } from "../serverClock";
import { pinWaitSecondsFrom } from "./pinRules";

/** Null when the failure is not about the PIN. */
export function pinErrorText(error: unknown): string | null {
  // Null lets the caller treat other failures in its own way; the wrong-PIN text is the fallback
  // for both codes.
  const isPinError =
    isApiError(error, ApiErrorCode.AccountPinInvalid) || isApiError(error, ApiErrorCode.AccountPinRetryLater);
  return isPinError ? extractApiError(error, t("errors.ACCOUNT_PIN_INVALID")) : null;
}

export function pinWaitLine(seconds: number): string {
  if (seconds < 60) return t("pin.waitSeconds", { seconds });
  // Rounding up comes before the choice of unit: 3599 s is already 60 minutes and goes to the
  // hours line, so "60 minutes" never appears.
  const minutes = Math.ceil(seconds / 60);
  if (minutes < 60) return t("pin.waitMinutes", { minutes });
  return t("pin.waitHoursMinutes", { hours: Math.floor(minutes / 60), minutes: minutes % 60 });
}

/**
 * Called alone it goes by the device's clock, unlike `accountPinLine`.
 */
export function pinResetScheduledLine(resetAt: IsoTime, now = currentTime()): string {
  return t("pin.resetScheduled", { date: formatUntil(Date.parse(resetAt), now) });
}

export function pinResetPostponeWarning(): string {
  return t("pin.resetPostponeWarning");
}

function pinSetLine(waitSeconds: number): string {
  if (waitSeconds === 0) return t("security.pinSet");
  const line = pinWaitLine(waitSeconds);
  // The wait line is a sentence of its own, so its first letter is lowered to stand in the middle
  // of another line.
  return t("security.pinSetPause", { wait: line.charAt(0).toLowerCase() + line.slice(1) });
}

export function accountPinLine(state: AccountPinState | null, now = serverClock.now()): string {
  switch (state?.type) {
    case "accountPinNone":
      return t("security.pinNone");
    case "accountPinSet":
      return pinSetLine(pinWaitSecondsFrom(state.retryAt, now));
    case "accountPinResetPending":
      return `${pinResetScheduledLine(state.resetAt, now)}\n${pinResetPostponeWarning()}`;
    default:
      // Also covers null, the state before loading.
      return t("security.pinLoading");
  }
}
