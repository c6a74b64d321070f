import { getKv, setKv } from "../../chatdata/db/forwarded";
import { nativeSmallCrypto } from "../../engine/e2ee/crypto/nativeCrypto";
import { isRecord, parseJson } from "../../foundation/json";
import { toBase64 } from "../../platform/base64";

const STORAGE_NAME = "liveKeys";
const KEY_BYTES = 32;

export interface LiveKeyEntry {
  sessionId: string;
  key: string;
}

/**
 * The rule says where a key comes from: this device made it, another device sent it, or it stood in a message
 * that could be read only late. `knownSessionId` is the conversation's present session, when that is known.
 */
export type LiveKeyRule = { kind: "own" } | { kind: "peer"; knownSessionId?: string } | { kind: "ifEmpty" };

interface KeyBackend {
  get(name: string): Promise<string | null>;
  set(name: string, text: string): Promise<unknown>;
}

function parseTable(text: string | null): [string, LiveKeyEntry][] {
  const table = parseJson(text);
  return Object.entries(isRecord(table) ? table : {}).flatMap(([conversationId, entry]) =>
    isRecord(entry) && typeof entry.sessionId === "string" && typeof entry.key === "string"
      ? [[conversationId, { sessionId: entry.sessionId, key: entry.key }]]
      : [],
  );
}

/** Decides on a key for a session other than the held one. */
function admits(rule: LiveKeyRule, sessionId: string, held: LiveKeyEntry | undefined): boolean {
  if (rule.kind === "own") return true;
  const known = rule.kind === "peer" ? rule.knownSessionId : undefined;
  return known === undefined ? !held : known === sessionId;
}

/** A conversation has one key at most: that of its latest session. */
export function createLiveKeys(backend: KeyBackend) {
  let table = new Map<string, LiveKeyEntry>();
  let isRead = false;

  const save = () => backend.set(STORAGE_NAME, JSON.stringify(Object.fromEntries(table)));

  /** After a read that failed, the next use reads again, and stores what has been taken meanwhile. */
  async function load(): Promise<void> {
    if (isRead) return;
    try {
      const stored = parseTable(await backend.get(STORAGE_NAME));
      if (isRead) return;
      const hasUnsaved = table.size > 0;
      table = new Map([...stored, ...table]);
      isRead = true;
      if (hasUnsaved) await save();
    } catch (error) {
      console.warn("[live] таблица ключей недоступна:", error);
    }
  }

  return {
    async liveKeyFor(conversationId: string, sessionId: string): Promise<string | null> {
      await load();
      const held = table.get(conversationId);
      return held?.sessionId === sessionId ? held.key : null;
    },

    /** Answers whether the conversation now holds exactly this key for this session. */
    async rememberLiveKey(
      conversationId: string,
      sessionId: string,
      key: string,
      rule: LiveKeyRule,
    ): Promise<boolean> {
      await load();
      const held = table.get(conversationId);
      if (rule.kind !== "own" && held?.sessionId === sessionId) return held.key === key;
      if (!admits(rule, sessionId, held)) return false;
      table.set(conversationId, { sessionId, key });
      // A table that has not been read is not written over: that would lose the keys of all other conversations.
      await (isRead ? save() : load());
      return true;
    },

    async hasLiveKey(conversationId: string): Promise<boolean> {
      await load();
      return table.has(conversationId);
    },

    async forgetAllLiveKeys(): Promise<void> {
      table = new Map();
      isRead = true;
      await save();
    },
  };
}

export const { liveKeyFor, rememberLiveKey, hasLiveKey, forgetAllLiveKeys } = createLiveKeys({
  get: (name) => getKv(name),
  set: (name, text) => setKv(name, text),
});

export const newLiveKey = () => toBase64(nativeSmallCrypto.randomBytes(KEY_BYTES));
