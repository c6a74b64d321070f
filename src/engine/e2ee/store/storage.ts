import {
  getAllKeys,
  getItem,
  multiGet,
  multiRemove,
  multiSet,
  setItem,
} from "../../../platform/keyValueStore";
import { e2eePrefixFor } from "../../../session/account/accountScope";
import { deviceAddress } from "../deviceAddress";

export type StoredItem = readonly [key: string, text: string];

/** One account's part of the key-value store. Keys are relative to it. */
export interface E2eeStorage {
  get(key: string): Promise<string | null>;
  getAll(keys: readonly string[]): Promise<(string | null)[]>;
  set(key: string, text: string): Promise<void>;
  /** Stores all of the items or none. */
  setAll(items: readonly StoredItem[]): Promise<void>;
  remove(keys: readonly string[]): Promise<void>;
  keysWithPrefix(prefix: string): Promise<string[]>;
}

// Everything that the engine stores. Secrets are pickled or sealed under the account's pickle key.
export const ACCOUNT_KEY = "account";
export const IDENTITY_KEY = "identityKey";
/** This item is there once the device has signed in again with keys that it had before. */
export const RETURNED_KEY = "returned";
export const JOURNAL_PREFIX = "decryptJournal.";
export const SESSION_PREFIX = "session.";
export const GROUP_OUT_PREFIX = "groupOut.";
export const GROUP_IN_PREFIX = "groupIn.";
export const DEVICES_PREFIX = "devices.";
const KEY_OWNER_PREFIX = "keyOwner.";

export const sessionKeyOf = (userId: string, deviceId: string) =>
  SESSION_PREFIX + deviceAddress(userId, deviceId);
/**
 * This item names the user whose olm message was first opened under the identity key. The directory cannot tell whose a key
 * is, since it forgets a device whose messages may still be on their way. But whom it names counts more: somebody else may
 * have passed on what the owner had written to them.
 */
export const ownerKeyOf = (identityKey: string) => KEY_OWNER_PREFIX + identityKey;
export const groupOutKeyOf = (conversationId: string) => GROUP_OUT_PREFIX + conversationId;
export const groupInKeyOf = (conversationId: string, senderKey: string, sessionId: string) =>
  `${GROUP_IN_PREFIX}${conversationId}:${senderKey}:${sessionId}`;

export function keyValueStorageFor(scope: string): E2eeStorage {
  const root = e2eePrefixFor(scope);
  const absolute = (key: string) => root + key;
  return {
    get: (key) => getItem(absolute(key)),
    getAll: async (keys) => (await multiGet(keys.map(absolute))).map(([, text]) => text),
    set: (key, text) => setItem(absolute(key), text),
    setAll: (items) => multiSet(items.map(([key, text]) => [absolute(key), text])),
    async remove(keys) {
      if (keys.length > 0) await multiRemove(keys.map(absolute));
    },
    async keysWithPrefix(prefix) {
      const keys = await getAllKeys();
      return keys.filter((key) => key.startsWith(absolute(prefix))).map((key) => key.slice(root.length));
    },
  };
}
