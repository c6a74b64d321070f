/*
 * Turns build values into switches, such as the one for the diagnostics menu.
 */
import { buildValue } from "../../../platform/buildValues";

export function isBuildFlagOn(value: string | undefined): boolean {
  // " 1 " is on; "true", "0" and undefined are off.
  return value?.trim() === "1";
}

export function diagnosticsMenuEnabled(): boolean {
  return isBuildFlagOn(buildValue("DIAGNOSTICS_MENU"));
}
