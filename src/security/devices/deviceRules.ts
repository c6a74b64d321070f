/*
 * Turns a device record into the texts and permissions that the devices screen and its dialogs
 * use. The functions keep no state.
 */
import { formatWhen } from "../../foundation/format/dates";
import { t } from "../../foundation/i18n/translate";
import { myRoleFrom } from "../../session/account/stage";
import type { DeviceAuthorization } from "../../wire/account";
import { plainName } from "../../wire/names";
import { kindName } from "../link/texts";

export const canLinkDevices = (devices: readonly DeviceAuthorization[], loaded: boolean): boolean =>
  myRoleFrom(devices, loaded) === "primary";

export const deviceNameOf = ({ deviceName, platform }: DeviceAuthorization): string =>
  plainName(deviceName) || platform;

/**
 * Empty parts drop out together with their separator: without a provider, version 2.1 on Android
 * reads "Android · v2.1".
 */
export function deviceFactsLine({ platform, provider, appVersion }: DeviceAuthorization): string {
  return [platform, provider, appVersion && `v${appVersion}`].filter(Boolean).join(" · ");
}

export function lastSeenLine({ lastSeenAt }: DeviceAuthorization): string {
  // A date that cannot be parsed is shown as it came.
  const time = Date.parse(lastSeenAt);
  return t("devices.lastSeen", { when: Number.isNaN(time) ? lastSeenAt : formatWhen(time) });
}

/**
 * With the primary phone, its linked devices are signed out too, so none of them ends it. A waiting phone is judged by
 * the primary one alone.
 */
export const canEndSession = ({ role }: DeviceAuthorization, isLinked: boolean): boolean =>
  !isLinked || role === "linked";

/**
 * This device is checked first, so a linked tablet looking at itself reads "logout" and not
 * "unlink".
 */
export function deviceActionLabel({ isCurrent, role }: DeviceAuthorization): string {
  if (isCurrent) return t("devices.logout");
  return t(role === "linked" ? "devices.unlink" : "devices.terminate");
}

/**
 * A missing kind counts as a tablet. A role outside these three gets no badge.
 */
export function deviceRoleBadge({ role, kind = "tablet" }: DeviceAuthorization): string | null {
  if (role === "primary") return t("devices.primary");
  if (role === "pending") return t("devices.pending");
  return role === "linked" ? t("devices.linked", { kind: kindName(kind) }) : null;
}
