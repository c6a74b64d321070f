import { ApiErrorCode, getStatus, isApiError } from "../../foundation/errors/apiError";
import { wait } from "../../platform/clock";
import { accountPinApi } from "../../session/pin/accountPinApi";
import type { BackupState } from "../../wire/backup";
import { ownedBy } from "../runOwner";
import { buildEncryptedArchive, discardArchive, uploadArchive } from "./archive/encryptedArchive";
import { ARCHIVE_FORMAT_VERSION, type ArchiveCounts } from "./archive/format";
import { backupApi } from "./backupApi";
import { holdsCurrentSecret, setBackupPin, unlockPinSecret } from "./backupPin";
import { deriveCloudKek, randomKeyB64, wrapArchiveKey, wrapKey } from "./keys/backupCrypto";
import {
  type CloudKeyStatus,
  deletePinSecret,
  ensureCloudKey,
  holdRecoveryKey,
  readPinSecret,
  saveRecoveryKey,
} from "./keys/keyStorage";
import { accountRecoveryKey, type CloudKeys } from "./keys/recoveryKey";
import { type AskPin, pinForBackup } from "./pinEntry";
import { backupPinPlan, backupPinReason, savedBackupOf } from "./policy";
import type { OnBackupProgress } from "./progress";
import { noteOwnVersion } from "./restoreQuestion";

// A backup is an encrypted archive on the server, whose key is wrapped once for the cloud key with the PIN
// secret, and once for the recovery key. This file makes a version; `backupService.ts` decides when.

/** A phone that leaves its Wi-Fi is back on a network after about this long. */
const NETWORK_CHANGE_MS = 2000;

export interface BackupRunOptions {
  rotateRecoveryKey?: boolean;
  askPin?: AskPin;
  /** The new version holds all that counts, so those that this phone cannot open may stay closed. */
  hasOwnHistory?: boolean;
}

export interface BackupRunResult {
  state: BackupState;
  counts: ArchiveCounts;
  cloudSynced: boolean;
  cloudStatus: CloudKeyStatus;
}

export async function createBackup(
  userId: string,
  onProgress?: OnBackupProgress,
  { rotateRecoveryKey = false, askPin, hasOwnHistory }: BackupRunOptions = {},
): Promise<BackupRunResult> {
  const [cloud, storedSecret, before, accountPin] = await Promise.all([
    ensureCloudKey(userId),
    readPinSecret(userId),
    readRemote(userId),
    ownedBy(userId, accountPinApi).get(),
  ]);
  const keys = { cloudKey: cloud.key, pinSecret: storedSecret };
  const backup = savedBackupOf(before);
  if (storedSecret && backup?.pin.type === "backupPinNone") await deletePinSecret(userId);

  const plan = backupPinPlan({
    remote: before,
    accountPinSet: accountPin.data.type !== "accountPinNone",
    hasLocalHalf: await holdsCurrentSecret(backup, keys),
  });
  const reason = backupPinReason(plan);
  const withPin = reason && (await pinForBackup(userId, reason, askPin));

  let remote = before;
  let pinSecret = plan === "local" ? storedSecret : null;
  if (withPin && backup) {
    const protect = (pin: string) => setBackupPin(userId, backup, pin, pin, hasOwnHistory);
    await withPin<unknown>(
      plan === "protect" ? protect : (pin) => unlockOrProtect(userId, cloud.key, pin, protect),
    );
    pinSecret = await readPinSecret(userId);
    if (!pinSecret) throw new Error("половина PIN не сохранилась");
    remote = await readRemote(userId);
  }

  const { saved, counts } = await saveVersion(
    userId,
    remote,
    { ...keys, pinSecret },
    rotateRecoveryKey,
    onProgress,
  );
  const result = { counts, cloudSynced: cloud.synced, cloudStatus: cloud.status };
  if (!withPin || plan !== "protectAfter") return { ...result, state: saved };

  await withPin((pin) => setBackupPin(userId, saved, pin, pin));
  return { ...result, state: savedBackupOf(await readRemote(userId)) ?? saved };
}

/**
 * The proof of a PIN is made with the cloud key. On a phone that came without the old one, after a restore by the
 * recovery key, the server refuses the proof of the right PIN too. Such a phone wraps the backup anew for its own key.
 */
async function unlockOrProtect(
  userId: string,
  cloudKey: string,
  pin: string,
  protect: (pin: string) => Promise<unknown>,
): Promise<void> {
  try {
    await unlockPinSecret(userId, cloudKey, pin);
  } catch (refusal) {
    if (!isApiError(refusal, ApiErrorCode.BackupPinInvalid)) throw refusal;
    await protect(pin).catch(() => Promise.reject(refusal));
  }
}

async function readRemote(userId: string): Promise<BackupState> {
  return (await ownedBy(userId, backupApi).getBackup()).data;
}

async function saveVersion(
  userId: string,
  remote: BackupState,
  keys: CloudKeys,
  rotateRecoveryKey: boolean,
  onProgress?: OnBackupProgress,
) {
  const api = ownedBy(userId, backupApi);
  const archive = await buildEncryptedArchive(userId, onProgress);
  try {
    const recoveryKey = rotateRecoveryKey ? randomKeyB64() : await accountRecoveryKey(userId, remote, keys);
    const wraps = await wrapKeys(archive.keyB64, recoveryKey, keys);
    const { backupId, uploadUrl } = (await api.getUploadUrl(archive.size)).data;
    await uploadArchive(uploadUrl, archive, onProgress);

    // If every answer is lost, the server may have a key that the user was never shown.
    if (rotateRecoveryKey) await holdRecoveryKey(userId);
    const version = {
      backupId,
      size: archive.size,
      formatVersion: ARCHIVE_FORMAT_VERSION,
      iv: archive.ivB64,
      sha256: archive.sha256B64,
      ...wraps,
      ...(rotateRecoveryKey && { rotateRecoveryKey }),
    };
    await noteOwnVersion(userId, backupId);
    const { data } = await untilAnswered(() => api.saveBackup(version));
    const saved = savedBackupOf(data);
    if (!saved) throw new Error("сервер не подтвердил копию");
    await saveRecoveryKey(userId, recoveryKey);
    return { saved, counts: archive.counts };
  } finally {
    await discardArchive(archive);
  }
}

/**
 * Without an answer nobody knows whether the server has taken the version, and with a new recovery key it has then
 * dropped all others. So the call is made once more, which changes nothing where the first one arrived.
 */
async function untilAnswered<Answer>(call: () => Promise<Answer>): Promise<Answer> {
  try {
    return await call();
  } catch (error) {
    if (getStatus(error) !== undefined) throw error;
    await wait(NETWORK_CHANGE_MS);
    return call();
  }
}

async function wrapKeys(archiveKey: string, recoveryKey: string, keys: CloudKeys) {
  const { cloudKey } = keys;
  const pinSecret = keys.pinSecret ?? undefined;
  return {
    ...(await wrapArchiveKey({ archiveKey, cloudKey, pinSecret, recoveryKey })),
    wrappedRecoveryKey: await wrapKey(await deriveCloudKek(cloudKey, pinSecret), recoveryKey),
  };
}
