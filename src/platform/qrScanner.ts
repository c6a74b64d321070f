import { defineNativeModule } from "./internal/nativeModules";
import { type ScannerWords, scriptedScans } from "./internal/qr/scans";
import { isNode } from "./internal/runtime";
import { PlatformError } from "./nativeModule";

export interface QrScannerModule {
  isAvailable(): Promise<boolean>;
  needsCameraPermission(): Promise<boolean>;
  /** Fails with the code "CANCELLED" when the user closes the scanner. */
  scan(words: ScannerWords, cameraEnsured: boolean): Promise<string>;
}

export const QrScanner = defineNativeModule<QrScannerModule>("QrScanner", {
  // A browser gives a camera only to a page with a secure address.
  isAvailable: async () => isNode || navigator.mediaDevices !== undefined,
  needsCameraPermission: async () => true,
  async scan(words) {
    const isScripted = isNode || scriptedScans.length > 0;
    const text = isScripted
      ? scriptedScans.shift()
      : await (await import("./internal/qr/ScannerPage")).showScannerPage(words);
    if (text === undefined) throw new PlatformError("CANCELLED", "The scanner was closed.");
    return text;
  },
});
