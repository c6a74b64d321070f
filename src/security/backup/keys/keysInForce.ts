import { createSerialQueue } from "../../../platform/serialQueue";
import type { BackupState } from "../../../wire/backup";
import { savedBackupOf } from "../policy";
import { randomKeyB64, unwrapViaCloud, unwrapViaRecovery } from "./backupCrypto";
import { readCloudKey, readPinSecret } from "./keyStorage";
import { chosen, confirmed, keyInForce, type SavedKey } from "./recoveryKey";
import { changeRecoveryKey, readRecoveryKey, readRecoveryKeyRecord } from "./recoveryKeyStorage";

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
  saved: SavedKey | undefined;
  /** It is absent when the user has one that this phone does not know, or none was made yet. */
  recoveryKey: string | undefined;
}

export async function keysInForce(userId: string, remote: BackupState): Promise<KeysInForce> {
  const [cloudKey, storedSecret, record] = await Promise.all([
    readCloudKey(userId),
    readPinSecret(userId),
    readRecoveryKeyRecord(userId),
  ]);
  const backup = savedBackupOf(remote);
  const closed = { cloudKey, pinSecret: null, opensBackup: false };
  const withRecoveryKey = (saved: SavedKey | undefined) => ({
    saved,
    recoveryKey: keyInForce(record, saved),
  });
  if (!backup) return { ...closed, ...withRecoveryKey(undefined) };

  for (const pinSecret of storedSecret ? [storedSecret, null] : [null]) {
    const key = cloudKey && (await opensTo(unwrapViaCloud(backup.wrappedRecoveryKey, cloudKey, pinSecret)));
    if (key) return { cloudKey, pinSecret, opensBackup: true, ...withRecoveryKey({ key }) };
  }
  const { key } = record;
  const newest = backup.versions[0];
  const isCurrent =
    key && newest && (await opensTo(unwrapViaRecovery(newest.wrappedByRecovery, key))) !== null;
  return { ...closed, ...withRecoveryKey(isCurrent ? { key } : {}) };
}

/** Gives null under another key. */
const opensTo = (unwrapping: Promise<string>): Promise<string | null> => unwrapping.catch(() => null);

/** So that the phone's own backups open with the key that the user has written down. */
export async function adoptRecoveryKey(userId: string, remote: BackupState): Promise<string | undefined> {
  const { recoveryKey } = await keysInForce(userId, remote);
  if (recoveryKey && recoveryKey !== (await readRecoveryKey(userId)))
    await changeRecoveryKey(userId, confirmed(recoveryKey));
  return recoveryKey;
}

/** Gives the key for what is wrapped next. It is stored before the server hears of it. */
export async function chooseRecoveryKey(userId: string, remote: BackupState): Promise<string> {
  const { saved } = await keysInForce(userId, remote);
  return (await changeRecoveryKey(userId, chosen(saved, randomKeyB64()))).key;
}
