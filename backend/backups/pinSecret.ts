import { createCipheriv, createDecipheriv, createHash, randomBytes } from "node:crypto";
import type { BackupRewrap } from "../../src/wire/account";
import { refuse } from "../core/refusal";
import type { Account } from "../state/account";

// The phone mixes a secret into the key that wraps its backups. The server gives that secret out for the proof
// of the right PIN and counts the wrong ones, which is what makes four digits enough.

const UNLOCK_ATTEMPTS = 5;
const IV_BYTES = 12;
const TAG_BYTES = 16;

export type BackupProtection = BackupRewrap & { proof: string; secret: string };

const keyOf = (proof: string) => createHash("sha256").update(proof).digest();

function seal(secret: string, proof: string): string {
  const iv = randomBytes(IV_BYTES);
  const cipher = createCipheriv("aes-256-gcm", keyOf(proof), iv);
  return Buffer.concat([iv, cipher.update(secret), cipher.final(), cipher.getAuthTag()]).toString("base64");
}

/** Gives nothing for a wrong proof. */
function open(sealed: string, proof: string): string | undefined {
  const bytes = Buffer.from(sealed, "base64");
  const cipher = createDecipheriv("aes-256-gcm", keyOf(proof), bytes.subarray(0, IV_BYTES));
  cipher.setAuthTag(bytes.subarray(-TAG_BYTES));
  try {
    return Buffer.concat([cipher.update(bytes.subarray(IV_BYTES, -TAG_BYTES)), cipher.final()]).toString();
  } catch {
    return undefined;
  }
}

export function releasePinSecret({ backups }: Account, proof: string): string {
  if (!backups?.pin) refuse("BACKUP_PIN_NOT_SET");
  if (backups.pin === "locked") refuse("BACKUP_PIN_LOCKED");
  const secret = open(backups.pin.sealed, proof);
  if (secret !== undefined) {
    backups.pin.attemptsLeft = UNLOCK_ATTEMPTS;
    return secret;
  }
  const attemptsLeft = --backups.pin.attemptsLeft;
  if (attemptsLeft > 0) refuse("BACKUP_PIN_INVALID", { attemptsLeft });
  backups.pin = "locked";
  return refuse("BACKUP_PIN_LOCKED");
}

/** From now on only the recovery key opens the protected versions. */
export function forgetPinSecret({ backups }: Account): void {
  if (backups?.pin) backups.pin = "locked";
}

/**
 * Replaces all wraps and the secret that goes with them, or refuses before it changes anything.
 * A version that the wraps leave out would open with no PIN at all.
 */
export function rewrapBackups({ backups }: Account, rewrap: BackupRewrap | BackupProtection): void {
  if (!backups) refuse("BACKUP_NOT_FOUND");
  const wraps = new Map(rewrap.versions.map(({ backupId, wrappedByCloud }) => [backupId, wrappedByCloud]));
  backups.versions = backups.versions.map((version) => ({
    ...version,
    wrappedByCloud: wraps.get(version.backupId) ?? refuse("BACKUP_NOT_FOUND"),
  }));
  backups.wrappedRecoveryKey = rewrap.wrappedRecoveryKey;
  backups.pin =
    "secret" in rewrap
      ? { sealed: seal(rewrap.secret, rewrap.proof), attemptsLeft: UNLOCK_ATTEMPTS }
      : undefined;
}
