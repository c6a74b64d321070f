/** The cases that do not come right yet, each with what is wrong. */
export const KNOWN: Record<string, string> = {};
