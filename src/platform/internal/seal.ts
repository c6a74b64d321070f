/*
 * Encrypts and decrypts bytes with AES-GCM. `seal` and `unseal` carry the iv in front of the data,
 * so only the key must be known to open it, while the two functions beneath them leave the iv to
 * the caller.
 */
import { PlatformError } from "../nativeModule";
import { randomBytes } from "../random";

export type Bytes = Uint8Array<ArrayBuffer>;

export const IV_BYTES = 12;
export const TAG_BYTES = 16;

export async function gcmEncrypt(key: CryptoKey, iv: Bytes, plain: Bytes, additionalData = new Uint8Array()) {
  return new Uint8Array(await crypto.subtle.encrypt({ name: "AES-GCM", iv, additionalData }, key, plain));
}

export async function gcmDecrypt(key: CryptoKey, iv: Bytes, data: Bytes, additionalData = new Uint8Array()) {
  try {
    // Each failure here gives the same error, also when the data is shorter than a tag.
    return new Uint8Array(await crypto.subtle.decrypt({ name: "AES-GCM", iv, additionalData }, key, data));
  } catch {
    throw new PlatformError("GCM_TAG_INVALID", "GCM_TAG_INVALID: the key is wrong or the data was altered");
  }
}

/** A fresh iv, then the ciphertext and its tag. */
export async function seal(key: CryptoKey, plain: Bytes): Promise<Bytes> {
  const iv = randomBytes(IV_BYTES);
  const encrypted = await gcmEncrypt(key, iv, plain);
  // Web Crypto appends the tag to the ciphertext: 5 plain bytes become 21 encrypted and 33 sealed.
  const sealed = new Uint8Array(IV_BYTES + encrypted.length);
  sealed.set(iv);
  sealed.set(encrypted, IV_BYTES);
  return sealed;
}

export function unseal(key: CryptoKey, sealed: Bytes): Promise<Bytes> {
  return gcmDecrypt(key, sealed.subarray(0, IV_BYTES), sealed.subarray(IV_BYTES));
}
