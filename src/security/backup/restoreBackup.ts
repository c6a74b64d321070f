import type { Stay } from "../../session/account/stay";
import type { BackupVersion, SavedBackup } from "../../wire/backup";
import { importEncryptedArchive } from "./archive/encryptedArchive";
import type { ArchiveCounts } from "./archive/format";
import { backupApi } from "./backupApi";
import { requireCloudKey, unlockPinSecret } from "./backupPin";
import { unwrapViaCloud, unwrapViaRecovery } from "./keys/backupCrypto";
import { readCloudKey, saveRecoveryKey } from "./keys/keyStorage";
import { adoptRecoveryKey } from "./keys/keysInForce";
import type { OnBackupProgress } from "./progress";

export type RestoreUnlock = { kind: "cloud"; pin?: string } | { kind: "recovery"; recoveryKey: string };

export async function hasCloudKeyFor(userId: string): Promise<boolean> {
  return (await readCloudKey(userId)) !== null;
}

/** Adds the version's history to what the phone has. A wrong key fails before anything is downloaded. */
export async function restoreBackup(
  stay: Stay,
  backup: SavedBackup,
  unlock: RestoreUnlock,
  version = backup.versions[0],
  onProgress?: OnBackupProgress,
): Promise<ArchiveCounts> {
  if (!version) throw new Error("BACKUP_NOT_FOUND");
  const keyB64 = await archiveKeyFor(stay, backup, unlock, version);
  const { downloadUrl, size } = (await stay.guard(backupApi).getDownloadUrl(version.backupId)).data;
  const { iv, sha256 } = version;
  return importEncryptedArchive(stay, { downloadUrl, size, keyB64, iv, sha256 }, onProgress);
}

/** The phone keeps the recovery key that it learns here, so that its own backups open with the same one. */
async function archiveKeyFor(stay: Stay, backup: SavedBackup, unlock: RestoreUnlock, version: BackupVersion) {
  const { userId } = stay;
  if (unlock.kind === "recovery") {
    const archiveKey = await unwrapViaRecovery(version.wrappedByRecovery, unlock.recoveryKey);
    await saveRecoveryKey(userId, unlock.recoveryKey);
    return archiveKey;
  }

  const cloudKey = await requireCloudKey(userId);
  let pinSecret: string | null = null;
  if (backup.pin.type === "backupPinSet") {
    if (!unlock.pin) throw new Error("PIN_REQUIRED");
    pinSecret = await unlockPinSecret(stay, unlock.pin);
  }
  const archiveKey = await unwrapViaCloud(version.wrappedByCloud, cloudKey, pinSecret);
  await adoptRecoveryKey(userId, backup).catch((error) =>
    console.warn("[backup] ключ восстановления аккаунта не сохранился:", error),
  );
  return archiveKey;
}
