import { scriptedScans } from "../internal/qr/scans";

export const qrControls = {
  /** In Node a scan for which nothing was prepared is cancelled. */
  qr: {
    scan(text: string | "cancel"): void {
      scriptedScans.push(text === "cancel" ? undefined : text);
    },
  },
};

export function resetQr(): void {
  scriptedScans.length = 0;
}
