/*
 * Chooses the stage of the app from the user and the device role, and narrows untyped values to
 * the known roles and session end reasons. A value outside the two lists becomes null, so callers
 * deal with one empty case instead of unknown strings.
 */
import { t } from "../../foundation/i18n/translate";
import type { DeviceRole } from "../../wire/records";

/**
 * `stageFor` never gives "pinSetup": the navigator shows that stage instead of "main" while a PIN is
 * required.
 */
export type AppStage = "auth" | "pending" | "pinSetup" | "main";

const DEVICE_ROLES = ["primary", "linked", "pending"] as const;
const SESSION_END_REASONS = ["replaced", "superseded", "denied", "primary_gone", "account_deleted"] as const;

/**
 * The type follows the list, so a reason added there needs a text in SESSION_END_TEXTS too.
 */
export type SessionEndReason = (typeof SESSION_END_REASONS)[number];

const SESSION_END_TEXTS = {
  replaced: "primarySwitch.endedReplaced",
  superseded: "primarySwitch.endedSuperseded",
  denied: "primarySwitch.endedDenied",
  primary_gone: "primarySwitch.endedPrimaryGone",
  account_deleted: "primarySwitch.endedAccountDeleted",
} as const;

export function stageFor(user: { id: string } | null, deviceRole: DeviceRole | null): AppStage {
  if (!user) return "auth";
  // A role of null does not hold the user back; it leads to "main" like the primary and linked
  // ones.
  return deviceRole === "pending" ? "pending" : "main";
}

export function deviceRoleOf(value: unknown): DeviceRole | null {
  return DEVICE_ROLES.find((role) => role === value) ?? null;
}

export function sessionEndReasonOf(value: unknown): SessionEndReason | null {
  return SESSION_END_REASONS.find((reason) => reason === value) ?? null;
}

export function sessionEndedText(reason: SessionEndReason | null): string | null {
  return reason && t(SESSION_END_TEXTS[reason]);
}

export function myRoleFrom(
  devices: readonly { isCurrent: boolean; role: string }[],
  loaded: boolean,
): DeviceRole | "unknown" {
  if (!loaded) return "unknown";
  // A loaded list without a current device, or with an unlisted role for it, also gives "unknown".
  return deviceRoleOf(devices.find((device) => device.isCurrent)?.role) ?? "unknown";
}
