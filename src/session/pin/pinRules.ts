/*
 * Holds the decisions about the account PIN: what a valid one is, how long entry is paused, which
 * actions are open and whether setup is demanded or offered. Pauses are measured by the server's
 * clock, but the postponed offer by the device's. A null state means that it is not known yet.
 */
import { getRetryAfter } from "../../foundation/errors/apiError";
import { secondsUntil } from "../../foundation/format/secondsUntil";
import { t } from "../../foundation/i18n/translate";
import { now as currentTime } from "../../platform/clock";
import type { AccountPinState, DeviceRole, IsoTime } from "../../wire/records";
import { serverClock } from "../serverClock";

export const PIN_LENGTH = 4;
export const PIN_OFFER_POSTPONE_MS = 7 * 24 * 3_600_000;

export type AccountPinAction = "set" | "change" | "remove" | "forgot" | "cancelReset";
export type PinSetupStage = "none" | "required" | "offer";
export type CredentialsAccess = { state: "available" } | { state: "locked"; reason: string };

export function isValidPin(text: string): boolean {
  // The length is counted in UTF-16 units, which equals digits here because the pattern admits
  // only 0-9.
  return text.length === PIN_LENGTH && /^[0-9]+$/.test(text);
}

/** By the server's clock, like the `retryAt` that the server itself names. */
export function pinPauseFromError(error: unknown, now = serverClock.now()): IsoTime | null {
  // An error that names no wait yields 0 and so no pause; 30 s at `now` 0 yields the ISO time for
  // 30,000 ms.
  const seconds = getRetryAfter(error, 0);
  return seconds > 0 ? new Date(now + seconds * 1000).toISOString() : null;
}

export function pinRetryAtFromState(state: AccountPinState | null): IsoTime | null {
  return state?.type === "accountPinSet" ? (state.retryAt ?? null) : null;
}

export function pinWaitSecondsFrom(retryAt: IsoTime | null | undefined, now = serverClock.now()): number {
  // A missing or unreadable time becomes 0, the start of 1970, instead of spreading NaN into the
  // result.
  return secondsUntil(Date.parse(retryAt ?? "") || 0, now);
}

export function accountPinActions(state: AccountPinState | null): AccountPinAction[] {
  switch (state?.type) {
    case "accountPinNone":
      return ["set"];
    case "accountPinSet":
      return ["change", "remove", "forgot"];
    case "accountPinResetPending":
      return ["cancelReset", "change", "remove"];
    default:
      return [];
  }
}

export function pinNeedsCurrent(state: AccountPinState | null): boolean {
  // A PIN whose reset is pending still counts as set; an unknown state does not.
  return state !== null && state.type !== "accountPinNone";
}

export function canManagePin(deviceRole: DeviceRole | null, linked: boolean): boolean {
  // An unknown role is let through, but "pending" is not.
  return !linked && (deviceRole === "primary" || deviceRole === null);
}

export function isPinOfferPostponed(postponedAt: number | null | undefined, now = currentTime()): boolean {
  // A postponement dated in the future, as after the clock was set back, does not count. One made
  // at 0 holds until just before 604,800,000 ms.
  return typeof postponedAt === "number" && postponedAt <= now && now - postponedAt < PIN_OFFER_POSTPONE_MS;
}

/** The account that store reviewers share must stay open to all of them. */
export function credentialsAccess(userRole: string | undefined): CredentialsAccess {
  return userRole === "Review"
    ? { state: "locked", reason: t("security.managedByAdmin") }
    : { state: "available" };
}

/**
 * A PIN that the server requires is asked for at once; a mere offer waits until the PIN's state and the
 * device's role are known.
 */
export function pinSetupStage(
  user: { role: string; pinRequired: boolean } | null,
  deviceRole: DeviceRole | null,
  state: AccountPinState | null,
  postponed: boolean,
): PinSetupStage {
  // A null role passes, so a required PIN can be demanded before the role is known.
  if (!user || deviceRole === "pending" || deviceRole === "linked") return "none";
  if (credentialsAccess(user.role).state === "locked" || pinNeedsCurrent(state)) return "none";
  if (user.pinRequired) return "required";
  // Past the checks above, a non-null state can only be "accountPinNone".
  return state && deviceRole === "primary" && !postponed ? "offer" : "none";
}
