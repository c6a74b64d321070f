/*
 * Opens the app's page in a store. A given address is used only if its scheme passes the check. On
 * Android the native bridge, when there is one, gets the checked address or null; otherwise the
 * address is opened as a link, and only iOS can fall back to one built from the app's id.
 */
import { Linking } from "../../foundation/trackedToolkit";
import { buildValue } from "../../platform/buildValues";
import { os } from "../../platform/device";
import { StoreBridge } from "../../platform/storeBridge";

/** The address comes from the server, and must not be able to start just any app on the phone. */
export function isSafeStoreUrl(url: string, platform = os): boolean {
  const scheme = /^([a-z][a-z0-9+.-]*):/i.exec(url.trim())?.[1]?.toLowerCase();
  return scheme === "https" || (platform === "ios" && scheme === "itms-apps");
}

export function appStoreFallbackUrl(id = buildValue("APP_STORE_ID") ?? ""): string | undefined {
  const digits = id.trim();
  return /^\d+$/.test(digits) ? `itms-apps://apps.apple.com/app/id${digits}` : undefined;
}

export async function openStorePage(url?: string): Promise<void> {
  const safeUrl = url && isSafeStoreUrl(url) ? url.trim() : undefined;
  const bridge = os === "android" ? StoreBridge.get() : null;
  if (bridge) return bridge.openStorePage(safeUrl ?? null);

  const target = safeUrl ?? (os === "ios" ? appStoreFallbackUrl() : undefined);
  if (!target) throw new Error("STORE_UNAVAILABLE");
  await Linking.openURL(target);
}
