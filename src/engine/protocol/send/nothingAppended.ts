import { toText } from "../../../foundation/toText";

// The error's text does not say whether a row was stored: "чат не запущен" also comes after the row exists. The
// mark is kept beside the error, so that its class, code and message reach the caller unchanged.
const marked = new WeakSet<object>();

/** True when a send failed before its first row was stored: the text exists nowhere but with the caller. */
export function isNothingAppended(error: unknown): boolean {
  return error instanceof Error && marked.has(error);
}

/** Runs the steps of a send up to and including the write of its first row, and marks their failure. */
export async function beforeFirstRow<T>(steps: () => Promise<T>): Promise<T> {
  try {
    return await steps();
  } catch (cause) {
    const error = cause instanceof Error ? cause : new Error(toText(cause), { cause });
    marked.add(error);
    throw error;
  }
}
