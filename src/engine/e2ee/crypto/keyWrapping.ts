import { bytesToHex, concatBytes, hexToBytes } from "@noble/hashes/utils.js";
import { b64ToBytes, bytesToB64, textToB64 } from "./encoding";
import { hkdf32, KEY_BYTES, KEY_LABELS } from "./hkdf";
import type { SmallCrypto } from "./nativeCrypto";

// The keys of the chat backup, all in Base64. What is derived or wrapped here is opened on other devices,
// so every version of the app must compute the same bytes.

interface ArchiveKeys {
  archiveKey: string;
  cloudKey: string;
  pinSecret?: string;
  recoveryKey: string;
}

interface WrappedArchiveKey {
  wrappedByCloud: string;
  wrappedByRecovery: string;
}

export function randomKeyB64(crypto: SmallCrypto): string {
  return bytesToB64(crypto.randomBytes(KEY_BYTES));
}

export async function deriveCloudKek(crypto: SmallCrypto, cloudKey: string, pinSecret?: string) {
  const material = pinSecret
    ? bytesToB64(concatBytes(b64ToBytes(cloudKey), b64ToBytes(pinSecret)))
    : cloudKey;
  return hkdf32(crypto, material, KEY_LABELS.backupKek);
}

export function deriveRecoveryKek(crypto: SmallCrypto, recoveryKey: string): Promise<string> {
  return hkdf32(crypto, recoveryKey, KEY_LABELS.recoveryKek);
}

export function wrapKey(crypto: SmallCrypto, kek: string, key: string): Promise<string> {
  return crypto.sealSmall(kek, key);
}

export function unwrapKey(crypto: SmallCrypto, kek: string, wrapped: string): Promise<string> {
  return crypto.openSmall(kek, wrapped);
}

/** Either copy opens the archive: one with the cloud key and the PIN, one with what the user wrote down. */
export async function wrapArchiveKey(crypto: SmallCrypto, keys: ArchiveKeys): Promise<WrappedArchiveKey> {
  const wrapUnder = (kek: string) => wrapKey(crypto, kek, keys.archiveKey);
  const [wrappedByCloud, wrappedByRecovery] = await Promise.all([
    deriveCloudKek(crypto, keys.cloudKey, keys.pinSecret).then(wrapUnder),
    deriveRecoveryKek(crypto, keys.recoveryKey).then(wrapUnder),
  ]);
  return { wrappedByCloud, wrappedByRecovery };
}

export async function unwrapViaCloud(
  crypto: SmallCrypto,
  wrapped: string,
  cloudKey: string,
  pinSecret: string | null,
): Promise<string> {
  return unwrapKey(crypto, await deriveCloudKek(crypto, cloudKey, pinSecret ?? undefined), wrapped);
}

export async function unwrapViaRecovery(crypto: SmallCrypto, wrapped: string, recoveryKey: string) {
  return unwrapKey(crypto, await deriveRecoveryKek(crypto, recoveryKey), wrapped);
}

/** Shows the server that the PIN is known, in a form that it cannot try guesses on without the secret. */
export async function pinProof(crypto: SmallCrypto, secret: string, pin: string): Promise<string> {
  return crypto.hmacSha256(await hkdf32(crypto, secret, KEY_LABELS.pinProof), textToB64(pin));
}

/** Groups of four hexadecimal digits, to be written down. */
export function formatRecoveryKey(recoveryKey: string): string {
  const digits = bytesToHex(b64ToBytes(recoveryKey)).toUpperCase();
  return digits.replace(/.{4}(?!$)/g, "$&-");
}

export function parseRecoveryKey(typed: string): string | null {
  const digits = typed.replace(/[\s-]/g, "").toLowerCase();
  return /^[0-9a-f]{64}$/.test(digits) ? bytesToB64(hexToBytes(digits)) : null;
}
