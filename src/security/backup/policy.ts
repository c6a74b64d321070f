import type { BackupPinState, BackupState, SavedBackup } from "../../wire/backup";

export const AUTO_BACKUP_INTERVAL_MS = 86_400_000;
/** A failed run has built, encrypted and sent everything for nothing. So each further try waits twice as long. */
const FIRST_RETRY_MS = 15 * 60_000;
/** Whoever has started fresh can change their mind for this long, before a new backup replaces the saved one. */
export const FRESH_START_GRACE_MS = 172_800_000;

/**
 * How a run treats the account PIN:
 * - "plain": there is none.
 * - "local": the backup is protected, and this device holds the PIN secret.
 * - "unlock": the backup is protected, and the secret has to be fetched with the PIN.
 * - "protect": the account has a PIN that does not protect the backup yet.
 * - "protectAfter": the account has a PIN, and there is no backup to protect until this one is saved.
 */
export type BackupPinPlan = "plain" | "local" | "unlock" | "protect" | "protectAfter";
export type BackupPinReason = "protect" | "continue";
export type RestorePath = "cloud" | "cloudWithPin" | "recovery";

type Remote = BackupState | null | undefined;

export function savedBackupOf(remote: Remote): SavedBackup | null {
  return remote?.type === "backup.backup" ? remote : null;
}

/** A time far ahead was noted by a clock that has been put right since, and must not hold the backups up until then. */
const hasPassed = (ms: number, since: number | null, now: number) =>
  since === null || Math.abs(now - since) >= ms;

export function backsUpOnThisDevice(e2eeState: string, linked: boolean): boolean {
  return e2eeState === "this-device" && !linked;
}

export function shouldAutoBackup(facts: {
  enabled: boolean;
  isWifi: boolean;
  lastSuccessAt: number | null;
  failedRuns: number;
  lastFailureAt: number | null;
  now: number;
}): boolean {
  const { enabled, isWifi, lastSuccessAt, failedRuns, lastFailureAt, now } = facts;
  const retryMs = Math.min(FIRST_RETRY_MS * 2 ** (failedRuns - 1), AUTO_BACKUP_INTERVAL_MS);
  return (
    enabled &&
    isWifi &&
    hasPassed(AUTO_BACKUP_INTERVAL_MS, lastSuccessAt, now) &&
    hasPassed(retryMs, lastFailureAt, now)
  );
}

/** A new backup would push out a history that this phone does not have. */
export function isSavedBackupProtected(facts: {
  remote: Remote;
  hasOwnHistory: boolean;
  freshStartAt: number | null;
  now: number;
}): boolean {
  const { remote, hasOwnHistory, freshStartAt, now } = facts;
  if (!savedBackupOf(remote)) return false;
  return !hasOwnHistory || !hasPassed(FRESH_START_GRACE_MS, freshStartAt, now);
}

export function shouldOfferRestore(facts: { remote: Remote; hasOwnHistory: boolean }): boolean {
  return savedBackupOf(facts.remote) !== null && !facts.hasOwnHistory;
}

export function restorePathFor({
  hasCloudKey,
  pin,
}: {
  hasCloudKey: boolean;
  pin: BackupPinState;
}): RestorePath {
  if (!hasCloudKey || pin.type === "backupPinLocked") return "recovery";
  return pin.type === "backupPinSet" ? "cloudWithPin" : "cloud";
}

export function backupPinPlan(facts: {
  remote: Remote;
  accountPinSet: boolean;
  hasLocalHalf: boolean;
}): BackupPinPlan {
  const backup = savedBackupOf(facts.remote);
  if (backup?.pin.type === "backupPinSet") return facts.hasLocalHalf ? "local" : "unlock";
  if (!facts.accountPinSet) return "plain";
  return backup ? "protect" : "protectAfter";
}

export function backupPinReason(plan: BackupPinPlan): BackupPinReason | null {
  if (plan === "unlock") return "continue";
  return plan === "protect" || plan === "protectAfter" ? "protect" : null;
}
