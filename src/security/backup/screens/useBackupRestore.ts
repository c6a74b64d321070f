import { useEffect, useState } from "react";
import { untilDone } from "../../../foundation/async/retries";
import { ApiErrorCode, isApiError } from "../../../foundation/errors/apiError";
import { useMyUserId } from "../../../session/account/myUserId";
import { currentStay } from "../../../session/account/stay";
import { forgetRememberedPin } from "../../../session/pin/rememberedPin";
import type { BackupVersion, SavedBackup } from "../../../wire/backup";
import { isKeyFailure } from "../backupPin";
import type { RestorePath } from "../policy";
import type { BackupProgress } from "../progress";
import { resolveRestore } from "../restoreAnswer";
import { type RestoreUnlock, restoreBackup, restorePathOf } from "../restoreBackup";
import { backupErrorText } from "../texts";

export type RestoreResult =
  | { ok: true; messages: number }
  /** No PIN opens the version here, so only the recovery key is left to ask for. */
  | { ok: false; error: string; needsRecoveryKey: boolean };

export type BackupRestore = ReturnType<typeof useBackupRestore>;

/** Works out how this phone can open the backup, and runs a restore. Its caller lets one run at a time. */
export function useBackupRestore(backup: SavedBackup | null) {
  const userId = useMyUserId();
  const [path, setPath] = useState<RestorePath | null>(null);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [progress, setProgress] = useState<BackupProgress | null>(null);

  useEffect(() => {
    if (!userId || !backup) return;
    let isWanted = true;
    const findPath = () => restorePathOf(userId, backup).then((found) => isWanted && setPath(found));
    const stop = untilDone(findPath, "[backup] ключи копии не прочитались:");
    return () => {
      isWanted = false;
      stop();
    };
  }, [userId, backup]);

  async function run(version: BackupVersion | undefined, unlock: RestoreUnlock): Promise<RestoreResult> {
    if (!userId || !backup) return { ok: false, error: backupErrorText(undefined), needsRecoveryKey: false };
    const stay = currentStay();
    setBusy(true);
    setError(null);
    try {
      const { messages } = await restoreBackup(stay, backup, unlock, version, setProgress);
      await stay.guard({ resolveRestore }).resolveRestore("restored");
      forgetRememberedPin();
      return { ok: true, messages };
    } catch (failure) {
      const text = backupErrorText(failure, unlock.kind === "recovery");
      const pinLocked = isApiError(failure, ApiErrorCode.BackupPinLocked);
      setError(text);
      if (pinLocked) setPath("recovery");
      return { ok: false, error: text, needsRecoveryKey: pinLocked || isKeyFailure(failure) };
    } finally {
      setBusy(false);
      setProgress(null);
    }
  }

  return { path, busy, error, setError, progress, run };
}
