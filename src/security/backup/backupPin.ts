import { ApiErrorCode, getErrorCode, isApiError } from "../../foundation/errors/apiError";
import { errorMessageOf } from "../../foundation/errors/errorMessage";
import type { Stay } from "../../session/account/stay";
import { accountPinApi } from "../../session/pin/accountPinApi";
import { setPin } from "../../session/pin/setPin";
import type { BackupRewrap } from "../../wire/account";
import type { BackupVersion, SavedBackup } from "../../wire/backup";
import type { AccountPinState } from "../../wire/records";
import { backupApi } from "./backupApi";
import {
  deriveCloudKek,
  pinProof,
  randomKeyB64,
  unwrapViaCloud,
  unwrapViaRecovery,
  wrapKey,
} from "./keys/backupCrypto";
import {
  deletePinSecret,
  ensureCloudKey,
  isCloudKeyRefused,
  noteCloudKeyRefused,
  readCloudKey,
  savePinSecret,
} from "./keys/keyStorage";
import { chooseRecoveryKey, keysInForce } from "./keys/keysInForce";
import { readRecoveryKey } from "./keys/recoveryKeyStorage";

// The PIN secret is part of the key that wraps every version. So a change of the PIN wraps them all anew, and
// the server takes PIN and wraps in one call. The phone's own secret changes only after the server's answer.

export type PinRemovalProof = { currentPin: string } | { password: string };

interface OpenedVersion {
  version: BackupVersion;
  /** A version that this phone cannot open has none. */
  archiveKey?: string;
}

export async function requireCloudKey(userId: string): Promise<string> {
  const cloudKey = await readCloudKey(userId);
  if (!cloudKey) throw new Error("CLOUD_KEY_MISSING");
  return cloudKey;
}

/** A cloud key that the server has refused beside the right PIN does not count. */
export async function hasCloudKeyFor(userId: string, { wrappedRecoveryKey }: SavedBackup): Promise<boolean> {
  return (await readCloudKey(userId)) !== null && !(await isCloudKeyRefused(userId, wrappedRecoveryKey));
}

/**
 * The server counts wrong proofs, and closes the backup to every PIN after a few. A proof is made with the cloud key too,
 * so the PIN has to be confirmed before: what is refused then is the cloud key, which is never tried again.
 */
export async function unlockPinSecret(
  stay: Stay,
  backup: SavedBackup,
  confirmedPin: string,
): Promise<string> {
  const { userId } = stay;
  if (!(await hasCloudKeyFor(userId, backup))) throw new Error("CLOUD_KEY_MISSING");
  const proof = await pinProof(await requireCloudKey(userId), confirmedPin);
  try {
    const { data } = await stay.guard(backupApi).unlock(proof);
    await savePinSecret(userId, data.secret);
    return data.secret;
  } catch (error) {
    if (!isApiError(error, ApiErrorCode.BackupPinInvalid)) throw error;
    await noteCloudKeyRefused(userId, backup.wrappedRecoveryKey);
    throw new Error("CLOUD_KEY_MISSING", { cause: error });
  }
}

/**
 * A phone that got its chats from the old one may never have fetched the secret, and opens no version without it. When the
 * server refuses, the change that follows may still succeed with the recovery key. A wrong PIN fails.
 */
export async function fetchMissingPinSecret(stay: Stay, backup: SavedBackup, pin?: string): Promise<void> {
  if (backup.pin.type !== "backupPinSet" || !pin || !(await hasCloudKeyFor(stay.userId, backup))) return;
  if ((await keysInForce(stay.userId, backup)).opensBackup) return;
  await stay.guard(accountPinApi).check(pin);
  await unlockPinSecret(stay, backup, pin).catch((error) => {
    if (!getErrorCode(error) && !isKeyFailure(error)) throw error;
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
  const secret = randomKeyB64();
  const { data } = await rewrapFor(stay.userId, backup, secret, hasOwnHistory, async (rewrap, cloudKey) =>
    setPin(stay.guard(accountPinApi), {
      pin,
      ...(currentPin && { currentPin }),
      backup: { proof: await pinProof(cloudKey, pin), secret, ...rewrap },
    }),
  );
  await savePinSecret(stay.userId, secret);
  return data;
}

export async function removeBackupPin(
  stay: Stay,
  backup: SavedBackup,
  proof: PinRemovalProof,
  hasOwnHistory = false,
): Promise<void> {
  await rewrapFor(stay.userId, backup, undefined, hasOwnHistory, (rewrap) =>
    stay.guard(accountPinApi).delete({ ...proof, backup: rewrap }),
  );
  await deletePinSecret(stay.userId);
}

/** Tells that the phone has no key that opens the backup. */
export const isKeyFailure = (error: unknown): boolean =>
  ["CLOUD_KEY_MISSING", "GCM_TAG_INVALID"].includes(errorMessageOf(error));

/** After a change of the PIN, a version that this phone cannot open is left to the user's recovery key. */
export async function opensAllVersions(userId: string, backup: SavedBackup): Promise<boolean> {
  return (await openVersions(userId, backup)).every(({ archiveKey }) => archiveKey !== undefined);
}

/**
 * With `hasOwnHistory`, a version that does not open keeps its wrap. A phone of another platform has none of the old
 * keys, and could otherwise neither change the PIN nor back up.
 */
async function rewrapFor<Answer>(
  userId: string,
  backup: SavedBackup,
  newSecret: string | undefined,
  hasOwnHistory: boolean,
  send: (rewrap: BackupRewrap, cloudKey: string) => Promise<Answer>,
): Promise<Answer> {
  const cloudKey = hasOwnHistory ? (await ensureCloudKey(userId)).key : await requireCloudKey(userId);
  const opened = await openVersions(userId, backup);
  const { recoveryKey } = await keysInForce(userId, backup);
  const isAllOpen = recoveryKey && opened.every(({ archiveKey }) => archiveKey !== undefined);
  if (!hasOwnHistory && !isAllOpen) throw new Error("GCM_TAG_INVALID");

  const kek = await deriveCloudKek(cloudKey, newSecret);
  const versions = opened.map(async ({ version, archiveKey }) => ({
    backupId: version.backupId,
    wrappedByCloud: archiveKey ? await wrapKey(kek, archiveKey) : version.wrappedByCloud,
  }));
  const rewrap = {
    versions: await Promise.all(versions),
    wrappedRecoveryKey: await wrapKey(kek, await chooseRecoveryKey(userId, backup)),
  };
  return send(rewrap, cloudKey);
}

async function openVersions(userId: string, backup: SavedBackup): Promise<OpenedVersion[]> {
  return Promise.all(
    backup.versions.map(async (version) => ({
      version,
      archiveKey: await openVersion(userId, backup, version),
    })),
  );
}

/**
 * Tries every key that this phone has. An older version may be under a recovery key that has been replaced since, and
 * which the phone still has.
 */
export async function openVersion(
  userId: string,
  backup: SavedBackup,
  version: BackupVersion,
): Promise<string | undefined> {
  const { cloudKey, pinSecret, recoveryKey } = await keysInForce(userId, backup);
  const recoveryKeys = [recoveryKey, await readRecoveryKey(userId)].filter((key) => key !== undefined);
  const ways = recoveryKeys.map((key) => unwrapViaRecovery(version.wrappedByRecovery, key));
  if (cloudKey) ways.push(unwrapViaCloud(version.wrappedByCloud, cloudKey, pinSecret));
  return Promise.any(ways).catch(() => undefined);
}
