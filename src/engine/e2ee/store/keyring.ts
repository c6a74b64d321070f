import type { SmallCrypto } from "../crypto/nativeCrypto";
import { notActivated } from "../errors";
import { initOlm } from "../olm/olmBuild";
import { createDecryptJournal } from "./decryptJournal";
import { remembering } from "./remembering";
import {
  ACCOUNT_KEY,
  type E2eeStorage,
  GROUP_IN_PREFIX,
  GROUP_OUT_PREFIX,
  IDENTITY_KEY,
  SESSION_PREFIX,
} from "./storage";
import { type E2eeVault, PICKLE_SECRET } from "./vault";

export type Keyring = ReturnType<typeof createKeyring>;

/**
 * The keyring holds one account's stored keys, and keeps in memory those that it has used. Only tasks on the
 * engine's chain may use it.
 */
export function createKeyring(stored: E2eeStorage, vault: E2eeVault, crypto: SmallCrypto) {
  const storage = remembering(stored);
  let cachedPickleKey: string | undefined;
  const advancedPickles = new Map<string, string>();

  async function pickleKey(): Promise<string> {
    cachedPickleKey ??= await vault.getOrCreate(PICKLE_SECRET);
    return cachedPickleKey;
  }

  async function required(key: string): Promise<string> {
    const text = await storage.get(key);
    if (!text) throw notActivated();
    return text;
  }

  /** Drops every olm session and every group session. */
  async function clearSessions(): Promise<void> {
    advancedPickles.clear();
    const prefixes = [SESSION_PREFIX, GROUP_OUT_PREFIX, GROUP_IN_PREFIX];
    const keys = await Promise.all(prefixes.map((prefix) => storage.keysWithPrefix(prefix)));
    await storage.remove(keys.flat());
  }

  return {
    storage,
    journal: createDecryptJournal(storage, crypto, pickleKey),
    clearSessions,
    accountPickle: () => required(ACCOUNT_KEY),
    identityKey: () => required(IDENTITY_KEY),

    /** Makes libolm ready, and gives the key of this account's pickles. */
    async unlock(): Promise<string> {
      await initOlm();
      return pickleKey();
    },

    inboundSessions: {
      read: async (key: string) => advancedPickles.get(key) ?? storage.get(key),
      async write(key: string, pickle: string): Promise<void> {
        await storage.set(key, pickle);
        advancedPickles.delete(key);
      },
      /**
       * The advanced pickle is kept in memory only: the stored one opens the same messages, and merely has
       * further to ratchet.
       */
      advance(key: string, pickle: string): void {
        advancedPickles.set(key, pickle);
      },
    },

    /** No keyring of this account may be used afterwards: its memory still holds what was removed. */
    async wipe(): Promise<void> {
      await storage.remove(await storage.keysWithPrefix(""));
      await vault
        .remove(PICKLE_SECRET)
        .catch((error: unknown) => console.warn("[e2ee] ключ хранилища не удалён:", error));
    },
  };
}
