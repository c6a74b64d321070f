export type SqlValue = number | string | null;

/**
 * "awaited" and "posted" statements belong to a transaction. Nobody waits for the answer to a posted one, so
 * the engine itself rolls back when it fails.
 */
export type StatementRole = "alone" | "awaited" | "posted";

export type Request =
  | { kind: "start" }
  | { kind: "open"; file: string; key: string }
  | { kind: "execute"; handle: number; sql: string; params: readonly SqlValue[]; role: StatementRole }
  | { kind: "rollback"; handle: number }
  | { kind: "close"; handle: number }
  | { kind: "delete"; file: string };

/** The rows travel as one flat list, which crosses to the page much faster than an object each. */
export interface Table {
  columns: readonly string[];
  values: SqlValue[];
  rowsAffected: number;
}

export interface Results {
  start: undefined;
  open: number;
  execute: Table;
  rollback: undefined;
  close: undefined;
  delete: undefined;
}

export interface Failure {
  code: string;
  message: string;
}

export type Answer = { result: Results[keyof Results] } | { failure: Failure };

/** Carries requests to the engine. They are served in the order in which they were sent. */
export type Channel = (request: Request) => Promise<Answer>;
