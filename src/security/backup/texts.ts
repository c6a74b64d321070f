/*
 * Turns backup state, progress and errors into the lines that the screens show. The functions keep
 * no state, and longer lines are built from shorter ones: the row line contains the status line,
 * which is the version line of the newest backup. The current time is a parameter that defaults to
 * the clock, and the status line passes its own on, so one moment serves the whole line.
 */
import { ApiErrorCode, extractApiError, isApiError } from "../../foundation/errors/apiError";
import { errorMessageOf } from "../../foundation/errors/errorMessage";
import { formatBytes } from "../../foundation/format/bytes";
import { formatWhen } from "../../foundation/format/dates";
import { t } from "../../foundation/i18n/translate";
import { now as currentTime } from "../../platform/clock";
import { cloudKeyStaysInBrowser } from "../../platform/cloudKey";
import type { BackupPinState, BackupState, BackupVersion } from "../../wire/backup";
import type { BackupStore } from "./backupStore";
import { type BackupPinReason, savedBackupOf } from "./policy";
import { type BackupProgress, progressFraction } from "./progress";

/** A key that the phone itself has found is not the user's mistake. */
export function backupErrorText(error: unknown, isKeyTyped = false): string {
  // The failures of the keys and of the cipher have their code as their message.
  const code = errorMessageOf(error);
  // This has to come before the next check, which matches the same code: a typed key that fails is
  // a mismatch, while a key the phone found itself counts as a missing cloud key.
  if (code === "GCM_TAG_INVALID" && isKeyTyped) return t("backup.error.keyMismatch");
  if (code === "GCM_TAG_INVALID" || code === "CLOUD_KEY_MISSING") return t("backup.error.noCloudKey");
  if (isApiError(error, ApiErrorCode.StorageUnconfigured)) return t("backup.error.unavailable");
  return extractApiError(error, t("backup.error.generic"));
}

export function backupPinLine({ type }: BackupPinState, needed: BackupPinReason | null): string {
  if (type === "backupPinSet") return t("backup.pinSet");
  // The order decides: a PIN that is set wins over any need, and a need to "protect" wins over a
  // locked PIN.
  if (needed === "protect") return t("backup.pinUnused");
  if (type === "backupPinLocked") return t("backup.pinLocked");
  // From a browser, no platform account carries the key to another device.
  return t(cloudKeyStaysInBrowser ? "security.pinNone" : "backup.pinNone");
}

/**
 * `backupRowLine` uses `sheet` too, so that text must also make sense outside the PIN sheet.
 */
export function backupPinReasonText(reason: BackupPinReason): { sheet: string; notice: string } {
  return reason === "protect"
    ? { sheet: t("backup.pinSheet.protectHint"), notice: t("backup.pinNeeded.protect") }
    : { sheet: t("backup.pinSheet.continueHint"), notice: t("backup.pinNeeded.continue") };
}

export function backupProgressLine(progress: BackupProgress): string | undefined {
  switch (progress.stage) {
    case "collecting":
      // Before the first row is counted, the line goes without a number instead of showing 0.
      if (progress.rows === 0) return t("backup.progress.collecting");
      return t("backup.progress.collectingRows", { rows: groupDigits(progress.rows) });
    case "encrypting":
    case "verifying":
      return t(`backup.progress.${progress.stage}`);
    case "uploading":
    case "downloading":
      // A missing fraction counts as 0 percent, and 0.456 shows as 46.
      return t(`backup.progress.${progress.stage}`, {
        percent: Math.round((progressFraction(progress) ?? 0) * 100),
        done: formatBytes(progress.done),
        total: formatBytes(progress.total),
      });
    case "importing":
      return t("backup.progress.importing", {
        done: groupDigits(progress.done),
        total: groupDigits(progress.total),
      });
  }
}

/** Empty until the server has told of the backups. */
export function backupStatusLine(remote: BackupState | null, now = currentTime()): string {
  if (!remote) return "";
  const newest = savedBackupOf(remote)?.versions[0];
  return newest ? versionLine(newest, now) : t("backup.none");
}

/** Below the newest backup, it says what the user has to do. */
export function backupRowLine({
  remote,
  pinNeeded,
  hasNewRecoveryKey,
}: Pick<BackupStore, "remote" | "pinNeeded" | "hasNewRecoveryKey">): string {
  // Dropping the empty status keeps a blank first line out of the joined text.
  const lines = [backupStatusLine(remote)].filter(Boolean);
  if (pinNeeded) lines.push(backupPinReasonText(pinNeeded).sheet);
  if (hasNewRecoveryKey) lines.push(t("backup.recoveryNewTitle"));
  return lines.join("\n");
}

/**
 * Every index from 1 on gets the same title, so the subtitle has to tell those versions apart.
 */
export function versionTitle(index: number): string {
  return t(index === 0 ? "backup.restore.latest" : "backup.restore.previous");
}

export function versionLine({ createdAt, size }: BackupVersion, now = currentTime()): string {
  return `${formatWhen(Date.parse(createdAt), now)} · ${formatBytes(size)}`;
}

export function groupDigits(count: number): string {
  // Puts a non-breaking space before each group of three digits counted from the end, so a number
  // does not wrap: 1234567 becomes "1 234 567". `\B` prevents a leading space for 123456, and a
  // fraction is rounded first, so 1234.5 gives "1 235".
  return String(Math.round(count)).replace(/\B(?=(\d{3})+$)/g, "\u00A0");
}
