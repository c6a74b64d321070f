import type { BackupState } from "../../../wire/backup";
import { unwrapViaCloud } from "./backupCrypto";
import {
  ensureRecoveryKey,
  holdRecoveryKey,
  isRecoveryKeyHeld,
  readCloudKey,
  readPinSecret,
  readRecoveryKey,
  saveRecoveryKey,
} from "./keyStorage";

/** The two together make the key that wraps the backups. Without a PIN there is no secret. */
export interface CloudKeys {
  cloudKey: string;
  pinSecret: string | null;
}

/** Gives null when these keys do not open the server's copy of the recovery key. */
async function openServerCopy(
  remote: BackupState,
  { cloudKey, pinSecret }: CloudKeys,
): Promise<string | null> {
  if (remote.type !== "backup.backup" || !remote.wrappedRecoveryKey) return null;
  return unwrapViaCloud(remote.wrappedRecoveryKey, cloudKey, pinSecret).catch((error) => {
    console.warn("[backup] ключ восстановления аккаунта не развернулся:", error);
    return null;
  });
}

export async function adoptRecoveryKey(userId: string, remote: BackupState, keys: CloudKeys): Promise<void> {
  const key = await openServerCopy(remote, keys);
  if (!key) return;
  await saveRecoveryKey(userId, key).catch((error) =>
    console.warn("[backup] ключ восстановления аккаунта не сохранился:", error),
  );
}

/**
 * Gives the key that the user has written down, if it can be found. The server's copy comes before the stored
 * key, which another phone may have replaced while the account was there.
 */
export async function knownRecoveryKey(
  userId: string,
  remote: BackupState,
  keys: CloudKeys,
): Promise<string | null> {
  const stored = await readRecoveryKey(userId);
  if (stored && (await isRecoveryKeyHeld(userId))) return stored;
  return (await openServerCopy(remote, keys)) ?? stored;
}

/** Gives the key for a new version. */
export async function accountRecoveryKey(
  userId: string,
  remote: BackupState,
  keys: CloudKeys,
): Promise<string> {
  const known = await knownRecoveryKey(userId, remote, keys);
  if (known) return known;
  if (remote.type === "backup.backup") {
    console.log("[backup] ключ восстановления аккаунта не развернулся — заводится новый");
  }
  return ensureRecoveryKey(userId);
}

/** Gives null on a device that makes no backups and cannot find the key: a new one would open nothing. */
export async function recoveryKeyToShow(
  userId: string,
  readRemote: () => Promise<BackupState>,
  makesBackups: boolean,
): Promise<string | null> {
  const [stored, cloudKey, secret] = await Promise.all([
    readRecoveryKey(userId),
    readCloudKey(userId),
    readPinSecret(userId),
  ]);
  if (stored && (await isRecoveryKeyHeld(userId))) return stored;

  // A stored key is shown without a connection too.
  const remote = await readRemote().catch((error) => (stored ? undefined : Promise.reject(error)));
  const hasPin = remote?.type === "backup.backup" && remote.pin.type !== "backupPinNone";
  const opened =
    remote && cloudKey && (await openServerCopy(remote, { cloudKey, pinSecret: hasPin ? secret : null }));
  if (opened) {
    if (!stored) await saveRecoveryKey(userId, opened);
    return opened;
  }
  if (!makesBackups) return stored;

  // The next backup may open the server's copy with the PIN, and must still be made under the key that was shown.
  await holdRecoveryKey(userId);
  return ensureRecoveryKey(userId);
}
