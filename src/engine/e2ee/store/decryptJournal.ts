import { errorMessageOf } from "../../../foundation/errors/errorMessage";
import { isRecord, parseJson } from "../../../foundation/json";
import { now } from "../../../platform/clock";
import { b64ToText, textToB64 } from "../crypto/encoding";
import { hkdf32, KEY_LABELS } from "../crypto/hkdf";
import type { SmallCrypto } from "../crypto/nativeCrypto";
import { type E2eeStorage, JOURNAL_PREFIX, type StoredItem } from "./storage";

/** As long as the server keeps an envelope that nobody acknowledges. */
export const DECRYPT_JOURNAL_MAX_AGE_MS = 30 * 24 * 60 * 60 * 1000;

interface DecryptJournalEntry {
  /** The plaintext. */
  p: string;
  at: number;
}

/**
 * Decrypting destroys the key that it used, yet the server delivers an envelope again until the message is
 * stored and acknowledged. The journal keeps the plaintext, sealed, for that while.
 */
export interface DecryptJournal {
  /** Fails when the journal cannot be read: an envelope that is in it would not open a second time. */
  find(envelopeId: string): Promise<string | undefined>;
  /** Stores plaintexts, by envelope id, in one write with the key state that their decryption has moved on. */
  add(plaintexts: ReadonlyMap<string, string>, keyState: readonly StoredItem[]): Promise<void>;
  clear(envelopeIds: readonly string[]): Promise<void>;
}

/** Each entry is an item of its own: a catch-up has hundreds waiting, and must not rewrite them for every message. */
export function createDecryptJournal(
  storage: E2eeStorage,
  crypto: SmallCrypto,
  pickleKey: () => Promise<string>,
): DecryptJournal {
  let key: string | undefined;
  /** By storage key. Undefined until the storage has been read. */
  let opened: Map<string, DecryptJournalEntry> | undefined;

  async function journalKey(): Promise<string> {
    key ??= await hkdf32(crypto, textToB64(await pickleKey()), KEY_LABELS.decryptJournal);
    return key;
  }

  async function open(): Promise<Map<string, DecryptJournalEntry>> {
    if (opened) return opened;
    const entries = new Map<string, DecryptJournalEntry>();
    const itemKeys = await storage.keysWithPrefix(JOURNAL_PREFIX);
    const sealed = await storage.getAll(itemKeys);
    for (const [index, itemKey] of itemKeys.entries()) {
      const entry = await unseal(crypto, await journalKey(), sealed[index] ?? "");
      if (entry) entries.set(itemKey, entry);
      else await storage.remove([itemKey]);
    }
    opened = entries;
    return entries;
  }

  async function remove(itemKeys: readonly string[]): Promise<void> {
    await storage.remove(itemKeys);
    for (const itemKey of itemKeys) opened?.delete(itemKey);
  }

  /**
   * Only entries that have been read are pruned here; a journal that could not be read is pruned by a later
   * decryption.
   */
  function keysOlderThan(time: number): string[] {
    return [...(opened ?? [])].filter(([, { at }]) => at < time).map(([itemKey]) => itemKey);
  }

  return {
    find: async (envelopeId) => (await open()).get(JOURNAL_PREFIX + envelopeId)?.p,
    async add(plaintexts, keyState) {
      const at = now();
      await remove(keysOlderThan(at - DECRYPT_JOURNAL_MAX_AGE_MS));
      const entries = [...plaintexts].map(([id, p]) => [JOURNAL_PREFIX + id, { p, at }] as const);
      const sealingKey = await journalKey();
      const sealed = entries.map(
        async ([itemKey, entry]) =>
          [itemKey, await crypto.sealSmall(sealingKey, textToB64(JSON.stringify(entry)))] as const,
      );
      await storage.setAll([...(await Promise.all(sealed)), ...keyState]);
      for (const [itemKey, entry] of entries) opened?.set(itemKey, entry);
    },
    async clear(envelopeIds) {
      const entries = await open();
      await remove(envelopeIds.map((id) => JOURNAL_PREFIX + id).filter((itemKey) => entries.has(itemKey)));
    },
  };
}

async function unseal(
  crypto: SmallCrypto,
  key: string,
  sealed: string,
): Promise<DecryptJournalEntry | undefined> {
  try {
    // Not `JSON.parse`: its error quotes the text, and the error goes to the log.
    const entry = parseJson(b64ToText(await crypto.openSmall(key, sealed)));
    if (isRecord(entry) && typeof entry.p === "string" && typeof entry.at === "number") {
      return { p: entry.p, at: entry.at };
    }
    throw new Error("запись повреждена");
  } catch (error) {
    console.warn("[e2ee] журнал расшифровки не читается — начат заново:", errorMessageOf(error));
    return undefined;
  }
}
