import { defineNativeModule } from "./internal/nativeModules";

/** The background settings of phone makers. Missing here: a browser has none. */
export const VendorPermissions = defineNativeModule<{
  isIgnoringBatteryOptimizations(): Promise<boolean>;
  requestIgnoreBatteryOptimizations(): Promise<string>;
  openAutostartSettings(): Promise<string>;
  openBackgroundPopupSettings(): Promise<string>;
  openAppLaunchSettings(): Promise<string>;
  openVendorBackgroundSettings(kind: string): Promise<string>;
}>("VendorPermissions", null);
