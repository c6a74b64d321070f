import { nativeCodeOf } from "./errorMessage";

const UNUSABLE_CODES = /^(SQLITE_(FULL|IOERR|CORRUPT|CANTOPEN|NOTADB)|ENOSPC)$/;
const PASSING_CODES = /^(SQLITE_(FULL|IOERR|BUSY|CANTOPEN|NOMEM)|(STORAGE|LOCKED|ENOSPC)$)/;

/** The device's storage is full, busy or locked: the same step can succeed later, whatever its data. */
export function isStorageFailure(error: unknown): boolean {
  return error instanceof DOMException || PASSING_CODES.test(nativeCodeOf(error) ?? "");
}

/** Nothing can be kept, whatever was asked: the user has to free some space, or to change the window. */
export function isStorageUnusable(error: unknown): boolean {
  return UNUSABLE_CODES.test(nativeCodeOf(error) ?? "");
}
