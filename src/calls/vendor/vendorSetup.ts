// Some phone makers stop apps in the background, so that no call rings. This folder leads the user to their settings.

import { quietly } from "../../foundation/async/quietly";
import { now as currentTime } from "../../platform/clock";
import { manufacturer, os } from "../../platform/device";
import { getItem, setItem } from "../../platform/keyValueStore";
import { VendorPermissions } from "../../platform/vendorPermissions";

export type VendorKind = "miui" | "emui" | "coloros" | "vivo" | "samsung";

/** "vendor": the maker's own screen opened. "list": the system's list of battery optimisation did. */
export type OpenerResult = string;

const KIND_BY_MAKER = new Map<string, VendorKind>([
  ["xiaomi", "miui"],
  ["redmi", "miui"],
  ["poco", "miui"],
  ["huawei", "emui"],
  ["honor", "emui"],
  ["oppo", "coloros"],
  ["realme", "coloros"],
  ["oneplus", "coloros"],
  ["vivo", "vivo"],
  ["iqoo", "vivo"],
  ["samsung", "samsung"],
]);

const PROMPTED_AT_KEY = "vendorPermissionsPromptAt_v1";
/**
 * Seven days, 604,800,000 ms, the unit in which `shouldPromptVendorSetup` compares the stored time
 * with the present.
 */
export const PROMPT_SNOOZE_MS = 7 * 24 * 60 * 60 * 1000;

/**
 * Asked anew at every call. Off Android it gives null, which leads the functions below to their
 * fallback: undefined, false or "none".
 */
const nativeModule = () => (os === "android" ? VendorPermissions.get() : null);

/**
 * The map's keys are lower case, so " Xiaomi " is first turned into "xiaomi" and yields "miui". An
 * unlisted or empty name yields undefined.
 */
export function vendorKindOf(name: string): VendorKind | undefined {
  return KIND_BY_MAKER.get(name.trim().toLowerCase());
}

export function isAggressiveVendor(name: string): boolean {
  return vendorKindOf(name) !== undefined;
}

/**
 * An absent name becomes "", which is no key of the map, so an unknown maker counts as one that
 * needs no setup.
 */
const makerName = async () => (await quietly(manufacturer())) ?? "";

export async function getVendorKind(): Promise<VendorKind | undefined> {
  return nativeModule() ? vendorKindOf(await makerName()) : undefined;
}

export async function isVendorSetupRelevant(): Promise<boolean> {
  return nativeModule() !== null && isAggressiveVendor(await makerName());
}

export async function shouldPromptVendorSetup(now = currentTime()): Promise<boolean> {
  if (!(await isVendorSetupRelevant())) return false;
  // `Number` turns null into 0 and undefined or broken text into NaN. The next line takes these
  // for "never prompted" and allows the prompt; a valid time blocks it until exactly seven days
  // have passed.
  const promptedAt = Number(await quietly(getItem(PROMPTED_AT_KEY)));
  return !Number.isFinite(promptedAt) || promptedAt <= 0 || now - promptedAt >= PROMPT_SNOOZE_MS;
}

/**
 * `shouldPromptVendorSetup` records nothing itself, so the snooze starts only when this is called.
 */
export async function markVendorPromptShown(now = currentTime()): Promise<void> {
  await quietly(setItem(PROMPTED_AT_KEY, String(now)));
}

export async function isIgnoringBatteryOptimizations(): Promise<boolean> {
  return nativeModule()?.isIgnoringBatteryOptimizations() ?? false;
}

/**
 * Besides the two documented results, this and the openers below give "none" where there is no
 * native module. A rejection from the module still reaches the caller.
 */
export async function requestIgnoreBatteryOptimizations(): Promise<OpenerResult> {
  return nativeModule()?.requestIgnoreBatteryOptimizations() ?? "none";
}

export async function openAutostartSettings(): Promise<OpenerResult> {
  return nativeModule()?.openAutostartSettings() ?? "none";
}

export async function openBackgroundPopupSettings(): Promise<OpenerResult> {
  return nativeModule()?.openBackgroundPopupSettings() ?? "none";
}

export async function openAppLaunchSettings(): Promise<OpenerResult> {
  return nativeModule()?.openAppLaunchSettings() ?? "none";
}

export async function openVendorBackgroundSettings(kind: VendorKind): Promise<OpenerResult> {
  return nativeModule()?.openVendorBackgroundSettings(kind) ?? "none";
}
