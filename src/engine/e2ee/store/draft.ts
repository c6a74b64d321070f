import type { E2eeStorage, StoredItem } from "./storage";

export type Draft = ReturnType<typeof createDraft>;

/**
 * A draft collects changes to the storage. They can be read back at once, and its owner stores them later in
 * one write.
 */
export function createDraft(storage: E2eeStorage) {
  const texts = new Map<string, string | null>();
  const changed = new Map<string, string>();

  return {
    async getAll(keys: readonly string[]): Promise<(string | null)[]> {
      const unread = keys.filter((key) => !texts.has(key));
      const stored = unread.length > 0 ? await storage.getAll(unread) : [];
      for (const [index, key] of unread.entries()) texts.set(key, stored[index] ?? null);
      return keys.map((key) => texts.get(key) ?? null);
    },

    set(key: string, text: string): void {
      if (texts.get(key) === text) return;
      texts.set(key, text);
      changed.set(key, text);
    },

    changes: (): StoredItem[] => [...changed],
  };
}
