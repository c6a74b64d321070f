import { errorMessageOf } from "../../../foundation/errors/errorMessage";
import { isRecord, parseJson } from "../../../foundation/json";
import { now } from "../../../platform/clock";
import { b64ToText, textToB64 } from "../crypto/encoding";
import { hkdf32, KEY_LABELS } from "../crypto/hkdf";
import type { SmallCrypto } from "../crypto/nativeCrypto";
import { type E2eeStorage, JOURNAL_KEY, type StoredItem } from "./storage";

/** As long as the server keeps an envelope that nobody acknowledges. */
export const DECRYPT_JOURNAL_MAX_AGE_MS = 30 * 24 * 60 * 60 * 1000;

interface DecryptJournalEntry {
  /** The plaintext. */
  p: string;
  at: number;
}

type Entries = ReadonlyMap<string, DecryptJournalEntry>;

/**
 * Decrypting destroys the key that it used, yet the server delivers an envelope again until the message is
 * stored and acknowledged. The journal keeps the plaintext, sealed, for that while.
 */
export interface DecryptJournal {
  find(envelopeId: string): Promise<string | undefined>;
  /** Stores the entry in one write with the key state that the decryption has moved on. */
  add(envelopeId: string, plaintext: string, keyState: readonly StoredItem[]): Promise<void>;
  clear(envelopeIds: readonly string[]): Promise<void>;
}

export function createDecryptJournal(
  storage: E2eeStorage,
  crypto: SmallCrypto,
  pickleKey: () => Promise<string>,
): DecryptJournal {
  let key: string | undefined;
  let opened: Entries | undefined;

  async function journalKey(): Promise<string> {
    key ??= await hkdf32(crypto, textToB64(await pickleKey()), KEY_LABELS.decryptJournal);
    return key;
  }

  /** Fails when the journal or its key cannot be read just now, so that nobody writes over it unseen. */
  async function read(): Promise<Entries> {
    if (opened) return opened;
    const sealed = await storage.get(JOURNAL_KEY);
    opened = sealed ? await unseal(crypto, await journalKey(), sealed) : new Map();
    return opened;
  }

  async function write(entries: Entries, keyState: readonly StoredItem[] = []): Promise<void> {
    const json = JSON.stringify(Object.fromEntries(entries));
    const sealed = await crypto.sealSmall(await journalKey(), textToB64(json));
    await storage.setAll([[JOURNAL_KEY, sealed], ...keyState]);
    opened = entries;
  }

  return {
    async find(envelopeId) {
      try {
        return (await read()).get(envelopeId)?.p;
      } catch (error) {
        console.warn("[e2ee] журнал расшифровки недоступен:", error);
        return undefined;
      }
    },
    async add(envelopeId, plaintext, keyState) {
      const at = now();
      const kept = [...(await read())].filter(([, entry]) => entry.at >= at - DECRYPT_JOURNAL_MAX_AGE_MS);
      await write(new Map(kept).set(envelopeId, { p: plaintext, at }), keyState);
    },
    async clear(envelopeIds) {
      const before = await read();
      const entries = new Map(before);
      for (const id of envelopeIds) entries.delete(id);
      if (entries.size < before.size) await write(entries);
    },
  };
}

async function unseal(crypto: SmallCrypto, key: string, sealed: string): Promise<Entries> {
  try {
    // Not `JSON.parse`: its error quotes the text, and the error goes to the log.
    const journal = parseJson(b64ToText(await crypto.openSmall(key, sealed)));
    if (!isRecord(journal)) throw new Error("не JSON-объект");
    return new Map(Object.entries(journal).filter(isEntry));
  } catch (error) {
    console.warn("[e2ee] журнал расшифровки не читается — начат заново:", errorMessageOf(error));
    return new Map();
  }
}

function isEntry(pair: [string, unknown]): pair is [string, DecryptJournalEntry] {
  const [, entry] = pair;
  return isRecord(entry) && typeof entry.p === "string" && typeof entry.at === "number";
}
