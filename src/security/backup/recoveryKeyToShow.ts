import { currentStay } from "../../session/account/stay";
import type { BackupState } from "../../wire/backup";
import { fetchMissingPinSecret } from "./backupPin";
import { ensureRecoveryKey, readCloudKey, readRecoveryKey } from "./keys/keyStorage";
import { adoptRecoveryKey, withBackupKeys } from "./keys/keysInForce";
import { type AskPin, provedPin } from "./pinEntry";
import { savedBackupOf } from "./policy";

/** Gives null when the saved backup is under a key that only the user has. */
export async function recoveryKeyToShow(
  readRemote: () => Promise<BackupState>,
  makesBackups: boolean,
  askPin?: AskPin,
): Promise<string | null> {
  const stay = currentStay();
  const { userId } = stay;
  const stored = await readRecoveryKey(userId);
  // A stored key is shown without a connection too.
  const remote = await readRemote().catch((error) => (stored ? undefined : Promise.reject(error)));
  if (!remote) return stored;

  const known = await adoptRecoveryKey(userId, remote);
  if (known || !makesBackups) return known;
  const backup = savedBackupOf(remote);
  // The first backup will be under the key that is shown here.
  if (!backup) return ensureRecoveryKey(userId);
  if (backup.pin.type !== "backupPinSet" || !(await readCloudKey(userId))) return null;
  const pin = await provedPin(stay, "continue", askPin);
  await withBackupKeys(() => fetchMissingPinSecret(stay, backup, pin));
  return adoptRecoveryKey(userId, remote);
}
