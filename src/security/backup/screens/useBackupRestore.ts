import { useEffect, useState } from "react";
import { untilDone } from "../../../foundation/async/retries";
import { ApiErrorCode, isApiError } from "../../../foundation/errors/apiError";
import { useMyUserId } from "../../../session/account/myUserId";
import { currentStay } from "../../../session/account/stay";
import { pinErrorText } from "../../../session/pin/pinTexts";
import { forgetRememberedPin } from "../../../session/pin/rememberedPin";
import type { BackupVersion, SavedBackup } from "../../../wire/backup";
import { isKeyFailure } from "../backupPin";
import type { RestorePath } from "../policy";
import type { BackupProgress } from "../progress";
import { resolveRestore } from "../restoreAnswer";
import { type RestoreUnlock, restoreBackup, restorePathOf } from "../restoreBackup";
import { backupErrorText } from "../texts";

/**
 * What the user can do about a failure. With "pin" the PIN was wrong. With "recoveryKey" no PIN opens the version here, and
 * with "retry" nothing was wrong with what they have typed.
 */
type RestoreRemedy = "pin" | "recoveryKey" | "retry";

export type RestoreResult =
  { ok: true; messages: number } | { ok: false; error: string; remedy: RestoreRemedy };

export type BackupRestore = ReturnType<typeof useBackupRestore>;

/** Works out how this phone can open the backup, and runs a restore. Its caller lets one run at a time. */
export function useBackupRestore(backup: SavedBackup | null) {
  const userId = useMyUserId();
  const [path, setPath] = useState<RestorePath | null>(null);
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState<Extract<RestoreResult, { ok: false }> | null>(null);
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

  function fail(error: unknown, remedy: RestoreRemedy, isKeyTyped = false): RestoreResult {
    const result = { ok: false, error: backupErrorText(error, isKeyTyped), remedy } as const;
    setFailure(result);
    return result;
  }

  /** `onOpened` is called when the keys have turned out right, and the long work begins. */
  async function run(
    version: BackupVersion | undefined,
    unlock: RestoreUnlock,
    onOpened?: () => void,
  ): Promise<RestoreResult> {
    if (!userId || !backup) return fail(undefined, "retry");
    const stay = currentStay();
    setBusy(true);
    setFailure(null);
    try {
      const { messages } = await restoreBackup(stay, backup, unlock, version, (event) => {
        onOpened?.();
        setProgress(event);
      });
      await stay.guard({ resolveRestore }).resolveRestore("restored");
      forgetRememberedPin();
      return { ok: true, messages };
    } catch (error) {
      const pinLocked = isApiError(error, ApiErrorCode.BackupPinLocked);
      if (pinLocked) setPath("recovery");
      if (pinLocked || isKeyFailure(error)) return fail(error, "recoveryKey", unlock.kind === "recovery");
      return fail(error, pinErrorText(error) === null ? "retry" : "pin");
    } finally {
      setBusy(false);
      setProgress(null);
    }
  }

  return {
    path,
    busy,
    error: failure?.error ?? null,
    isPinWrong: failure?.remedy === "pin",
    clearError: () => setFailure(null),
    progress,
    run,
  };
}
