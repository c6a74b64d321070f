/** Backups, restores and transfers of the history report this. Transfers count bytes, and an import records. */
export type BackupProgress =
  | { stage: "collecting"; rows: number }
  | { stage: "encrypting" | "verifying" }
  | { stage: "uploading" | "downloading" | "importing"; done: number; total: number };

export type OnBackupProgress = (progress: BackupProgress) => void;

/** Gives null for a stage whose end is not known. */
export function progressFraction(progress: BackupProgress): number | null {
  if (!("total" in progress) || !(progress.total > 0)) return null;
  return Math.min(1, Math.max(0, progress.done / progress.total));
}
