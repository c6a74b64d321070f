/*
 * Turns the progress of an upload, and the error that ended it, into one line of `key=value` parts
 * for the reports.
 */
import { errorBodyOf, errorStatusOf } from "../../foundation/errors/errorBody";

const MAX_MESSAGE_LENGTH = 200;

export interface SyncProgress {
  stage: "read" | "import" | "confirm";
  /** The count of distinct numbers. */
  entries?: number;
  /** Counted from 1. */
  batch?: number;
  batches?: number;
}

export function describeSyncProgress({ stage, entries, batch, batches }: SyncProgress): string {
  return line(
    `stage=${stage}`,
    entries !== undefined && `entries=${entries}`,
    batch !== undefined && batches !== undefined && `batch=${batch}/${batches}`,
  );
}

export function describeSyncFailure(progress: SyncProgress, error: unknown): string {
  const code = errorBodyOf(error)?.error;
  // A thrown string serves as its own message; other values that are not errors leave the `err`
  // part out.
  const message = error instanceof Error ? error.message : error;
  return line(
    describeSyncProgress(progress),
    `http=${errorStatusOf(error) ?? "none"}`,
    code && `code=${code}`,
    typeof message === "string" && message && `err=${message.slice(0, MAX_MESSAGE_LENGTH)}`,
  );
}

/**
 * Drops parts that are false, undefined or empty: 250 entries at batch 2 of 3 give `stage=import
 * entries=250 batch=2/3`.
 */
function line(...parts: (string | false | undefined)[]): string {
  return parts.filter(Boolean).join(" ");
}
