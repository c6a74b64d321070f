import { bytesToHex } from "@noble/hashes/utils.js";
import { getCredential, removeCredential, setCredential } from "../../../platform/credentialStore";
import { randomBytes } from "../../../platform/random";
import { pickleKeychainServiceFor } from "../../../session/account/accountScope";
import { KEY_BYTES } from "../crypto/hkdf";

export const PICKLE_SECRET = "olmPickle";

/** One account's secrets in the credential store. */
export interface E2eeVault {
  /** Fails while the store is locked: that is not the same as having no secret. */
  getOrCreate(name: string): Promise<string>;
  remove(name: string): Promise<void>;
}

export function credentialVaultFor(scope: string): E2eeVault {
  const root = pickleKeychainServiceFor(scope);
  const serviceOf = (name: string) => (name === PICKLE_SECRET ? root : `${root}.${name}`);
  return {
    async getOrCreate(name) {
      const stored = await getCredential(serviceOf(name));
      if (stored?.password) return stored.password;
      const secret = bytesToHex(randomBytes(KEY_BYTES));
      await setCredential(serviceOf(name), "olmPickleKey", secret);
      return secret;
    },
    remove: (name) => removeCredential(serviceOf(name)),
  };
}
