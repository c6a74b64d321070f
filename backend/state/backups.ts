import type { BackupVersion } from "../../src/wire/backup";

/** The secret is sealed under the proof of the PIN, which the server does not keep. */
export interface BackupPinSecret {
  sealed: string;
  attemptsLeft: number;
}

/** The id of a version is the name of its blob. */
export interface Backups {
  /** The newest comes first, and there is at least one. */
  versions: BackupVersion[];
  wrappedRecoveryKey: string;
  /** "locked" means that the wraps need a secret which the server has forgotten. */
  pin?: BackupPinSecret | "locked";
}
