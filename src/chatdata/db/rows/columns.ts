import { isRecord, parseJson } from "../../../foundation/json";
import type { SqlValue } from "../sql";

// Reading is tolerant: one damaged row must never keep a whole page from loading.

export type Column = SqlValue | undefined;

export function optionalText(column: Column): string | undefined {
  return column === null || column === undefined ? undefined : String(column);
}

export function text(column: Column): string {
  return optionalText(column) ?? "";
}

export function optionalNumber(column: Column): number | undefined {
  return typeof column === "number" ? column : undefined;
}

export function number(column: Column): number {
  return optionalNumber(column) ?? 0;
}

export function flag(column: Column): true | undefined {
  return column === 1 || undefined;
}

/** The JSON has no white space, because queries search for fragments of the stored text. */
export function jsonColumn(value: object | null | undefined): string | null {
  return value ? JSON.stringify(value) : null;
}

export function json(column: Column): unknown {
  return parseJson(optionalText(column));
}

/** The record was checked before it was stored, so any JSON object is accepted as it is. */
export function storedRecord<T extends object>(column: Column): T | undefined {
  const value = json(column);
  return isRecord(value) ? (value as T) : undefined;
}
