import { bytesToHex } from "@noble/hashes/utils.js";
import { getCredential, removeCredential, setCredential } from "../../platform/credentialStore";
import { deleteDatabase } from "../../platform/database";
import { randomBytes } from "../../platform/random";
import { createSerialQueue } from "../../platform/serialQueue";
import { dbKeychainServiceFor, dbNameFor } from "../../session/account/accountScope";

const KEY_BYTES = 32;

// Two first opens can overlap when a close comes between them. Were both to make a key, the file would be
// encrypted with one and the other would be kept.
const oneAtATime = createSerialQueue();

/** Fails while the credential store is locked: that is not the same as having no key. */
export async function readDbKey(accountId: string): Promise<string | undefined> {
  const entry = await getCredential(dbKeychainServiceFor(accountId));
  return entry?.password || undefined;
}

/** Returns the account's database key, and creates it at the first call. */
export function getDbKey(accountId: string): Promise<string> {
  return oneAtATime(async () => {
    const stored = await readDbKey(accountId);
    if (stored) return stored;
    // A file that has outlived its key can never be read again, and would refuse the new one at every open.
    await deleteDatabase(dbNameFor(accountId));
    const key = bytesToHex(randomBytes(KEY_BYTES));
    await setCredential(dbKeychainServiceFor(accountId), "chatDbKey", key);
    return key;
  });
}

export function removeDbKey(accountId: string): Promise<void> {
  return removeCredential(dbKeychainServiceFor(accountId));
}
