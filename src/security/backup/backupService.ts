import { now } from "../../platform/clock";
import { getNetworkState } from "../../platform/networkState";
import { RunOwnerGoneError } from "../runOwner";
import { backupStoreOf } from "./backupStore";
import { type BackupRunOptions, type BackupRunResult, createBackup } from "./createBackup";
import { isRecoveryKeyNew } from "./keys/keyStorage";
import { BackupPinRequiredError } from "./pinEntry";
import { isSavedBackupProtected, savedBackupOf, shouldAutoBackup } from "./policy";
import { makesBackups, readRemote, refreshBackupState } from "./restoreQuestion";

// This folder keeps the chat history on the server, encrypted. The service decides when a backup runs, and lets
// one run at a time.

export type BackupOutcome = Pick<BackupRunResult, "cloudSynced" | "cloudStatus">;

/** A call that finds a run under way neither waits for it nor starts another. */
export async function runBackupNow(userId: string, options?: BackupRunOptions): Promise<BackupOutcome> {
  const store = await backupStoreOf(userId);
  const atStart = store();
  if (!atStart) throw new RunOwnerGoneError();
  if (atStart.activity !== "idle") return { cloudSynced: true, cloudStatus: "synced" };

  atStart.setActivity("backingUp");
  try {
    const result = await createBackup(userId, (progress) => store()?.setProgress(progress), options);
    store()?.setRemote(result.state);
    store()?.setPinNeeded(null);
    store()?.setHasNewRecoveryKey(await isRecoveryKeyNew(userId));
    await store()?.update({ lastSuccessAt: now(), failedRuns: 0, lastFailureAt: null });
    logSaved(result);
    return { cloudSynced: result.cloudSynced, cloudStatus: result.cloudStatus };
  } catch (error) {
    // With the session its uploads end too, and that must not be told to whoever comes next.
    if (!store()) throw new RunOwnerGoneError();
    if (error instanceof BackupPinRequiredError) {
      store()?.setPinNeeded(error.reason);
      void refreshBackupState();
    }
    throw error;
  } finally {
    store()?.setActivity("idle");
  }
}

function logSaved({ state, counts, cloudSynced }: BackupRunResult): void {
  const size = savedBackupOf(state)?.versions[0]?.size ?? 0;
  const place = cloudSynced ? "в облаке" : "только на телефоне";
  console.log(
    `[backup] копия сохранена: чатов ${counts.conversations}, сообщений ${counts.messages}, ${size} Б, облачный ключ ${place}`,
  );
}

export async function maybeAutoBackup(userId: string): Promise<void> {
  const store = await backupStoreOf(userId);
  const settings = store();
  if (settings?.activity !== "idle" || !makesBackups()) return;
  if (shouldAutoBackup({ ...settings, enabled: settings.autoEnabled, isWifi: await isOnWifi(), now: now() }))
    await backUpUnasked(userId);
}

/** Replaces no history that this phone lacks. It never fails, and never asks for the PIN. */
export async function backUpUnasked(userId: string): Promise<void> {
  const store = await backupStoreOf(userId);
  if (!store() || !makesBackups()) return;
  try {
    const remote = await readRemote(userId, store);
    const current = store();
    if (!current) return;
    if (isSavedBackupProtected({ ...current, remote, now: now() })) {
      return console.log("[backup] автокопия пропущена: сохранённая копия ещё защищена от перезаписи");
    }
    await runBackupNow(userId);
  } catch (error) {
    if (error instanceof BackupPinRequiredError)
      return console.log(`[backup] автокопия пропущена: нужен PIN Zuna (${error.reason})`);
    console.warn("[backup] автокопия не удалась:", error);
    const failedRuns = (store()?.failedRuns ?? 0) + 1;
    await store()?.update({ failedRuns, lastFailureAt: now() });
  }
}

function isOnWifi(): Promise<boolean> {
  return getNetworkState().then(
    ({ type, isConnected }) => type === "wifi" && isConnected === true,
    () => false,
  );
}
