import { whileAlive } from "../lifetime";
import { phoneMemory } from "../phoneMemory";
import { profile } from "../profile";
import { isNode } from "../runtime";
import { indexedDbStore, type RecordStore } from "./indexedDbStore";

export function recordStore<T>(name: string): RecordStore<T> {
  return isNode ? memoryStore(() => phoneMemory<T>(name)) : indexedDbStore(`${profile}:${name}`);
}

export function memoryStore<T>(items: () => Map<string, T>): RecordStore<T> {
  return {
    get: (keys) => whileAlive(() => keys.map((key) => items().get(key))),
    set: (pairs) => whileAlive(() => pairs.forEach(([key, value]) => items().set(key, value))),
    remove: (keys) => whileAlive(() => keys.forEach((key) => items().delete(key))),
    keys: () => whileAlive(() => [...items().keys()].sort()),
  };
}
