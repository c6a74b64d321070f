import type { Stay } from "../../session/account/stay";
import type { BackupVersion, SavedBackup } from "../../wire/backup";
import { importEncryptedArchive, showImported } from "./archive/encryptedArchive";
import type { ArchiveCounts } from "./archive/format";
import { backupApi } from "./backupApi";
import {
  hasCloudKeyFor,
  isKeyFailure,
  opensAllVersions,
  openVersion,
  requireCloudKey,
  unlockPinSecret,
} from "./backupPin";
import { unwrapViaCloud, unwrapViaRecovery } from "./keys/backupCrypto";
import { adoptRecoveryKey } from "./keys/keysInForce";
import { typed } from "./keys/recoveryKey";
import { changeRecoveryKey } from "./keys/recoveryKeyStorage";
import { confirmPin } from "./pinEntry";
import { type RestorePath, restorePathFor } from "./policy";
import type { OnBackupProgress } from "./progress";
import { owedListEntries } from "./restoredChats";

export type RestoreUnlock = { kind: "cloud"; pin?: string } | { kind: "recovery"; recoveryKey: string };

/** Where neither the cloud nor a PIN helps any more, the phone that has made the versions still opens them by itself. */
export async function restorePathOf(userId: string, backup: SavedBackup): Promise<RestorePath> {
  const path = restorePathFor({ hasCloudKey: await hasCloudKeyFor(userId, backup), pin: backup.pin });
  return path === "recovery" && (await opensAllVersions(userId, backup)) ? "cloud" : path;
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
  const findLink = async () => (await stay.guard(backupApi).getDownloadUrl(version.backupId)).data;
  const renewUrl = async () => (await findLink()).downloadUrl;
  const { iv, sha256 } = version;
  const source = { ...(await findLink()), renewUrl, keyB64, iv, sha256 };
  const { counts } = await importEncryptedArchive(stay, source, onProgress);
  await owedListEntries.owe(["restored chats"]);
  await showImported(stay);
  return counts;
}

/** The phone keeps the recovery key that it learns here, so that its own backups open with the same one. */
async function archiveKeyFor(stay: Stay, backup: SavedBackup, unlock: RestoreUnlock, version: BackupVersion) {
  const { userId } = stay;
  if (unlock.kind === "recovery") {
    const archiveKey = await unwrapViaRecovery(version.wrappedByRecovery, unlock.recoveryKey);
    await changeRecoveryKey(userId, typed(unlock.recoveryKey));
    return archiveKey;
  }

  const archiveKey = await openByCloud(stay, backup, version, unlock.pin).catch(async (error) => {
    // The version may be under a PIN that has been reset since. The phone that made it has other keys to it.
    const ownKey = isKeyFailure(error) && (await openVersion(userId, backup, version));
    if (!ownKey) throw error;
    return ownKey;
  });
  await adoptRecoveryKey(userId, backup).catch((error) =>
    console.warn("[backup] ключ восстановления аккаунта не сохранился:", error),
  );
  return archiveKey;
}

async function openByCloud(stay: Stay, backup: SavedBackup, version: BackupVersion, pin?: string) {
  if (!(await hasCloudKeyFor(stay.userId, backup))) throw new Error("CLOUD_KEY_MISSING");
  let pinSecret: string | null = null;
  if (backup.pin.type === "backupPinSet") {
    if (!pin) throw new Error("PIN_REQUIRED");
    await confirmPin(stay, pin);
    pinSecret = await unlockPinSecret(stay, backup, pin);
  }
  return unwrapViaCloud(version.wrappedByCloud, await requireCloudKey(stay.userId), pinSecret);
}
