import { hmac } from "@noble/hashes/hmac.js";
import { fromBase64, toBase64 } from "./base64";
import { decryptFile, encryptFile } from "./internal/fileCipher";
import { defineNativeModule } from "./internal/nativeModules";
import { type Bytes, IV_BYTES, seal, unseal } from "./internal/seal";
import { PlatformError } from "./nativeModule";
import { randomBytes } from "./random";
import { sha256 } from "./sha256";

export interface EncryptedFile {
  iv: string;
  /** Of the encrypted file, as is the size. */
  sha256: string;
  size: number;
}

/** Keys, ivs, digests and data are Base64. A wrong key or altered data fails with "GCM_TAG_INVALID". */
export interface MediaCryptoModule {
  encryptFile(path: string, outPath: string): Promise<EncryptedFile & { key: string }>;
  encryptFileWithKey(path: string, outPath: string, keyB64: string): Promise<EncryptedFile>;
  /** Checks the digest before anything is decrypted: "SHA256_MISMATCH". */
  decryptFile(
    encPath: string,
    keyB64: string,
    ivB64: string,
    sha256B64: string,
    outPath: string,
  ): Promise<void>;
  hmacSha256(keyB64: string, dataB64: string): Promise<string>;
  sealSmall(keyB64: string, plainB64: string): Promise<string>;
  openSmall(keyB64: string, sealedB64: string): Promise<string>;
}

const KEY_BYTES = 32;

function decode(what: string, base64: string, length?: number): Bytes {
  let bytes: Bytes;
  try {
    bytes = fromBase64(base64);
  } catch {
    throw new PlatformError("EINVAL", `the ${what} is not Base64`);
  }
  if (length === undefined || bytes.length === length) return bytes;
  throw new PlatformError("EINVAL", `the ${what} must have ${length} bytes`);
}

function aesKey(keyB64: string): Promise<CryptoKey> {
  return crypto.subtle.importKey("raw", decode("key", keyB64, KEY_BYTES), "AES-GCM", false, [
    "encrypt",
    "decrypt",
  ]);
}

export const MediaCrypto = defineNativeModule<MediaCryptoModule>("MediaCrypto", {
  async encryptFile(path, outPath) {
    const key = toBase64(randomBytes(KEY_BYTES));
    return { key, ...(await encryptFile(path, outPath, await aesKey(key))) };
  },
  async encryptFileWithKey(path, outPath, keyB64) {
    return encryptFile(path, outPath, await aesKey(keyB64));
  },
  async decryptFile(encPath, keyB64, ivB64, sha256B64, outPath) {
    const iv = decode("iv", ivB64, IV_BYTES);
    await decryptFile(encPath, outPath, await aesKey(keyB64), iv, decode("digest", sha256B64));
  },
  async hmacSha256(keyB64, dataB64) {
    return toBase64(hmac(sha256, decode("key", keyB64), decode("data", dataB64)));
  },
  async sealSmall(keyB64, plainB64) {
    return toBase64(await seal(await aesKey(keyB64), decode("data", plainB64)));
  },
  async openSmall(keyB64, sealedB64) {
    return toBase64(await unseal(await aesKey(keyB64), decode("data", sealedB64)));
  },
});
