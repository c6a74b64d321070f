/*
 * Encrypts and decrypts files and small data with AES-GCM, and makes HMACs, behind an interface
 * that speaks Base64. Arguments are decoded and checked first, and keys become `CryptoKey`
 * objects. Files are then handed as blobs to a file job that writes into the file being made,
 * while small data is sealed directly in memory. No state is kept between calls, except the key
 * that a text sealer holds.
 */
import { hmac } from "@noble/hashes/hmac.js";
import { fromBase64, toBase64 } from "./base64";
import { blobAt, makeFile, runFileJob } from "./internal/files/largeFiles";
import { defineNativeModule } from "./internal/nativeModules";
import { type Bytes, IV_BYTES, seal, unseal } from "./internal/seal";
import { PlatformError } from "./nativeModule";
import { randomBytes } from "./random";
import { sha256 } from "./sha256";

export interface EncryptedFile {
  /**
   * Needed again by `decryptFile`. The caller cannot choose it, so it has to be stored with the
   * key.
   */
  iv: string;
  /** The digest and the size are those of the encrypted file. */
  sha256: string;
  size: number;
}

/** Keys, ivs, digests and data are Base64. A wrong key or altered data fails with "GCM_TAG_INVALID". */
export interface MediaCryptoModule {
  encryptFile(path: string, outPath: string): Promise<EncryptedFile & { key: string }>;
  encryptFileWithKey(path: string, outPath: string, keyB64: string): Promise<EncryptedFile>;
  /** A wrong digest fails with "SHA256_MISMATCH", whatever else is wrong. A failure leaves no output. */
  decryptFile(
    encPath: string,
    keyB64: string,
    ivB64: string,
    sha256B64: string,
    outPath: string,
  ): Promise<void>;
  hmacSha256(keyB64: string, dataB64: string): Promise<string>;
  sealSmall(keyB64: string, plainB64: string): Promise<string>;
  /** `sealSmall` for many texts under one key, which is imported once and lives as long as the result. */
  textSealer(keyB64: string): Promise<(text: string) => Promise<string>>;
  openSmall(keyB64: string, sealedB64: string): Promise<string>;
}

const KEY_BYTES = 32;

/**
 * Turns bad input into "EINVAL" before any cryptography runs. Without `length` any number of bytes
 * passes, including none.
 */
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

/**
 * The length is checked here because `importKey` would also take 16 bytes and quietly use AES-128.
 * The imported key cannot be exported again.
 */
function aesKey(keyB64: string): Promise<CryptoKey> {
  return crypto.subtle.importKey("raw", decode("key", keyB64, KEY_BYTES), "AES-GCM", false, [
    "encrypt",
    "decrypt",
  ]);
}

/**
 * The key is imported and the source opened before `makeFile` is called, so a bad key or an
 * unreadable source fails before the output is begun.
 */
async function encryptFile(path: string, outPath: string, keyB64: string): Promise<EncryptedFile> {
  const key = await aesKey(keyB64);
  const from = await blobAt(path);
  return makeFile(outPath, (to) => runFileJob("encrypt", { from, to, key }));
}

export const MediaCrypto = defineNativeModule<MediaCryptoModule>("MediaCrypto", {
  async encryptFile(path, outPath) {
    // A new key for each file, returned with the result, since it is kept nowhere here.
    const key = toBase64(randomBytes(KEY_BYTES));
    return { key, ...(await encryptFile(path, outPath, key)) };
  },
  encryptFileWithKey: encryptFile,
  async decryptFile(encPath, keyB64, ivB64, sha256B64, outPath) {
    // An iv of the wrong length fails with "EINVAL" before the encrypted file is opened.
    const iv = decode("iv", ivB64, IV_BYTES);
    const hash = decode("digest", sha256B64);
    const key = await aesKey(keyB64);
    const from = await blobAt(encPath);
    await makeFile(outPath, (to) => runFileJob("decrypt", { from, to, key, iv, hash }));
  },
  async hmacSha256(keyB64, dataB64) {
    // HMAC takes a key of any length, so none is demanded, unlike for the AES keys.
    return toBase64(hmac(sha256, decode("key", keyB64), decode("data", dataB64)));
  },
  async sealSmall(keyB64, plainB64) {
    return toBase64(await seal(await aesKey(keyB64), decode("data", plainB64)));
  },
  async textSealer(keyB64) {
    const key = await aesKey(keyB64);
    // Takes plain text and encodes it as UTF-8, whereas `sealSmall` expects Base64. The key is
    // captured, so sealing a long list imports it once.
    return async (text) => toBase64(await seal(key, new TextEncoder().encode(text)));
  },
  async openSmall(keyB64, sealedB64) {
    return toBase64(await unseal(await aesKey(keyB64), decode("data", sealedB64)));
  },
});
