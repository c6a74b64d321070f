import { getErrorCode } from "../../foundation/errors/apiError";
import { errorMessageOf } from "../../foundation/errors/errorMessage";
import type { Stay } from "../../session/account/stay";
import { accountPinApi } from "../../session/pin/accountPinApi";
import type { BackupRewrap } from "../../wire/account";
import type { BackupVersion, SavedBackup } from "../../wire/backup";
import type { AccountPinState } from "../../wire/records";
import { backupApi } from "./backupApi";
import {
  deriveCloudKek,
  pinProof,
  randomKeyB64,
  unwrapKey,
  unwrapViaCloud,
  unwrapViaRecovery,
  wrapKey,
} from "./keys/backupCrypto";
import {
  deletePinSecret,
  ensureCloudKey,
  ensureRecoveryKey,
  readCloudKey,
  readPinSecret,
  readRecoveryKey,
  savePinSecret,
} from "./keys/keyStorage";
import { type CloudKeys, knownRecoveryKey } from "./keys/recoveryKey";

// The PIN secret is part of the key that wraps every version. So a change of the PIN wraps them all anew, and
// the server takes PIN and wraps in one call. The phone's own secret changes only after the server's answer.

export type PinRemovalProof = { currentPin: string } | { password: string };

interface OpenedBackup {
  /** A version that could not be opened has no key. */
  versions: { version: BackupVersion; archiveKey?: string }[];
  recoveryKey: string;
}

export async function requireCloudKey(userId: string): Promise<string> {
  const cloudKey = await readCloudKey(userId);
  if (!cloudKey) throw new Error("CLOUD_KEY_MISSING");
  return cloudKey;
}

export async function unlockPinSecret(stay: Stay, cloudKey: string, pin: string): Promise<string> {
  const { data } = await stay.guard(backupApi).unlock(await pinProof(cloudKey, pin));
  await savePinSecret(stay.userId, data.secret);
  return data.secret;
}

/**
 * After a PIN change on another phone, or one whose answer was lost, the stored secret is an old one.
 * No PIN would open a version that is wrapped with it.
 */
export async function holdsCurrentSecret(backup: SavedBackup | null, { cloudKey, pinSecret }: CloudKeys) {
  if (!backup || !pinSecret) return false;
  return unwrapViaCloud(backup.wrappedRecoveryKey, cloudKey, pinSecret).then(
    () => true,
    () => false,
  );
}

/**
 * A phone that got its chats from the old one has never fetched the secret, and opens no version without it.
 * When the server refuses, the change that follows may still succeed with the recovery key.
 */
export async function fetchMissingPinSecret(stay: Stay, backup: SavedBackup, pin?: string): Promise<void> {
  const [cloudKey, pinSecret] = await Promise.all([readCloudKey(stay.userId), readPinSecret(stay.userId)]);
  if (backup.pin.type !== "backupPinSet" || !cloudKey || !pin) return;
  if (await holdsCurrentSecret(backup, { cloudKey, pinSecret })) return;
  await unlockPinSecret(stay, cloudKey, pin).catch((error) => {
    if (!getErrorCode(error)) throw error;
    console.warn("[backup] половина PIN не получена:", error);
  });
}

export async function setBackupPin(
  stay: Stay,
  backup: SavedBackup,
  pin: string,
  currentPin?: string,
  hasOwnHistory = false,
): Promise<AccountPinState> {
  const cloudKey = await cloudKeyForChange(stay.userId, hasOwnHistory);
  const opened = await openAllVersions(stay.userId, backup, cloudKey, hasOwnHistory);
  const secret = randomKeyB64();
  const wraps = await rewrapCloud(opened, cloudKey, secret);
  const { data } = await stay.guard(accountPinApi).set({
    pin,
    ...(currentPin && { currentPin }),
    backup: { proof: await pinProof(cloudKey, pin), secret, ...wraps },
  });
  await savePinSecret(stay.userId, secret);
  return data;
}

export async function removeBackupPin(
  stay: Stay,
  backup: SavedBackup,
  proof: PinRemovalProof,
  hasOwnHistory = false,
): Promise<void> {
  const cloudKey = await cloudKeyForChange(stay.userId, hasOwnHistory);
  const opened = await openAllVersions(stay.userId, backup, cloudKey, hasOwnHistory);
  await stay.guard(accountPinApi).delete({ ...proof, backup: await rewrapCloud(opened, cloudKey) });
  await deletePinSecret(stay.userId);
}

/** Tells that the phone has no key that opens the backup. */
export const isKeyFailure = (error: unknown): boolean =>
  ["CLOUD_KEY_MISSING", "GCM_TAG_INVALID"].includes(errorMessageOf(error));

async function cloudKeyForChange(userId: string, hasOwnHistory: boolean): Promise<string> {
  return hasOwnHistory ? (await ensureCloudKey(userId)).key : requireCloudKey(userId);
}

/**
 * With `tolerant`, a version that does not open keeps its wrap, and only its recovery key opens it from then on.
 * A phone of another platform has none of the old keys, and could otherwise neither change the PIN nor back up.
 */
async function openAllVersions(
  userId: string,
  backup: SavedBackup,
  cloudKey: string,
  tolerant: boolean,
): Promise<OpenedBackup> {
  const localRecoveryKey = await readRecoveryKey(userId);
  const pinSecret = await readPinSecret(userId);
  const kek = await deriveCloudKek(cloudKey, pinSecret ?? undefined);

  function giveUp(error: unknown): undefined {
    if (!tolerant) throw error;
  }

  function open({ wrappedByCloud, wrappedByRecovery }: BackupVersion): Promise<string> {
    const viaCloud = unwrapKey(kek, wrappedByCloud);
    return localRecoveryKey
      ? viaCloud.catch(() => unwrapViaRecovery(wrappedByRecovery, localRecoveryKey))
      : viaCloud;
  }

  const versions = await Promise.all(
    backup.versions.map(async (version) => ({ version, archiveKey: await open(version).catch(giveUp) })),
  );
  const recoveryKey = await knownRecoveryKey(userId, backup, { cloudKey, pinSecret });
  if (recoveryKey) return { versions, recoveryKey };
  giveUp(new Error("GCM_TAG_INVALID"));
  console.log("[backup] ключ восстановления прежней копии не развернулся — заводится новый");
  return { versions, recoveryKey: await ensureRecoveryKey(userId) };
}

async function rewrapCloud(
  opened: OpenedBackup,
  cloudKey: string,
  pinSecret?: string,
): Promise<BackupRewrap> {
  const kek = await deriveCloudKek(cloudKey, pinSecret);
  const versions = opened.versions.map(async ({ version, archiveKey }) => ({
    backupId: version.backupId,
    wrappedByCloud: archiveKey ? await wrapKey(kek, archiveKey) : version.wrappedByCloud,
  }));
  return {
    versions: await Promise.all(versions),
    wrappedRecoveryKey: await wrapKey(kek, opened.recoveryKey),
  };
}
