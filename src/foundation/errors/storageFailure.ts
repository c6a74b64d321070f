import { nativeCodeOf } from "./errorMessage";

const UNUSABLE_CODES = /^(SQLITE_(FULL|IOERR|CANTOPEN)|ENOSPC)$/;
const DAMAGED_CODES = /^SQLITE_(CORRUPT|NOTADB)$/;
const PASSING_CODES = /^(SQLITE_(FULL|IOERR|BUSY|CANTOPEN|NOMEM)|(STORAGE|LOCKED|ENOSPC)$)/;

/** The device's storage is full, busy or locked: the same step can succeed later, whatever its data. */
export function isStorageFailure(error: unknown): boolean {
  return error instanceof DOMException || PASSING_CODES.test(nativeCodeOf(error) ?? "");
}

/** The text that tells the user what helps when nothing can be kept, whatever was asked. */
export type StorageAdvice = "common.databaseFailed" | "common.databaseDamaged";

export function storageAdviceFor(error: unknown): StorageAdvice | undefined {
  const code = nativeCodeOf(error) ?? "";
  if (DAMAGED_CODES.test(code)) return "common.databaseDamaged";
  return UNUSABLE_CODES.test(code) ? "common.databaseFailed" : undefined;
}
