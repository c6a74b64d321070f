/*
 * Reduces the platform's permission statuses to one answer about location access, and prompts only
 * where a prompt can still change that answer. The plain check and the asking variant fold their
 * statuses by the same rule, so their results can be compared.
 */
import { Linking } from "../../foundation/trackedToolkit";
import { requestPermission, requestPermissions } from "../../media/permissions";
import { os } from "../../platform/device";
import { type Permission, type PermissionStatus, Permissions } from "../../platform/permissions";

/** One that is "denied" can still be asked for. */
export type LocationPermission = "granted" | "denied" | "blocked";

/** On Android either of the two will do. */
const foregroundPermissions = (): Permission[] =>
  os === "ios" ? ["LOCATION_WHEN_IN_USE"] : ["ACCESS_FINE_LOCATION", "ACCESS_COARSE_LOCATION"];

/**
 * One grant is enough, while a block counts only when it covers the whole list: fine "blocked"
 * with coarse "denied" gives "denied", so asking is still worthwhile.
 */
function together(statuses: readonly PermissionStatus[]): LocationPermission {
  if (statuses.some((status) => status === "granted" || status === "limited")) return "granted";
  return statuses.every((status) => status === "blocked") ? "blocked" : "denied";
}

/** Never prompts. */
export async function checkForegroundLocation(): Promise<LocationPermission> {
  return together(
    await Promise.all(foregroundPermissions().map((permission) => Permissions.check(permission))),
  );
}

export async function ensureForegroundLocation(): Promise<LocationPermission> {
  const known = await checkForegroundLocation();
  return known === "denied"
    ? together(Object.values(await requestPermissions(foregroundPermissions())))
    : known;
}

export async function ensureBackgroundLocationIos(): Promise<boolean> {
  // Anywhere but on iOS this answers true without a request.
  return os !== "ios" || (await requestPermission("LOCATION_ALWAYS")) === "granted";
}

export const openLocationSettings = () => Linking.openSettings();
