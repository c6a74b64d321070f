import { PlatformError } from "../../platform/nativeModule";
import { type TransferRequest, transfer } from "../../platform/transfers";

// The errors of these transfers carry no status, so the send queue tries again even after a 403.

/** A total of 0 is unknown. */
export type TransferProgress = (done: number, total: number) => void;

export type RegisterAbort = (abort: () => void) => void;

/** The limit is on silence and not on the whole transfer, or a large file would never get through. */
const PACE = { idleTimeoutMs: 60_000, progressEveryMs: 250 };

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

interface Download extends Pick<TransferRequest, "onProgress" | "maxBytes" | "isContinued"> {
  registerAbort?: RegisterAbort;
}

/**
 * What has arrived before a failure stays at the path. "REFUSED" may only mean that the address is used up, and the next
 * try has a new one.
 */
export async function fetchToFile(
  url: string,
  path: string,
  { registerAbort, ...limits }: Download,
): Promise<void> {
  const headers = { "Accept-Encoding": "identity" };
  const { done, cancel } = transfer({ method: "GET", url, headers, toPath: path, ...limits, ...PACE });
  registerAbort?.(cancel);
  const { status } = await done;
  // With 416 nothing was left to fetch: the line broke after the last byte.
  if (isSuccess(status) || (limits.isContinued && status === 416)) return;
  throw new PlatformError(status < 500 ? "REFUSED" : "NETWORK", `Download failed with status ${status}`);
}
