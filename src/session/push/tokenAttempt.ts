import { errorMessageOf, nativeCodeOf } from "../../foundation/errors/errorMessage";

/** The reasons go to the server, where support reads why a phone cannot be called. */
export interface TokenAttempt {
  token: string | null;
  reason: string;
}

export function failureReason(error: unknown): string {
  return `ошибка:${nativeCodeOf(error) || errorMessageOf(error ?? "") || "unknown"}`;
}
