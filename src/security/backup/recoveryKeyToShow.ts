import { currentStay } from "../../session/account/stay";
import type { BackupState } from "../../wire/backup";
import { fetchMissingPinSecret, hasCloudKeyFor } from "./backupPin";
import { adoptRecoveryKey, chooseRecoveryKey, withBackupKeys } from "./keys/keysInForce";
import { readRecoveryKey } from "./keys/recoveryKeyStorage";
import { type AskPin, provedPin } from "./pinEntry";
import { savedBackupOf } from "./policy";

/** Gives nothing when the saved backup is under a key that only the user has. */
export async function recoveryKeyToShow(
  readRemote: () => Promise<BackupState>,
  makesBackups: boolean,
  askPin?: AskPin,
): Promise<string | undefined> {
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
  if (!backup) return chooseRecoveryKey(userId, remote);
  if (backup.pin.type !== "backupPinSet" || !(await hasCloudKeyFor(userId, backup))) return undefined;
  const pin = await provedPin(stay, "continue", askPin);
  await withBackupKeys(() => fetchMissingPinSecret(stay, backup, pin));
  return adoptRecoveryKey(userId, remote);
}
