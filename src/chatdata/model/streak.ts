/*
 * Turns a streak of unknown shape into a checked record, and compares two such records field by
 * field. Bad required fields reject the whole record, while bad optional ones are meant to cost
 * only themselves.
 */
import { isFiniteNumber, isString, optional, withoutAbsent } from "../../content/envelope/members";
import { isRecord, parseJson } from "../../foundation/json";
import { parseIsoTime } from "./serverTimes";

export interface Streak {
  style: string;
  length: number;
  best: number;
  /** ISO 8601. */
  anchorAt?: string;
  lastPeriod?: number;
  halfDayBy?: string;
  halfDayPeriod?: number;
}

/**
 * `satisfies` rejects a wrong name here, but not a missing one: a field left out would go
 * unnoticed by `sameStreak`.
 */
const STREAK_FIELDS = [
  "style",
  "length",
  "best",
  "anchorAt",
  "lastPeriod",
  "halfDayBy",
  "halfDayPeriod",
] as const satisfies readonly (keyof Streak)[];

/** Reads the server's record or its JSON text. */
export function parseStreak(value: unknown): Streak | undefined {
  const raw = isString(value) ? parseJson(value) : value;
  if (!isRecord(raw)) return undefined;
  const { style, length, anchorAt } = raw;
  if (!isString(style) || !isFiniteNumber(length)) return undefined;
  // A record with length 5 and no `best` gets 5 for both. An `anchorAt` that does not parse as a
  // time is left out.
  return withoutAbsent({
    style,
    length,
    best: optional(raw.best, isFiniteNumber) ?? length,
    anchorAt: isString(anchorAt) && parseIsoTime(anchorAt) !== undefined ? anchorAt : undefined,
    lastPeriod: optional(raw.lastPeriod, isFiniteNumber),
    halfDayBy: optional(raw.halfDayBy, isString),
    halfDayPeriod: optional(raw.halfDayPeriod, isFiniteNumber),
  });
}

export function sameStreak(a: Streak | undefined, b: Streak | undefined): boolean {
  // When either is undefined, they are equal only if both are.
  return a && b ? STREAK_FIELDS.every((field) => a[field] === b[field]) : a === b;
}
