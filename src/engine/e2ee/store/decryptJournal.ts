import { isList, isNumber, isString } from "../../../content/envelope/members";
import { errorMessageOf } from "../../../foundation/errors/errorMessage";
import { isRecord, parseJson } from "../../../foundation/json";
import { now } from "../../../platform/clock";
import { uuid } from "../../../platform/random";
import { SIGN_IN_LIFE_MS } from "../../../wire/constants";
import { b64ToText, textToB64 } from "../crypto/encoding";
import { hkdf32, KEY_LABELS } from "../crypto/hkdf";
import type { SmallCrypto } from "../crypto/nativeCrypto";
import { type E2eeStorage, JOURNAL_PREFIX, type StoredItem } from "./storage";

/** As long as the server keeps an envelope that nobody acknowledges. */
export const DECRYPT_JOURNAL_MAX_AGE_MS = SIGN_IN_LIFE_MS;

interface JournalItem {
  itemKey: string;
  at: number;
  /** By envelope id. */
  plaintexts: ReadonlyMap<string, string>;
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

/**
 * What was decrypted together is one item: a catch-up has hundreds of entries waiting, and must neither rewrite
 * them all for every message nor seal them one by one.
 */
export function createDecryptJournal(
  storage: E2eeStorage,
  crypto: SmallCrypto,
  pickleKey: () => Promise<string>,
): DecryptJournal {
  let key: string | undefined;
  let sealText: ((text: string) => Promise<string>) | undefined;
  /** By envelope id. Undefined until the storage has been read. */
  let opened: Map<string, JournalItem> | undefined;

  async function journalKey(): Promise<string> {
    key ??= await hkdf32(crypto, textToB64(await pickleKey()), KEY_LABELS.decryptJournal);
    return key;
  }

  async function sealed({ itemKey, at, plaintexts }: JournalItem): Promise<StoredItem> {
    sealText ??= await crypto.textSealer(await journalKey());
    return [itemKey, await sealText(JSON.stringify({ at, entries: [...plaintexts] }))];
  }

  async function open(): Promise<Map<string, JournalItem>> {
    if (opened) return opened;
    const items: JournalItem[] = [];
    const itemKeys = await storage.keysWithPrefix(JOURNAL_PREFIX);
    const texts = await storage.getAll(itemKeys);
    for (const [index, itemKey] of itemKeys.entries()) {
      const item = await unseal(crypto, await journalKey(), [itemKey, texts[index] ?? ""]);
      if (item) items.push(item);
      else await storage.remove([itemKey]);
    }
    opened = new Map();
    items.forEach(remember);
    return opened;
  }

  function remember(item: JournalItem): void {
    for (const id of item.plaintexts.keys()) opened?.set(id, item);
  }

  /** An item that still has entries is rewritten without the cleared ones, so that their texts leave the disk. */
  async function clear(envelopeIds: readonly string[]): Promise<void> {
    const [byId, cleared] = [await open(), new Set(envelopeIds)];
    const rests = [...new Set(envelopeIds.flatMap((id) => byId.get(id) ?? []))].map((item) => ({
      ...item,
      plaintexts: new Map([...item.plaintexts].filter(([id]) => !cleared.has(id))),
    }));
    const kept = rests.filter(({ plaintexts }) => plaintexts.size > 0);
    await storage.remove(rests.filter((item) => !kept.includes(item)).map(({ itemKey }) => itemKey));
    if (kept.length > 0) await storage.setAll(await Promise.all(kept.map(sealed)));
    for (const id of envelopeIds) byId.delete(id);
    kept.forEach(remember);
  }

  /** A journal that could not be read is pruned by a later decryption. */
  async function prune(before: number): Promise<void> {
    const expired: string[] = [];
    for (const [id, { at }] of opened ?? []) if (at < before) expired.push(id);
    if (expired.length > 0) await clear(expired);
  }

  return {
    clear,
    find: async (envelopeId) => (await open()).get(envelopeId)?.plaintexts.get(envelopeId),
    async add(plaintexts, keyState) {
      const item = { itemKey: JOURNAL_PREFIX + uuid(), at: now(), plaintexts };
      await prune(item.at - DECRYPT_JOURNAL_MAX_AGE_MS);
      await storage.setAll([await sealed(item), ...keyState]);
      remember(item);
    },
  };
}

async function unseal(
  crypto: SmallCrypto,
  key: string,
  [itemKey, sealed]: StoredItem,
): Promise<JournalItem | undefined> {
  try {
    // Not `JSON.parse`: its error quotes the text, and the error goes to the log.
    const item = parseJson(b64ToText(await crypto.openSmall(key, sealed)));
    if (isRecord(item) && isNumber(item.at)) {
      // Earlier builds stored each plaintext alone, under the id of its envelope.
      const entries = item.entries ?? [[itemKey.slice(JOURNAL_PREFIX.length), item.p]];
      if (isList(entries) && entries.every(isEntry))
        return { itemKey, at: item.at, plaintexts: new Map(entries) };
    }
    throw new Error("запись повреждена");
  } catch (error) {
    console.warn("[e2ee] журнал расшифровки не читается — начат заново:", errorMessageOf(error));
    return undefined;
  }
}

function isEntry(value: unknown): value is [envelopeId: string, plaintext: string] {
  return isList(value) && isString(value[0]) && isString(value[1]);
}
