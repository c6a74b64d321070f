import { PlatformError } from "../nativeModule";

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** Gives a failure of the browser or of a library its code; one that has a code keeps it. */
export function toPlatformError(error: unknown, code: string): PlatformError {
  if (error instanceof PlatformError) return error;
  const isFull = error instanceof DOMException && error.name === "QuotaExceededError";
  return new PlatformError(isFull ? "ENOSPC" : code, messageOf(error));
}
