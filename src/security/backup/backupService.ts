import { useChatStore } from "../../chatdata/chatData";
import { now } from "../../platform/clock";
import { getNetworkState } from "../../platform/networkState";
import { createSerialQueue } from "../../platform/serialQueue";
import { useAuthStore } from "../../session/account/authStore";
import { currentStay, type Stay } from "../../session/account/stay";
import type { BackupState } from "../../wire/backup";
import { backupApi, fetchBackupState } from "./backupApi";
import { type BackupStore, useBackupStore } from "./backupStore";
import { type BackupRunOptions, type BackupRunResult, createBackup } from "./createBackup";
import { BackupPinRequiredError } from "./pinEntry";
import {
  backsUpOnThisDevice,
  isSavedBackupProtected,
  savedBackupOf,
  shouldAutoBackup,
  shouldOfferRestore,
} from "./policy";

// This folder keeps the chat history on the server, encrypted. The service decides when a backup runs, lets one
// run at a time, and keeps the answer to the question that follows a sign-in: restore, or start fresh?

export type BackupOutcome = Pick<BackupRunResult, "cloudSynced" | "cloudStatus">;

/** It gives nothing once the stay is over. */
type OwnStore = () => BackupStore | undefined;

/**
 * A run reads the PIN secret at its start and saves its wraps minutes later. If the PIN changed in between,
 * no PIN would open that version. So runs and changes of the PIN take turns.
 */
export const withBackupKeys = createSerialQueue();

async function storeFor(stay: Stay): Promise<OwnStore> {
  await useBackupStore.getState().hydrate();
  return () => (stay.isOver ? undefined : useBackupStore.getState());
}

function makesBackups(): boolean {
  return backsUpOnThisDevice(useChatStore.getState().e2eeState, useAuthStore.getState().linked);
}

/** A call that finds a run under way neither waits for it nor starts another. */
export async function runBackupNow(
  options: Omit<BackupRunOptions, "hasOwnHistory"> = {},
): Promise<BackupOutcome> {
  const stay = currentStay();
  const store = await stay.within(storeFor(stay));
  const atStart = useBackupStore.getState();
  if (atStart.activity !== "idle") return { cloudSynced: true, cloudStatus: "synced" };

  atStart.setActivity("backingUp");
  try {
    // With the session its uploads end too, and that must not be told to whoever comes next.
    const result = await stay.within(
      withBackupKeys(() =>
        createBackup(stay, (progress) => store()?.setProgress(progress), {
          ...options,
          hasOwnHistory: atStart.restoreResolved,
        }),
      ),
    );
    atStart.setRemote(result.state);
    atStart.setPinNeeded(null);
    await atStart.update({ lastSuccessAt: now() });
    logSaved(result);
    return { cloudSynced: result.cloudSynced, cloudStatus: result.cloudStatus };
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

/** It never fails, and never asks for the PIN. */
export async function maybeAutoBackup(): Promise<void> {
  const store = await storeFor(currentStay());
  const settings = store();
  if (settings?.activity !== "idle" || !makesBackups()) return;
  const { autoEnabled: enabled, lastSuccessAt } = settings;
  if (!shouldAutoBackup({ enabled, lastSuccessAt, isWifi: await isOnWifi(), now: now() })) return;

  try {
    const remote = await readRemote(store);
    const current = store();
    if (!current) return;
    if (isSavedBackupProtected({ ...current, remote, now: now() })) {
      return console.log("[backup] автокопия пропущена: сохранённая копия ещё защищена от перезаписи");
    }
    await runBackupNow();
  } catch (error) {
    if (!(error instanceof BackupPinRequiredError))
      return console.warn("[backup] автокопия не удалась:", error);
    console.log(`[backup] автокопия пропущена: нужен PIN Zuna (${error.reason})`);
  }
}

function isOnWifi(): Promise<boolean> {
  return getNetworkState().then(
    ({ type, isConnected }) => type === "wifi" && isConnected === true,
    () => false,
  );
}

/** It never fails: the question then stays open for the next check. */
export async function checkRestoreOffer(): Promise<boolean> {
  const store = await storeFor(currentStay());
  const isResolved = () => store()?.restoreResolved ?? true;
  if (isResolved() || !makesBackups()) return false;
  try {
    const remote = await readRemote(store);
    return shouldOfferRestore({ remote, restoreResolved: isResolved() });
  } catch (error) {
    console.warn("[backup] проверка копии после входа не удалась:", error);
    return false;
  }
}

/** Where the server has no backup there is nothing to restore, which answers the question. */
async function readRemote(store: OwnStore): Promise<BackupState> {
  const { data: remote } = await backupApi.getBackup();
  store()?.setRemote(remote);
  if (remote.type === "backup.backupEmpty" && !store()?.restoreResolved) {
    await store()?.update({ restoreResolved: true });
  }
  return remote;
}

export async function markRestoredByTransfer(stay: Stay): Promise<void> {
  const store = await storeFor(stay);
  await store()?.update({ restoreResolved: true, freshStartAt: null });
}

export function resolveRestore(choice: "restored" | "freshStart"): Promise<void> {
  const freshStartAt = choice === "freshStart" ? now() : null;
  return useBackupStore.getState().update({ restoreResolved: true, freshStartAt });
}

/** The user has restored, moved or declined the saved history, so the phone's own is now the one that counts. */
export async function hasOwnHistory(stay: Stay): Promise<boolean> {
  const store = await storeFor(stay);
  return store()?.restoreResolved ?? false;
}

/** It never fails. */
export async function refreshBackupState(): Promise<void> {
  try {
    useBackupStore.getState().setRemote(await fetchBackupState());
  } catch (error) {
    console.warn("[backup] не удалось прочитать состояние копии:", error);
  }
}
