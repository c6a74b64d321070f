import { nativeCodeOf } from "./errorMessage";

const PASSING_CODES = /^(SQLITE_(FULL|IOERR|BUSY|CANTOPEN|NOMEM)|LOCKED$)/;

/** The device's storage is full, busy or locked: the same step can succeed later, whatever its data. */
export function isStorageFailure(error: unknown): boolean {
  return error instanceof DOMException || PASSING_CODES.test(nativeCodeOf(error) ?? "");
}
