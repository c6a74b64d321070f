/*
 * Judges a new password by length, size and repetition, and returns the first problem found or
 * undefined.
 */
import { utf8Length } from "../../foundation/utf8Length";
import { PASSWORD_MAX_BYTES, PASSWORD_MIN_LENGTH } from "../../wire/constants";

export const MIN_PASSWORD_LENGTH = PASSWORD_MIN_LENGTH;
export const MAX_PASSWORD_BYTES = PASSWORD_MAX_BYTES;

export type PasswordProblem = "tooShort" | "tooLong" | "mismatch";

export function checkNewPassword(password: string, repeat?: string): PasswordProblem | undefined {
  if (password.length < MIN_PASSWORD_LENGTH) return "tooShort";
  // Bytes are counted apart from characters, since a Cyrillic letter takes two in UTF-8.
  if (utf8Length(password) > MAX_PASSWORD_BYTES) return "tooLong";
  return repeat === undefined || repeat === password ? undefined : "mismatch";
}
