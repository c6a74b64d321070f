export type AnalyticsCall =
  | { method: "activate"; apiKey: string }
  | { method: "reportEvent"; name: string; attributes?: Record<string, unknown> }
  | { method: "reportError"; tag: string; message: string; error?: Error }
  | { method: "reportUnhandledException"; error: Error }
  | { method: "setUserProfileID"; id: string | null };

export const analyticsCalls: AnalyticsCall[] = [];
export const diagnosticLines: string[] = [];

/** A page may stay open for weeks. */
const MAX_RECORDED = 2000;

/** Adds to a list that only tests read, and drops its oldest entries. */
export function record<T>(list: T[], entries: readonly T[]): void {
  list.push(...entries);
  list.splice(0, list.length - MAX_RECORDED);
}
