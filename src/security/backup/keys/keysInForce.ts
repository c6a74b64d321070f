import { createSerialQueue } from "../../../platform/serialQueue";
import type { BackupState } from "../../../wire/backup";
import { savedBackupOf } from "../policy";
import { unwrapViaCloud, unwrapViaRecovery } from "./backupCrypto";
import {
  isRecoveryKeyHeld,
  readCloudKey,
  readPinSecret,
  readRecoveryKey,
  saveRecoveryKey,
} from "./keyStorage";

// Another phone may have changed the PIN or the recovery key while the account was there. So what this phone has
// stored is in force only as far as it opens what the server has, and nobody else decides that.

/**
 * Whoever changes these keys, or wraps something with them, does it in this queue: no PIN would open a version that
 * was wrapped while the PIN changed. An upload does not belong in it.
 */
export const withBackupKeys = createSerialQueue();

export interface KeysInForce {
  cloudKey: string | null;
  /** Together with the cloud key it makes the key that wraps the backup. It is null without a PIN. */
  pinSecret: string | null;
  /** The two keys above open the backup. */
  opensBackup: boolean;
  /** It is null when the user has one that this phone does not know, or none was made yet. */
  recoveryKey: string | null;
}

export async function keysInForce(userId: string, remote: BackupState): Promise<KeysInForce> {
  const [cloudKey, storedSecret, stored, isHeld] = await Promise.all([
    readCloudKey(userId),
    readPinSecret(userId),
    readRecoveryKey(userId),
    isRecoveryKeyHeld(userId),
  ]);
  const backup = savedBackupOf(remote);
  const closed = { cloudKey, pinSecret: null, opensBackup: false };
  if (!backup) return { ...closed, recoveryKey: stored };

  for (const pinSecret of storedSecret ? [storedSecret, null] : [null]) {
    const opened =
      cloudKey && (await opensTo(unwrapViaCloud(backup.wrappedRecoveryKey, cloudKey, pinSecret)));
    if (opened) return { cloudKey, pinSecret, opensBackup: true, recoveryKey: isHeld ? stored : opened };
  }
  const newest = backup.versions[0];
  const isCurrent =
    stored && newest && (await opensTo(unwrapViaRecovery(newest.wrappedByRecovery, stored))) !== null;
  return { ...closed, recoveryKey: isHeld || isCurrent ? stored : null };
}

/** Gives null under another key. */
const opensTo = (unwrapping: Promise<string>): Promise<string | null> => unwrapping.catch(() => null);

/** So that the phone's own backups open with the key that the user has written down. */
export async function adoptRecoveryKey(userId: string, remote: BackupState): Promise<string | null> {
  const { recoveryKey } = await keysInForce(userId, remote);
  if (recoveryKey && recoveryKey !== (await readRecoveryKey(userId)))
    await saveRecoveryKey(userId, recoveryKey);
  return recoveryKey;
}
