import type { E2eeStorage, StoredItem } from "./storage";

/**
 * Reads each item from the storage once, and from memory after that. All writes of these items must pass
 * through it, and its calls must not overlap: the engine's chain sees to both.
 */
export function remembering(storage: E2eeStorage): E2eeStorage {
  const texts = new Map<string, string | null>();

  async function getAll(keys: readonly string[]): Promise<(string | null)[]> {
    const unread = keys.filter((key) => !texts.has(key));
    const stored = unread.length > 0 ? await storage.getAll(unread) : [];
    for (const [index, key] of unread.entries()) texts.set(key, stored[index] ?? null);
    return keys.map((key) => texts.get(key) ?? null);
  }

  /** After a write that has failed, only the storage knows what it holds. */
  async function writeThrough(items: readonly StoredItem[], write: () => Promise<void>): Promise<void> {
    for (const [key] of items) texts.delete(key);
    await write();
    for (const [key, text] of items) texts.set(key, text);
  }

  return {
    getAll,
    get: async (key) => (await getAll([key]))[0] ?? null,
    set: (key, text) => writeThrough([[key, text]], () => storage.set(key, text)),
    setAll: (items) => writeThrough(items, () => storage.setAll(items)),
    remove(keys) {
      for (const key of keys) texts.delete(key);
      return storage.remove(keys);
    },
    keysWithPrefix: (prefix) => storage.keysWithPrefix(prefix),
  };
}
