/*
 * Opens a named store of records, in a map in memory under Node and through `indexedDbStore`
 * elsewhere. The memory store passes each operation through one helper, which labels it and
 * supplies the error for a failure.
 */
import { PlatformError } from "../../nativeModule";
import { unlessFailing } from "../failures";
import { whileAlive } from "../lifetime";
import { phoneMemory } from "../phoneMemory";
import { profile } from "../profile";
import { isNode } from "../runtime";
import { indexedDbStore, type RecordStore } from "./indexedDbStore";

export function recordStore<T>(name: string): RecordStore<T> {
  return isNode ? memoryStore(() => phoneMemory<T>(name), name) : indexedDbStore(`${profile}:${name}`);
}

export function memoryStore<T>(items: () => Map<string, T>, name = "records"): RecordStore<T> {
  // The label joins store, operation and keys: reading "a" and "b" from "ids" gives "ids read a
  // b".
  const run = <Answer>(operation: string, keys: readonly string[], work: () => Answer) =>
    whileAlive(() =>
      unlessFailing([name, operation, ...keys].join(" "), work, () => {
        throw new PlatformError("STORAGE", `the storage failed to ${operation}`);
      }),
    );
  const namesOf = (pairs: readonly (readonly [string, T])[]) => pairs.map(([key]) => key);
  return {
    // The map is asked for anew at each key, so a replaced one is picked up; an absent key yields
    // undefined in its place.
    get: (keys) => run("read", keys, () => keys.map((key) => items().get(key))),
    set: (pairs) =>
      run("write", namesOf(pairs), () => pairs.forEach(([key, value]) => items().set(key, value))),
    remove: (keys) => run("remove", keys, () => keys.forEach((key) => items().delete(key))),
    keys: () => run("list", [], () => [...items().keys()].sort()),
  };
}
