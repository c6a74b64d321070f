// This folder keeps each account's encrypted archives and their wrapped keys. It can open neither.

import type { BackupPinState, BackupState, BackupVersion, NewBackupVersion } from "../../src/wire/backup";
import { currentPin } from "../accounts/pin";
import type { Backend, Caller } from "../backend";
import { refuse } from "../core/refusal";
import { randomHex } from "../core/secrets";
import { DAY_MS, iso } from "../core/time";
import { keepBlobUntil, openDownload, openUpload, removeBlob, uploadedSize } from "../files/blobs";
import type { Account } from "../state/account";
import type { Backups } from "../state/backups";

/**
 * An upload of exactly this size, 2,147,483,648 bytes, is still accepted.
 */
export const BACKUP_MAX_BYTES = 2 * 1024 ** 3;
const KEPT_VERSIONS = 3;
/**
 * Counted from the moment the upload URL is given out, not from the arrival of the bytes.
 */
const UNSAVED_UPLOAD_LIFE_MS = DAY_MS;

/**
 * Tells the client only which of the three states holds. The sealed secret and the number of
 * attempts left stay on the server.
 */
function pinStateOf({ pin }: Backups): BackupPinState {
  if (!pin) return { type: "backupPinNone" };
  return { type: pin === "locked" ? "backupPinLocked" : "backupPinSet" };
}

export function backupState(backend: Backend, account: Account): BackupState {
  // A reset of the PIN that has come due locks the backups.
  currentPin(backend, account);
  const { backups } = account;
  if (!backups) return { type: "backup.backupEmpty" };
  const { versions, wrappedRecoveryKey } = backups;
  return { type: "backup.backup", versions, wrappedRecoveryKey, pin: pinStateOf(backups) };
}

/** An account has one unsaved upload at most: a new one drops the one before. */
export async function openBackupUpload({ backend, account }: Caller, origin: string, size: number) {
  if (size > BACKUP_MAX_BYTES) refuse("BACKUP_TOO_LARGE", { limit: BACKUP_MAX_BYTES });
  // The old id is read and replaced with no await in between, so of two requests at once the later
  // one sees and drops the upload of the earlier.
  const abandoned = account.unsavedBackupId;
  const backupId = randomHex();
  account.unsavedBackupId = backupId;
  const expiresAt = backend.now() + UNSAVED_UPLOAD_LIFE_MS;
  const uploadUrl = openUpload(backend, origin, { name: backupId, size, expiresAt });
  if (abandoned) await removeBlob(backend, abandoned);
  return { backupId, uploadUrl };
}

export async function saveBackup({ backend, account }: Caller, input: NewBackupVersion): Promise<void> {
  // The wrapped recovery key is stored once for the whole account. What remains in `version` is
  // stored for each archive.
  const { formatVersion: _, wrappedRecoveryKey, rotateRecoveryKey, ...version } = input;
  // The call is repeated when its answer was lost.
  if (findVersion(account, version.backupId)) return;
  // An id that this account did not open gets the same refusal as an upload that is absent or has
  // another size.
  const isUploaded = uploadedSize(backend, version.backupId) === version.size;
  if (version.backupId !== account.unsavedBackupId || !isUploaded) refuse("BACKUP_NOT_FOUND");

  // `currentPin` comes first because a reset that is due changes the PIN state of the backups.
  // With no PIN in force, the new record carries no PIN state.
  const pin = currentPin(backend, account) && account.backups?.pin;
  const earlier = account.backups?.versions ?? [];
  // Normally two earlier versions stay beside the new one, so with three earlier ones the oldest
  // goes. A rotated recovery key keeps none, as the single wrapped key is replaced for all.
  const keptCount = rotateRecoveryKey ? 0 : KEPT_VERSIONS - 1;
  const versions = [{ ...version, createdAt: iso(backend.now()) }, ...earlier.slice(0, keptCount)];
  const dropped = earlier.slice(keptCount);

  // Lifts the one-day limit, or the saved archive would vanish with the unsaved ones.
  keepBlobUntil(backend, version.backupId, undefined);
  account.unsavedBackupId = undefined;
  // The record changes before the old archives are removed, so it does not list a version whose
  // bytes are already going.
  account.backups = { versions, wrappedRecoveryKey, pin };
  await removeArchives(backend, dropped);
}

/**
 * Searches only the caller's own versions, so the id of another account's archive is refused like
 * an unknown one.
 */
export function openBackupDownload({ backend, account }: Caller, origin: string, backupId: string) {
  const { size } = findVersion(account, backupId) ?? refuse("BACKUP_NOT_FOUND");
  return { downloadUrl: openDownload(backend, origin, backupId), size };
}

/**
 * Versions are kept newest first, so the first entry is taken out in place. With no backups this
 * does nothing and still succeeds.
 */
export async function deleteNewestBackup({ backend, account }: Caller): Promise<void> {
  const newest = account.backups?.versions.splice(0, 1) ?? [];
  // With the last version go the wrapped recovery key and the PIN state, and the account counts as
  // having no backup.
  if (account.backups?.versions.length === 0) account.backups = undefined;
  await removeArchives(backend, newest);
}

/**
 * The unsaved upload is not among the versions, so it has to be added by hand or its bytes would
 * stay until they expire.
 */
export async function deleteAllBackups(backend: Backend, account: Account): Promise<void> {
  const versions = account.backups?.versions ?? [];
  const unsaved = account.unsavedBackupId ? [{ backupId: account.unsavedBackupId }] : [];
  account.backups = undefined;
  account.unsavedBackupId = undefined;
  await removeArchives(backend, [...versions, ...unsaved]);
}

function findVersion({ backups }: Account, backupId: string): BackupVersion | undefined {
  return backups?.versions.find((version) => version.backupId === backupId);
}

async function removeArchives(backend: Backend, versions: { backupId: string }[]): Promise<void> {
  await Promise.all(versions.map(({ backupId }) => removeBlob(backend, backupId)));
}
