import { bytesToB64, textToB64 } from "./encoding";
import type { SmallCrypto } from "./nativeCrypto";

export const KEY_BYTES = 32;

/** What a derived key is for. Changing a label makes everything stored under its keys unreadable. */
export const KEY_LABELS = {
  backupKek: "zuna-backup-kek-v1",
  recoveryKek: "zuna-recovery-kek",
  pinProof: "zuna-backup-pin-v1",
  decryptJournal: "zuna-e2ee-decrypt-journal-v1",
} as const;

/** HKDF-SHA-256 (RFC 5869) with a zero salt and one block of output. The material and the key are Base64. */
export async function hkdf32(crypto: SmallCrypto, material: string, info: string): Promise<string> {
  const extracted = await crypto.hmacSha256(bytesToB64(new Uint8Array(KEY_BYTES)), material);
  return crypto.hmacSha256(extracted, textToB64(`${info}\x01`));
}
