import type { SmallCrypto } from "../crypto/nativeCrypto";
import { notActivated } from "../errors";
import { initOlm } from "../olm/olmBuild";
import { createDecryptJournal } from "./decryptJournal";
import {
  ACCOUNT_KEY,
  type E2eeStorage,
  GROUP_IN_PREFIX,
  GROUP_OUT_PREFIX,
  IDENTITY_KEY,
  ownerKeyOf,
  SESSION_PREFIX,
} from "./storage";
import { type E2eeVault, PICKLE_SECRET } from "./vault";

export type Keyring = ReturnType<typeof createKeyring>;

/**
 * The keyring holds one account's stored keys and caches some in memory. Only tasks on the engine's chain may
 * use it.
 */
export function createKeyring(storage: E2eeStorage, vault: E2eeVault, crypto: SmallCrypto) {
  let cachedPickleKey: string | undefined;
  const inboundPickles = new Map<string, string>();
  const keyOwners = new Map<string, string>();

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
    inboundPickles.clear();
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

    async ownerOf(identityKey: string): Promise<string | null> {
      const owner = keyOwners.get(identityKey) ?? (await storage.get(ownerKeyOf(identityKey)));
      if (owner) keyOwners.set(identityKey, owner);
      return owner;
    },

    inboundSessions: {
      async read(key: string): Promise<string | null> {
        const pickle = inboundPickles.get(key) ?? (await storage.get(key));
        if (pickle) inboundPickles.set(key, pickle);
        return pickle;
      },
      async write(key: string, pickle: string): Promise<void> {
        await storage.set(key, pickle);
        inboundPickles.set(key, pickle);
      },
      /**
       * The advanced pickle is kept in memory only: the stored one opens the same messages, and merely has
       * further to ratchet.
       */
      advance(key: string, pickle: string): void {
        inboundPickles.set(key, pickle);
      },
    },

    /** The keyring must not be used afterwards: its memory still holds what was removed. */
    async wipe(): Promise<void> {
      await storage.remove(await storage.keysWithPrefix(""));
      await vault
        .remove(PICKLE_SECRET)
        .catch((error: unknown) => console.warn("[e2ee] ключ хранилища не удалён:", error));
    },
  };
}
