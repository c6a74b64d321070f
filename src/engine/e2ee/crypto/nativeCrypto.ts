import { nativeCodeOf } from "../../../foundation/errors/errorMessage";
import { toText } from "../../../foundation/toText";
import { now } from "../../../platform/clock";
import { cacheDir } from "../../../platform/files";
import { MediaCrypto, type MediaCryptoModule } from "../../../platform/mediaCrypto";
import { randomBytes, uuid } from "../../../platform/random";

/** Keys, data and results are Base64, except for the random bytes. */
export interface SmallCrypto {
  hmacSha256(keyB64: string, dataB64: string): Promise<string>;
  sealSmall(keyB64: string, plainB64: string): Promise<string>;
  /** Gives a function that seals texts, as UTF-8, without importing the key each time. */
  textSealer(keyB64: string): Promise<(text: string) => Promise<string>>;
  /** Fails under another key, and for an altered text. */
  openSmall(keyB64: string, sealedB64: string): Promise<string>;
  randomBytes(n: number): Uint8Array;
}

export interface EncryptedFile {
  /** A temporary file, which the caller deletes. */
  path: string;
  keyB64: string;
  ivB64: string;
  /** The digest and the size are those of the encrypted file. */
  sha256B64: string;
  size: number;
}

/** Callers tell damaged data from other failures by these messages. */
const INTEGRITY_CODES = ["SHA256_MISMATCH", "GCM_TAG_INVALID"];

export function encryptFile(plainPath: string): Promise<EncryptedFile> {
  return callNative(async (native) => {
    const path = temporaryPath();
    const { key, iv, sha256, size } = await native.encryptFile(plainPath, path);
    return { path, keyB64: key, ivB64: iv, sha256B64: sha256, size };
  });
}

/** Encrypts a second file, such as a video's poster, under the same key and an IV of its own. */
export function encryptFileWithKey(plainPath: string, keyB64: string): Promise<EncryptedFile> {
  return callNative(async (native) => {
    const path = temporaryPath();
    const { iv, sha256, size } = await native.encryptFileWithKey(plainPath, path, keyB64);
    return { path, keyB64, ivB64: iv, sha256B64: sha256, size };
  });
}

/** After a failure the caller discards whatever lies at `outPath`. */
export function decryptFile(
  encPath: string,
  keyB64: string,
  ivB64: string,
  sha256B64: string,
  outPath: string,
): Promise<void> {
  return callNative((native) => native.decryptFile(encPath, keyB64, ivB64, sha256B64, outPath));
}

export function hmacSha256(keyB64: string, dataB64: string): Promise<string> {
  return callNative((native) => native.hmacSha256(keyB64, dataB64));
}

export function sealSmall(keyB64: string, plainB64: string): Promise<string> {
  return callNative((native) => native.sealSmall(keyB64, plainB64));
}

export function openSmall(keyB64: string, sealedB64: string): Promise<string> {
  return callNative((native) => native.openSmall(keyB64, sealedB64));
}

export const nativeSmallCrypto: SmallCrypto = {
  hmacSha256,
  sealSmall,
  textSealer: (keyB64) => callNative((native) => native.textSealer(keyB64)),
  openSmall,
  randomBytes,
};

const temporaryPath = () => `${cacheDir}/${now()}-${uuid()}.enc`;

async function callNative<Result>(call: (native: MediaCryptoModule) => Promise<Result>): Promise<Result> {
  const native = MediaCrypto.get();
  if (!native) {
    throw new Error(
      "MediaCrypto нативный модуль недоступен — шифрование медиа невозможно на этой платформе/сборке",
    );
  }
  try {
    return await call(native);
  } catch (error) {
    const code = nativeCodeOf(error);
    if (code && INTEGRITY_CODES.includes(code)) throw new Error(code, { cause: error });
    throw error instanceof Error ? error : new Error(toText(error));
  }
}
