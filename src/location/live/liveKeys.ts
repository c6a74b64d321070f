import { databaseItem } from "../../chatdata/db/databaseItem";
import { nativeSmallCrypto } from "../../engine/e2ee/crypto/nativeCrypto";
import { quietly } from "../../foundation/async/quietly";
import { isRecord } from "../../foundation/json";
import type { Kept } from "../../foundation/keepValue";
import { toBase64 } from "../../platform/base64";
import { keepForAccount } from "../../session/account/keepForAccount";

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

type KeyTable = Record<string, LiveKeyEntry>;

const isEntry = (entry: [string, unknown]): entry is [string, LiveKeyEntry] =>
  isRecord(entry[1]) && typeof entry[1].sessionId === "string" && typeof entry[1].key === "string";

export const parseTable = (stored: unknown): KeyTable =>
  isRecord(stored) ? Object.fromEntries(Object.entries(stored).filter(isEntry)) : {};

/** Decides on a key for a session other than the held one. */
function admits(rule: LiveKeyRule, sessionId: string, held: LiveKeyEntry | undefined): boolean {
  if (rule.kind === "own") return true;
  const known = rule.kind === "peer" ? rule.knownSessionId : undefined;
  return known === undefined ? !held : known === sessionId;
}

/** A conversation has one key at most: that of its latest session. Nothing here fails with the storage. */
export function createLiveKeys(kept: () => Kept<KeyTable>) {
  async function heldFor(conversationId: string): Promise<LiveKeyEntry | undefined> {
    const { [conversationId]: held } = (await quietly(kept().read())) ?? kept().known;
    return held;
  }

  return {
    async liveKeyFor(conversationId: string, sessionId: string): Promise<string | null> {
      const held = await heldFor(conversationId);
      return held?.sessionId === sessionId ? held.key : null;
    },

    /** Answers whether the conversation now holds exactly this key for this session. */
    async rememberLiveKey(
      conversationId: string,
      sessionId: string,
      key: string,
      rule: LiveKeyRule,
    ): Promise<boolean> {
      const change = kept().change((table) => {
        const held = table[conversationId];
        const isKnown = rule.kind !== "own" && held?.sessionId === sessionId;
        if (isKnown || !admits(rule, sessionId, held)) return table;
        return { ...table, [conversationId]: { sessionId, key } };
      });
      await quietly(change);
      const { [conversationId]: held } = kept().known;
      return held?.sessionId === sessionId && held.key === key;
    },

    hasLiveKey: async (conversationId: string) => (await heldFor(conversationId)) !== undefined,

    forgetAllLiveKeys: () => quietly(kept().change(() => ({}))),
  };
}

export const { liveKeyFor, rememberLiveKey, hasLiveKey, forgetAllLiveKeys } = createLiveKeys(
  keepForAccount(databaseItem("liveKeys"), parseTable),
);

export const newLiveKey = () => toBase64(nativeSmallCrypto.randomBytes(KEY_BYTES));
