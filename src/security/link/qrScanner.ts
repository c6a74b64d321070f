/*
 * Reads one QR code through the native scanner and gives its text. `scanQr` first tries the way
 * that needs no camera permission, if the module offers it, and turns to the camera when that is
 * not offered or fails. A closed scanner gives null on either way, while a missing module, a
 * refused camera and a failed camera scan are thrown.
 */
import { t } from "../../foundation/i18n/translate";
import { isRecord } from "../../foundation/json";
import { requestPermission } from "../../media/permissions";
import { PlatformError } from "../../platform/nativeModule";
import { Permissions } from "../../platform/permissions";
import { QrScanner, type QrScannerModule } from "../../platform/qrScanner";

export const CAMERA_DENIED = "CAMERA_DENIED";

export const hasCode = (error: unknown, code: string): boolean => isRecord(error) && error.code === code;

export async function isQrScannerAvailable(): Promise<boolean> {
  const scanner = QrScanner.get();
  return scanner ? scanner.isAvailable().catch(() => false) : false;
}

/** Gives null when the user closes the scanner. */
export async function scanQr(): Promise<string | null> {
  const scanner = QrScanner.get();
  if (!scanner) throw new Error("QR_SCANNER_UNAVAILABLE");
  // A failed check counts as a need for the permission, so the camera way is taken.
  if (!(await scanner.needsCameraPermission().catch(() => true))) {
    try {
      // The `await` keeps a failure inside this `try`; a bare promise would reject past the
      // `catch` and skip the camera. A cancel arrives here as null, so no second scanner opens
      // after it.
      return await scan(scanner, false);
    } catch (error) {
      console.warn("[link] системный сканер не сработал, пробуем камеру:", error);
    }
  }
  await ensureCamera();
  return scan(scanner, true);
}

async function scan(scanner: QrScannerModule, cameraEnsured: boolean): Promise<string | null> {
  try {
    return await scanner.scan(
      { prompt: t("deviceLink.scanPrompt"), cancel: t("common.cancel") },
      cameraEnsured,
    );
  } catch (error) {
    if (hasCode(error, "CANCELLED")) return null;
    throw error;
  }
}

async function ensureCamera(): Promise<void> {
  const allows = (status: string) => status === "granted" || status === "limited";
  const status = await Permissions.check("CAMERA").catch(() => "denied");
  if (allows(status)) return;
  // A blocked permission throws at once, without a request.
  if (status === "blocked" || !allows(await requestPermission("CAMERA")))
    throw new PlatformError(CAMERA_DENIED, "Нет доступа к камере");
}
