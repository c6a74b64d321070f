import { chatDbLazy } from "../../chatdata/db/handle";
import { now } from "../../platform/clock";
import { getNetworkState } from "../../platform/networkState";
import { currentStay, type Stay } from "../../session/account/stay";
import { backupStoreOf, useBackupStore } from "./backupStore";
import { type BackupRunOptions, type BackupRunResult, createBackup } from "./createBackup";
import { isRecoveryKeyNew } from "./keys/recoveryKeyStorage";
import { BackupPinRequiredError } from "./pinEntry";
import { isSavedBackupProtected, savedBackupOf, shouldAutoBackup } from "./policy";
import { makesBackups, refreshBackupState, refreshRemote } from "./restoreQuestion";

// This folder keeps the chat history on the server, encrypted. The service decides when a backup runs, and lets
// one run at a time.

export type BackupOutcome = Pick<BackupRunResult, "recoveryKey" | "cloudSynced" | "cloudStatus">;

/** Gives nothing when another run is under way: it neither waits for that one nor starts a second. */
export async function runBackupNow(options?: BackupRunOptions): Promise<BackupOutcome | undefined> {
  const stay = currentStay();
  const store = await stay.within(backupStoreOf(stay));
  const atStart = useBackupStore.getState();
  if (atStart.activity !== "idle") return undefined;

  atStart.setActivity("backingUp");
  try {
    // With the session its uploads end too, and that must not be told to whoever comes next.
    const result = await stay.within(
      createBackup(stay, (progress) => store()?.setProgress(progress), options),
    );
    atStart.setRemote(result.state);
    atStart.setPinNeeded(null);
    // Whoever has asked for a new key is shown it at once.
    if (!options?.rotateRecoveryKey)
      atStart.setHasNewRecoveryKey(await stay.within(isRecoveryKeyNew(stay.userId)));
    // An empty history must not hold up the backup of the first chats for a day.
    const lastSuccessAt = result.counts.messages > 0 ? now() : null;
    await atStart.update({ lastSuccessAt, failedRuns: 0, lastFailureAt: null });
    logSaved(result);
    return result;
  } catch (error) {
    if (error instanceof BackupPinRequiredError) {
      atStart.setPinNeeded(error.reason);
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

export async function maybeAutoBackup(): Promise<void> {
  const store = await backupStoreOf(currentStay());
  const settings = store();
  if (settings?.activity !== "idle" || !makesBackups()) return;
  if (shouldAutoBackup({ ...settings, enabled: settings.autoEnabled, isWifi: await isOnWifi(), now: now() }))
    await backUpUnasked();
}

/** Replaces no history that this phone lacks, and never asks for the PIN. */
export async function backUpUnasked(): Promise<void> {
  const stay = currentStay();
  const store = await backupStoreOf(stay);
  if (!store() || !makesBackups()) return;
  try {
    const remote = await refreshRemote(stay, store);
    const current = store();
    if (!current) return;
    if (isSavedBackupProtected({ ...current, remote, now: now() })) {
      return console.log("[backup] автокопия пропущена: сохранённая копия ещё защищена от перезаписи");
    }
    // An empty version would be offered before the saved ones.
    if (savedBackupOf(remote) && !(await hasMessages(stay))) return;
    await runBackupNow();
  } catch (error) {
    if (error instanceof BackupPinRequiredError)
      return console.log(`[backup] автокопия пропущена: нужен PIN Zuna (${error.reason})`);
    console.warn("[backup] автокопия не удалась:", error);
    const failedRuns = (store()?.failedRuns ?? 0) + 1;
    await store()?.update({ failedRuns, lastFailureAt: now() });
  }
}

async function hasMessages(stay: Stay): Promise<boolean> {
  return (await stay.guard(chatDbLazy).exportPage("messages", 0, 1)).length > 0;
}

/** A cable costs as little as Wi-Fi, and some devices have nothing else. */
function isOnWifi(): Promise<boolean> {
  return getNetworkState().then(
    ({ type, isConnected }) => ["wifi", "ethernet"].includes(type) && isConnected === true,
    () => false,
  );
}
