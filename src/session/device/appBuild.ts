/*
 * Tells which store, version and build the app runs as, with fallbacks for unknown values.
 */
import { appVersion, buildNumber, os } from "../../platform/device";
import { StoreBridge } from "../../platform/storeBridge";

const ANDROID_STORES = ["direct", "rustore", "googleplay"] as const;

export type AppStore = "appstore" | (typeof ANDROID_STORES)[number];

export function getAppStore(): AppStore {
  if (os === "ios") return "appstore";
  const installedFrom = StoreBridge.get()?.store;
  // A store name that is not in the list, or a missing bridge, counts as "direct".
  return ANDROID_STORES.find((store) => store === installedFrom) ?? "direct";
}

export function getAppVersionName(): string {
  return appVersion();
}

export function getAppBuild(): number {
  const build = Number(buildNumber());
  // A build of 0 is below every positive limit.
  return Number.isFinite(build) ? build : 0;
}
