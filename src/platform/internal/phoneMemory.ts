import { profile } from "./profile";
import { isNode } from "./runtime";

/** A value that outlives the module graph which made it. */
export function keptInProcess<T>(name: string, make: () => T): T {
  const kept = globalThis as unknown as Record<symbol, T | undefined>;
  const key = Symbol.for(`zuna.${name}`);
  kept[key] ??= make();
  return kept[key];
}

type Shelves = Map<string, Map<string, unknown>>;

const phones = () => keptInProcess("phones", () => new Map<string, Shelves>());

/** Node's stand-in for a phone's disk: it lies outside the modules, so a restarted app finds it again. */
export function phoneMemory<T>(shelf: string): Map<string, T> {
  if (!isNode) throw new Error("Only in Node does a phone keep its storage in memory.");
  const shelves: Shelves = phones().get(profile) ?? new Map();
  const items = shelves.get(shelf) ?? new Map();
  phones().set(profile, shelves.set(shelf, items));
  return items as Map<string, T>;
}

export function wipePhoneMemory(): void {
  for (const items of phones().get(profile)?.values() ?? []) items.clear();
}

export function forgetAllPhones(): void {
  phones().clear();
}
