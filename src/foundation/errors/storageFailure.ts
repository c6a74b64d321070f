import { nativeCodeOf } from "./errorMessage";

const DATABASE_CODES = /^SQLITE_(FULL|IOERR|CORRUPT|CANTOPEN|NOTADB)$/;
const PASSING_CODES = /^(SQLITE_(FULL|IOERR|BUSY|CANTOPEN|NOMEM)|(STORAGE|LOCKED)$)/;

/** The device's storage is full, busy or locked: the same step can succeed later, whatever its data. */
export function isStorageFailure(error: unknown): boolean {
  return error instanceof DOMException || PASSING_CODES.test(nativeCodeOf(error) ?? "");
}

/** The history can be neither read nor written, whatever was asked of it. */
export function isDatabaseFailure(error: unknown): boolean {
  return DATABASE_CODES.test(nativeCodeOf(error) ?? "");
}
