/*
 * Checks the backup key derivations against Node's own HKDF and HMAC, then wraps and opens an
 * archive key, and finally writes and parses a recovery key. Fixed inputs make the derived values
 * repeatable, while the wrapping test uses random keys.
 */
import { createHmac, hkdfSync } from "node:crypto";
import { expect, it } from "vitest";
import { hkdf32, KEY_LABELS } from "./hkdf";
import {
  deriveCloudKek,
  deriveRecoveryKek,
  formatRecoveryKey,
  parseRecoveryKey,
  pinProof,
  randomKeyB64,
  unwrapViaCloud,
  unwrapViaRecovery,
  wrapArchiveKey,
} from "./keyWrapping";
import { nativeSmallCrypto as crypto } from "./nativeCrypto";

/**
 * The two differ so that joining them in the wrong order would give another key in the PIN case.
 */
const [A, B] = [Buffer.alloc(32, 0xab), Buffer.alloc(32, 0x01)];
const [a, b] = [A.toString("base64"), B.toString("base64")];
const hkdf = (material: Buffer, label: string) =>
  Buffer.from(hkdfSync("sha256", material, Buffer.alloc(32), label, 32));

// The labels are spelt out on purpose: stored backups and journals depend on them.
it.each([
  ["cloud KEK", () => deriveCloudKek(crypto, a), hkdf(A, "zuna-backup-kek-v1")],
  [
    "cloud KEK with a PIN",
    () => deriveCloudKek(crypto, a, b),
    hkdf(Buffer.concat([A, B]), "zuna-backup-kek-v1"),
  ],
  ["recovery KEK", () => deriveRecoveryKek(crypto, a), hkdf(A, "zuna-recovery-kek")],
  [
    "journal key",
    () => hkdf32(crypto, a, KEY_LABELS.decryptJournal),
    hkdf(A, "zuna-e2ee-decrypt-journal-v1"),
  ],
  [
    "PIN proof",
    () => pinProof(crypto, a, "пин"),
    createHmac("sha256", hkdf(A, "zuna-backup-pin-v1")).update("пин").digest(),
  ],
])("derives the %s as another implementation does", async (_, derive, expected) => {
  expect(await derive()).toBe(expected.toString("base64"));
});

it("opens an archive key by either road, but not without the PIN", async () => {
  const [archiveKey, recoveryKey] = [randomKeyB64(crypto), randomKeyB64(crypto)];
  const wrapped = await wrapArchiveKey(crypto, { archiveKey, cloudKey: a, pinSecret: b, recoveryKey });
  expect(await unwrapViaCloud(crypto, wrapped.wrappedByCloud, a, b)).toBe(archiveKey);
  expect(await unwrapViaRecovery(crypto, wrapped.wrappedByRecovery, recoveryKey)).toBe(archiveKey);
  // Without the PIN secret the KEK is derived from the cloud key alone, so it differs and GCM
  // rejects the tag.
  await expect(unwrapViaCloud(crypto, wrapped.wrappedByCloud, a, null)).rejects.toThrow(/^GCM_TAG_INVALID$/);
});

/**
 * Sixteen groups of four digits are 64 hexadecimal digits, the 32 bytes of the first key.
 */
const WRITTEN = Array(16).fill("ABAB").join("-");

it("writes a recovery key in sixteen groups", () => {
  expect(formatRecoveryKey(a)).toBe(WRITTEN);
});

// Separators and case are dropped before the length is checked, so 63 or 65 digits give null.
it.each([
  ["as written", WRITTEN, a],
  ["in lower case over several lines", WRITTEN.toLowerCase().replaceAll("-", " \n"), a],
  ["a digit short", WRITTEN.slice(1), null],
  ["a digit long", `${WRITTEN}A`, null],
  ["with a letter that is no digit", WRITTEN.replace("A", "G"), null],
])("reads a recovery key typed %s", (_, typed, key) => {
  expect(parseRecoveryKey(typed)).toBe(key);
});
