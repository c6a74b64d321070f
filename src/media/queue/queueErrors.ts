import { ApiErrorCode, getRetryAfter, getStatus } from "../../foundation/errors/apiError";
import { errorCodeOf } from "../../foundation/errors/errorBody";
import { MediaTooLargeError } from "../limits";

/** A step throws this to fail its row without another attempt. */
export class QueueFatalError extends Error {
  override readonly name = "QueueFatalError";

  constructor(readonly code: string) {
    super(code);
  }
}

/** What no later attempt could decode either. */
export const UNDECODABLE: readonly string[] = ["BAD_IMAGE", "BAD_VIDEO"];

/** The last is a decoder that hangs: only the user may ask for that again. */
export const UNPREPARABLE: readonly string[] = [...UNDECODABLE, "SILENT"];

/** The commit throws this for a message that has lost its descriptor, and the file is uploaded again. */
export class QueueRewindError extends Error {
  override readonly name = "QueueRewindError";

  constructor() {
    super("MEDIA_META_REWIND");
  }
}

export type ErrorClass =
  | { kind: "fatal"; code: string }
  | { kind: "flood"; retryAfterMs: number }
  | { kind: "transient"; code: string };

const FLOOD_DEFAULT_SECONDS = 60;

const FATAL_CODES: readonly string[] = [
  "CHAT_MEDIA_TOO_LARGE",
  "CHAT_MEDIA_QUOTA_EXCEEDED",
  "CHAT_NOT_FOUND",
  "CHAT_NOT_PARTICIPANT",
  "CONTACT_NOT_FOUND",
  "INPUT_INVALID",
];

/** These two say "later", not "never". */
const PATIENT_STATUSES = [408, 429];

export function classifyError(error: unknown): ErrorClass {
  if (error instanceof QueueFatalError) return { kind: "fatal", code: error.code };
  if (error instanceof MediaTooLargeError) return { kind: "fatal", code: ApiErrorCode.ChatMediaTooLarge };

  const code = errorCodeOf(error);
  if (code === ApiErrorCode.FloodWait) {
    return { kind: "flood", retryAfterMs: 1000 * getRetryAfter(error, FLOOD_DEFAULT_SECONDS) };
  }
  if (code && FATAL_CODES.includes(code)) return { kind: "fatal", code };

  const status = getStatus(error) ?? 0;
  if (status >= 500) return { kind: "transient", code: `HTTP_${status}` };
  if (status >= 400 && !PATIENT_STATUSES.includes(status))
    return { kind: "fatal", code: code ?? `HTTP_${status}` };
  return { kind: "transient", code: code ?? "NETWORK" };
}
