import { type Container, isPlainRecord } from "./watching";

// A value on disk is JSON. What JSON lacks, and a reference to a container, is a pair of a tag and its detail.

type Kind = "map" | "set" | "array" | "record";

export type StoredValue =
  string | number | boolean | null | ["undefined"] | ["number" | "bytes", string] | [Kind, number];

const EMPTY: Record<Kind, () => Container> = {
  map: () => new Map(),
  set: () => new Set(),
  array: () => [],
  record: () => ({}),
};

function kindOf(value: object): Kind | undefined {
  if (value instanceof Map) return "map";
  if (value instanceof Set) return "set";
  if (Array.isArray(value)) return "array";
  return isPlainRecord(value) ? "record" : undefined;
}

/** Gives `undefined` for what cannot be stored: a function, a timer, a socket, an instance of any class. */
export function encode(value: unknown, idOf: (container: Container) => number): StoredValue | undefined {
  if (value === null || typeof value === "string" || typeof value === "boolean") return value;
  if (value === undefined) return ["undefined"];
  if (typeof value === "number") return Number.isFinite(value) ? value : ["number", String(value)];
  if (typeof value !== "object") return undefined;
  if (value instanceof Uint8Array) return ["bytes", Buffer.from(value).toString("base64")];
  const kind = kindOf(value);
  return kind && [kind, idOf(value)];
}

export function decode(
  stored: StoredValue,
  containerOf: (id: number, makeEmpty: () => Container) => Container,
): unknown {
  if (!Array.isArray(stored)) return stored;
  switch (stored[0]) {
    case "undefined":
      return undefined;
    case "number":
      return Number(stored[1]);
    case "bytes":
      return Buffer.from(stored[1], "base64");
    default:
      return containerOf(stored[1], EMPTY[stored[0]]);
  }
}
