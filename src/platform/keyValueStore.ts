/*
 * Keeps strings by key in one record store. Every call gets it through `store()`, so a fault set
 * in `storageFaults` fails reads and writes alike before they reach the records.
 */
import { storageFaults } from "./internal/storage/faults";
import { recordStore } from "./internal/storage/recordStore";

// Not localStorage: the pickled encryption sessions outgrow its 5 MB.
const records = recordStore<string>("keyValues");

function store() {
  // The callers are async, so this leaves them as a rejected promise.
  if (storageFaults.keyValue) throw storageFaults.keyValue;
  return records;
}

export async function getItem(key: string): Promise<string | null> {
  const [text] = await store().get([key]);
  return text ?? null;
}

export function setItem(key: string, text: string): Promise<void> {
  return multiSet([[key, text]]);
}

export function removeItem(key: string): Promise<void> {
  return multiRemove([key]);
}

export async function multiGet(keys: readonly string[]): Promise<[string, string | null][]> {
  const texts = await store().get(keys);
  // Texts match keys by position; a missing one becomes null, but an empty string stays.
  return keys.map((key, index) => [key, texts[index] ?? null]);
}

/** Stores all of the pairs or none. */
export async function multiSet(pairs: readonly (readonly [string, string])[]): Promise<void> {
  await store().set(pairs);
}

export async function multiRemove(keys: readonly string[]): Promise<void> {
  await store().remove(keys);
}

export async function getAllKeys(): Promise<string[]> {
  return store().keys();
}
