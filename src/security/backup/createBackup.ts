import type { Stay } from "../../session/account/stay";
import { accountPinApi } from "../../session/pin/accountPinApi";
import { forgetRememberedPin } from "../../session/pin/rememberedPin";
import { untilAnswered } from "../../session/transport/untilAnswered";
import type { BackupState, SavedBackup } from "../../wire/backup";
import {
  buildEncryptedArchive,
  discardArchive,
  type EncryptedArchive,
  uploadArchive,
} from "./archive/encryptedArchive";
import { ARCHIVE_FORMAT_VERSION, type ArchiveCounts } from "./archive/format";
import { backupApi } from "./backupApi";
import { isKeyFailure, setBackupPin, unlockPinSecret } from "./backupPin";
import { backupStoreOf } from "./backupStore";
import { deriveCloudKek, randomKeyB64, wrapArchiveKey, wrapKey } from "./keys/backupCrypto";
import { type CloudKeyStatus, type EnsuredCloudKey, ensureCloudKey } from "./keys/keyStorage";
import { chooseRecoveryKey, keysInForce, withBackupKeys } from "./keys/keysInForce";
import { confirmed, held, replacedBy } from "./keys/recoveryKey";
import { changeRecoveryKey } from "./keys/recoveryKeyStorage";
import { type AskPin, provedPin } from "./pinEntry";
import { backupPinPlan, backupPinReason, savedBackupOf } from "./policy";
import type { OnBackupProgress } from "./progress";
import { hasOwnHistory, noteOwnVersion } from "./restoreQuestion";

// A backup is an encrypted archive on the server, whose key is wrapped once for the cloud key with the PIN
// secret, and once for the recovery key. This file makes a version; `backupService.ts` decides when.

export interface BackupRunOptions {
  rotateRecoveryKey?: boolean;
  askPin?: AskPin;
}

export interface BackupRunResult {
  state: BackupState;
  counts: ArchiveCounts;
  /** It opens the version that was made. */
  recoveryKey: string;
  cloudSynced: boolean;
  cloudStatus: CloudKeyStatus;
}

interface VersionKeys {
  remote: BackupState;
  cloud: EnsuredCloudKey;
  pinSecret: string | null;
  /** The account has it, and there is no backup yet that it could protect. */
  pinForLater: string | null;
}

export async function createBackup(
  stay: Stay,
  onProgress?: OnBackupProgress,
  { rotateRecoveryKey = false, askPin }: BackupRunOptions = {},
): Promise<BackupRunResult> {
  const findKeys = () => keysForVersion(stay, askPin);
  // The user is asked for the PIN before the long work begins.
  await withBackupKeys(findKeys);
  const archive = await buildEncryptedArchive(stay, onProgress);
  try {
    const { backupId, uploadUrl } = (await stay.guard(backupApi).getUploadUrl(archive.size)).data;
    await uploadArchive(uploadUrl, archive, onProgress);
    return await withBackupKeys(async () => {
      // The PIN may have changed during the upload.
      const keys = await findKeys();
      const { saved, recoveryKey } = await saveVersion(stay, backupId, archive, keys, rotateRecoveryKey);
      const state = await protectFirst(stay, saved, keys.pinForLater).catch((error) => {
        // The old recovery key is void by now, so the user has to be shown the new one. The next run asks for the PIN.
        if (!rotateRecoveryKey) throw error;
        console.warn("[backup] копия пока без защиты PIN:", error);
        return saved;
      });
      forgetRememberedPin();
      const { synced: cloudSynced, status: cloudStatus } = keys.cloud;
      return { state, counts: archive.counts, recoveryKey, cloudSynced, cloudStatus };
    });
  } finally {
    await discardArchive(archive);
  }
}

/** A backup that the PIN does not protect, or not with keys that this phone has, is first made to fit. */
async function keysForVersion(stay: Stay, askPin?: AskPin): Promise<VersionKeys> {
  const [cloud, remote, accountPin] = await Promise.all([
    ensureCloudKey(stay.userId),
    readRemote(stay),
    stay.guard(accountPinApi).get(),
  ]);
  const keys = await keysInForce(stay.userId, remote);
  const plan = backupPinPlan({
    remote,
    accountPinSet: accountPin.data.type !== "accountPinNone",
    hasLocalHalf: keys.opensBackup,
  });
  const reason = backupPinReason(plan);
  const pin = reason && (await provedPin(stay, reason, askPin));
  const backup = savedBackupOf(remote);
  if (!pin || !backup)
    return { remote, cloud, pinSecret: plan === "local" ? keys.pinSecret : null, pinForLater: pin };

  if (plan !== "unlock" || !(await unlockBackup(stay, backup, pin)))
    await setBackupPin(stay, backup, pin, pin, await hasOwnHistory(stay));
  const { opensBackup } = await keysInForce(stay.userId, await readRemote(stay));
  if (!opensBackup) throw new Error("половина PIN не сохранилась");
  return keysForVersion(stay, askPin);
}

async function unlockBackup(stay: Stay, backup: SavedBackup, confirmedPin: string): Promise<boolean> {
  try {
    await unlockPinSecret(stay, backup, confirmedPin);
  } catch (error) {
    if (isKeyFailure(error)) return false;
    throw error;
  }
  return (await keysInForce(stay.userId, backup)).opensBackup;
}

async function readRemote(stay: Stay): Promise<BackupState> {
  return (await stay.guard(backupApi).getBackup()).data;
}

async function protectFirst(stay: Stay, saved: SavedBackup, pin: string | null): Promise<BackupState> {
  if (!pin) return saved;
  await setBackupPin(stay, saved, pin, pin);
  return savedBackupOf(await readRemote(stay)) ?? saved;
}

async function saveVersion(
  stay: Stay,
  backupId: string,
  archive: EncryptedArchive,
  { remote, cloud, pinSecret }: VersionKeys,
  rotateRecoveryKey: boolean,
): Promise<{ saved: SavedBackup; recoveryKey: string }> {
  const { userId } = stay;
  const recoveryKey = rotateRecoveryKey ? randomKeyB64() : await chooseRecoveryKey(userId, remote);
  const keys = { cloudKey: cloud.key, pinSecret: pinSecret ?? undefined, recoveryKey };
  const version = {
    backupId,
    size: archive.size,
    formatVersion: ARCHIVE_FORMAT_VERSION,
    iv: archive.ivB64,
    sha256: archive.sha256B64,
    ...(await wrapArchiveKey({ archiveKey: archive.keyB64, ...keys })),
    wrappedRecoveryKey: await wrapKey(await deriveCloudKek(keys.cloudKey, keys.pinSecret), recoveryKey),
    ...(rotateRecoveryKey && { rotateRecoveryKey }),
  };

  await noteOwnVersion(stay, backupId);
  if (rotateRecoveryKey) {
    await changeRecoveryKey(userId, held(recoveryKey));
    // If no answer comes, the only backup left may be under a key that nobody has seen. So the next one is due at once.
    const store = await backupStoreOf(stay);
    await store()?.update({ lastSuccessAt: null });
  }
  // Without an answer, a new recovery key may have dropped all other versions already, so the call is made again.
  const { data } = await untilAnswered(() => stay.guard(backupApi).saveBackup(version));
  const saved = savedBackupOf(data);
  if (!saved) throw new Error("сервер не подтвердил копию");
  await changeRecoveryKey(userId, (rotateRecoveryKey ? replacedBy : confirmed)(recoveryKey));
  return { saved, recoveryKey };
}
