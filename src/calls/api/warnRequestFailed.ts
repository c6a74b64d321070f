import { getStatus } from "../../foundation/errors/apiError";
import { errorMessageOf } from "../../foundation/errors/errorMessage";

/** Logs the status and the message only: the whole error holds the request, with its token. */
export function warnRequestFailed(warning: string, error: unknown): void {
  console.warn(warning, getStatus(error) ?? "", errorMessageOf(error));
}
