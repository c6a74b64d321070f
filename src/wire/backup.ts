import type { Empty, Get, Post } from "./method";
import type { IsoTime } from "./records";

/** One encrypted archive. Its key is wrapped twice, and the server can open neither copy. */
export interface BackupVersion {
  backupId: string;
  createdAt: IsoTime;
  size: number;
  iv: string;
  sha256: string;
  wrappedByCloud: string;
  wrappedByRecovery: string;
}

/** "backupPinLocked" means that the server no longer gives out the PIN secret. */
export interface BackupPinState {
  type: "backupPinNone" | "backupPinSet" | "backupPinLocked";
}

export interface SavedBackup {
  type: "backup.backup";
  /** The newest comes first. */
  versions: BackupVersion[];
  wrappedRecoveryKey: string;
  pin: BackupPinState;
}

export type BackupState = { type: "backup.backupEmpty" } | SavedBackup;

export interface NewBackupVersion extends Omit<BackupVersion, "createdAt"> {
  formatVersion: number;
  wrappedRecoveryKey: string;
  /** All earlier versions go, since the new recovery key would not open them. */
  rotateRecoveryKey?: boolean;
}

export interface BackupMethods {
  "backup.getBackup": Get<Empty, BackupState>;
  "backup.getUploadUrl": Post<{ size: number }, { backupId: string; uploadUrl: string }>;
  "backup.saveBackup": Post<NewBackupVersion, BackupState>;
  "backup.getDownloadUrl": Get<{ backupId: string }, { downloadUrl: string; size: number }>;
  "backup.unlock": Post<{ proof: string }, { secret: string }>;
  /** Removes the newest version only. */
  "backup.deleteBackup": Post<Empty, BackupState>;
}
