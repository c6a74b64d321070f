import type { Empty } from "../../src/wire/method";
import { plainName } from "../../src/wire/names";
import type { InputUser, IsoTime } from "../../src/wire/records";
import { refuse } from "./refusal";
import { iso } from "./time";

/** A check returns a value from outside with its type, or refuses it with INPUT_INVALID. */
export type Check<T> = (value: unknown) => T;

/** This is long enough for any id, key, token or name, and too short to fill the store with. */
const SHORT_TEXT_LENGTH = 1024;

const invalid = () => refuse("INPUT_INVALID");

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

export function parseJson(source: string): unknown {
  try {
    return JSON.parse(source);
  } catch {
    // The parser's own error quotes its input, which may hold a password.
    return invalid();
  }
}

export const where =
  <T>(check: Check<T>, holds: (value: T) => boolean): Check<T> =>
  (value) => {
    const checked = check(value);
    return holds(checked) ? checked : invalid();
  };

export const nothing: Check<Empty> = () => ({});
export const record: Check<Record<string, unknown>> = (value) => (isRecord(value) ? value : invalid());
export const flag: Check<boolean> = (value) => (typeof value === "boolean" ? value : invalid());
export const longText: Check<string> = (value) => (typeof value === "string" ? value : invalid());
export const text = where(longText, (value) => value.length <= SHORT_TEXT_LENGTH);
export const id = where(text, (value) => value !== "");
export const integer: Check<number> = (value) =>
  typeof value === "number" && Number.isSafeInteger(value) ? value : invalid();
export const positive = where(integer, (value) => value > 0);

/** What others will read among words of their own, such as the name of a device. */
export const label: Check<string> = (value) => plainName(text(value)).trim();

/** A label that must not be empty. */
export const name = (maxLength: number): Check<string> =>
  where(label, (value) => value !== "" && value.length <= maxLength);

export const time: Check<IsoTime> = (value) => {
  const parsed = Date.parse(text(value));
  return Number.isNaN(parsed) ? invalid() : iso(parsed);
};

export const oneOf =
  <const T extends string | boolean>(...choices: T[]): Check<T> =>
  (value) =>
    choices.find((choice) => choice === value) ?? invalid();

export const optional =
  <T>(check: Check<T>): Check<T | undefined> =>
  (value) =>
    value === undefined || value === null ? undefined : check(value);

export const nullable =
  <T>(check: Check<T>): Check<T | null> =>
  (value) =>
    value === undefined || value === null ? null : check(value);

export const list =
  <T>(check: Check<T>, maxLength = Number.POSITIVE_INFINITY): Check<T[]> =>
  (value) =>
    Array.isArray(value) && value.length <= maxLength ? value.map((item) => check(item)) : invalid();

/** Members that `shape` does not name are dropped. */
export function object<T>(shape: { [Key in keyof T]: Check<T[Key]> }): Check<T> {
  const members = Object.entries<Check<unknown>>(shape);
  return (value) => {
    const source = record(value);
    return Object.fromEntries(members.map(([key, check]) => [key, check(source[key])])) as T;
  };
}

/** In a query a number is text. */
export const queryInteger: Check<number> = (value) =>
  /^\d+$/.test(text(value)) ? integer(Number(value)) : invalid();

/**
 * A query sends a list by repeating its name, so one item arrives as a plain value and an empty list not at
 * all.
 */
export const queryList =
  <T>(check: Check<T>, maxLength: number): Check<T[]> =>
  (value) =>
    list(check, maxLength)([value ?? []].flat());

const namedUser = object({ type: oneOf("inputUser"), userId: id });

export const inputUser: Check<InputUser> = (value) =>
  record(value).type === "inputUserSelf" ? { type: "inputUserSelf" } : namedUser(value);
