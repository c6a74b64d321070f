import type { Empty, Get } from "./method";

export interface BackupMethods {
  "backup.getBackup": Get<Empty, { type: "backup.backupEmpty" }>;
}
