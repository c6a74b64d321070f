import type { BackupState } from "../../../wire/backup";
import { unwrapViaCloud } from "./backupCrypto";
import {
  ensureRecoveryKey,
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

/** Opens the server's copy of the recovery key and keeps it. Gives null when these keys do not open it. */
export async function adoptRecoveryKey(
  userId: string,
  remote: BackupState,
  { cloudKey, pinSecret }: CloudKeys,
): Promise<string | null> {
  if (remote.type !== "backup.backup" || !remote.wrappedRecoveryKey) return null;
  try {
    const key = await unwrapViaCloud(remote.wrappedRecoveryKey, cloudKey, pinSecret);
    await saveRecoveryKey(userId, key);
    return key;
  } catch (error) {
    console.warn("[backup] ключ восстановления аккаунта не развернулся:", error);
    return null;
  }
}

/** Gives the key for a new version: the one that the user has written down, if it can be found. */
export async function accountRecoveryKey(
  userId: string,
  remote: BackupState,
  keys: CloudKeys,
): Promise<string> {
  const known = (await readRecoveryKey(userId)) ?? (await adoptRecoveryKey(userId, remote, keys));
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
  const stored = await readRecoveryKey(userId);
  if (stored) return stored;

  const [remote, cloudKey, secret] = await Promise.all([
    readRemote(),
    readCloudKey(userId),
    readPinSecret(userId),
  ]);
  const hasPin = remote.type === "backup.backup" && remote.pin.type !== "backupPinNone";
  const opened =
    cloudKey && (await adoptRecoveryKey(userId, remote, { cloudKey, pinSecret: hasPin ? secret : null }));
  if (opened) return opened;
  return makesBackups ? ensureRecoveryKey(userId) : null;
}
