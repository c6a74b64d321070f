import { PlatformError } from "../nativeModule";

export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** Gives a failure of the browser or of a library its code; one that has a code keeps it. */
export function toPlatformError(error: unknown, code: string): PlatformError {
  return error instanceof PlatformError ? error : new PlatformError(code, messageOf(error));
}
