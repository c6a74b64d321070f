import { PlatformError } from "../../platform/nativeModule";
import { transfer } from "../../platform/transfers";
import { removeTemp } from "../mediaFiles";

// The errors of these transfers carry no status, so the send queue tries again even after a 403.

/** A total of 0 is unknown. */
export type TransferProgress = (done: number, total: number) => void;

export type RegisterAbort = (abort: () => void) => void;

/** The limit is on silence and not on the whole transfer, or a large file would never get through. */
export const PACE = { idleTimeoutMs: 60_000, progressEveryMs: 250 };

const isSuccess = (status: number) => status >= 200 && status < 300;

export function fractionOf(done: number, total: number): number {
  return total > 0 ? done / total : 0;
}

export async function putEncrypted(
  url: string,
  path: string,
  onProgress?: TransferProgress,
  registerAbort?: RegisterAbort,
): Promise<void> {
  const headers = { "Content-Type": "application/octet-stream" };
  const { done, cancel } = transfer({ method: "PUT", url, headers, fromPath: path, onProgress, ...PACE });
  registerAbort?.(cancel);
  const { status } = await done;
  if (!isSuccess(status)) throw new Error(`Upload failed with status ${status}`);
}

/** An answer of more than `maxBytes` is cut off and fails. */
export async function fetchToFile(
  url: string,
  path: string,
  onProgress?: TransferProgress,
  maxBytes?: number,
  registerAbort?: RegisterAbort,
): Promise<void> {
  const headers = { "Accept-Encoding": "identity" };
  const request = { url, headers, toPath: path, maxBytes, onProgress, ...PACE };
  const { done, cancel } = transfer({ method: "GET", ...request });
  registerAbort?.(cancel);
  const { status } = await done;
  if (isSuccess(status)) return;
  await removeTemp(path);
  throw new PlatformError("NETWORK", `Download failed with status ${status}`);
}
