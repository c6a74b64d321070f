import { REFERENCE_MAX_LENGTH } from "../../wire/constants";
import { plainName } from "../../wire/names";

export function isString(value: unknown): value is string {
  return typeof value === "string";
}

export function isFilledString(value: unknown): value is string {
  return isString(value) && value !== "";
}

/** Names something that the phone may not have, such as a message, and so is kept without anybody seeing it. */
export function isReference(value: unknown): value is string {
  return isString(value) && value.length <= REFERENCE_MAX_LENGTH;
}

/** JSON has no word for infinity, but "1e999" reads as one. */
export function isNumber(value: unknown): value is number {
  return typeof value === "number";
}

export function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

export function isIndex(value: unknown): value is number {
  return isNumber(value) && Number.isInteger(value) && value >= 0;
}

export function isList(value: unknown): value is unknown[] {
  return Array.isArray(value);
}

export function matches(value: unknown, pattern: RegExp): value is string {
  return isString(value) && pattern.test(value);
}

/** An optional member that fails its rule is dropped; it never rejects its record. */
export function optional<Value>(value: unknown, rule: (value: unknown) => value is Value): Value | undefined {
  return rule(value) ? value : undefined;
}

/** A name or an address from somebody else, or undefined when nothing of it can be shown. */
export function optionalName(value: unknown): string | undefined {
  return (isString(value) && plainName(value)) || undefined;
}

/**
 * The record without the members that have no value, so that absent means not there. It is a copy, because
 * `delete` turns an object into a slow one for good.
 */
export function withoutAbsent<Members extends object>(record: Members): Members {
  const present: Partial<Members> = {};
  for (const name in record) {
    if (record[name] !== undefined) present[name] = record[name];
  }
  return present as Members;
}
