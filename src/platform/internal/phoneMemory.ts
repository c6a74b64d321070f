import { profile } from "./profile";
import { isNode } from "./runtime";

const KEPT = Symbol.for("zuna.keptInProcess");
const host: typeof globalThis & { [KEPT]?: Map<string, unknown> } = globalThis;

/** A value that outlives the module graph which made it. */
export function keptInProcess<T>(name: string, make: () => T): T {
  host[KEPT] ??= new Map();
  if (!host[KEPT].has(name)) host[KEPT].set(name, make());
  return host[KEPT].get(name) as T;
}

const shelves = () => keptInProcess(`phone:${profile}`, () => new Map<string, Map<string, unknown>>());

/** Node's stand-in for a phone's disk: it lies outside the modules, so a restarted app finds it again. */
export function phoneMemory<T>(shelf: string): Map<string, T> {
  if (!isNode) throw new Error("Only in Node does a phone keep its storage in memory.");
  if (!shelves().has(shelf)) shelves().set(shelf, new Map());
  return shelves().get(shelf) as Map<string, T>;
}

export function wipePhoneMemory(): void {
  shelves().clear();
}

export function forgetAllPhones(): void {
  host[KEPT]?.clear();
}
