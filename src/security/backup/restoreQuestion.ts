// After a sign-in the user is asked once what becomes of the saved backup: restore it, or start fresh? Until then no
// automatic backup replaces it. The answer belongs to the history for which it was given: it is kept in that history's
// database, as the ids of the versions that the history has made, restored or declined, and is gone with it.

import { useChatStore } from "../../chatdata/chatData";
import { chatDbLazy } from "../../chatdata/db/handle";
import { bestEffort } from "../../foundation/async/bestEffort";
import { now } from "../../platform/clock";
import { useAuthStore } from "../../session/account/authStore";
import { myUserId } from "../../session/account/myUserId";
import { rememberedPin } from "../../session/pin/rememberedPin";
import type { BackupState } from "../../wire/backup";
import { ownedBy } from "../runOwner";
import { backupApi } from "./backupApi";
import { fetchMissingPinSecret } from "./backupPin";
import { backupStoreOf, type OwnBackupStore } from "./backupStore";
import { isRecoveryKeyNew } from "./keys/keyStorage";
import { withBackupKeys } from "./keys/keysInForce";
import { backsUpOnThisDevice, savedBackupOf, shouldOfferRestore } from "./policy";

const ANSWER_KEY = "backup.answeredFor";

async function readAnswer(userId: string): Promise<string[]> {
  return (await ownedBy(userId, chatDbLazy).getKv(ANSWER_KEY))?.split(" ") ?? [];
}

const idsOf = (remote: BackupState) => savedBackupOf(remote)?.versions.map(({ backupId }) => backupId) ?? [];

async function saveAnswer(userId: string, backupIds: readonly string[]): Promise<void> {
  await ownedBy(userId, chatDbLazy)
    .setKv(ANSWER_KEY, backupIds.join(" "))
    .catch((error) => console.warn("[backup] ответ о копии не сохранился:", error));
}

/** This comes before the version is saved, because the server's answer can be lost. */
export async function noteOwnVersion(userId: string, backupId: string): Promise<void> {
  await saveAnswer(userId, [backupId, ...(await readAnswer(userId))]);
}

export function makesBackups(): boolean {
  return backsUpOnThisDevice(useChatStore.getState().e2eeState, useAuthStore.getState().linked);
}

/** Reads what the server has, and whether the question is open for it. */
export async function readRemote(userId: string, store: OwnBackupStore): Promise<BackupState> {
  const { data: remote } = await ownedBy(userId, backupApi).getBackup();
  store()?.setRemote(remote);
  const ids = idsOf(remote);
  // Only this phone makes backups while its user is signed in, so an answer holds until the sign-out.
  const isResolved =
    store()?.restoreResolved || ids[0] === undefined || (await readAnswer(userId)).includes(ids[0]);
  if (isResolved) await saveAnswer(userId, ids);
  store()?.setRestoreResolved(isResolved);
  store()?.setHasNewRecoveryKey(await isRecoveryKeyNew(userId));
  return remote;
}

/** It never fails: the question then stays open for the next check. */
export async function checkRestoreOffer(userId: string): Promise<boolean> {
  const store = await backupStoreOf(userId);
  if (!store() || !makesBackups()) return false;
  try {
    const remote = await readRemote(userId, store);
    return shouldOfferRestore({ remote, restoreResolved: store()?.restoreResolved ?? true });
  } catch (error) {
    console.warn("[backup] проверка копии после входа не удалась:", error);
    return false;
  }
}

/** It never fails. */
export async function refreshBackupState(): Promise<void> {
  const userId = myUserId();
  try {
    await readRemote(userId, await backupStoreOf(userId));
  } catch (error) {
    console.warn("[backup] не удалось прочитать состояние копии:", error);
  }
}

async function resolve(userId: string, freshStartAt: number | null): Promise<void> {
  const store = await backupStoreOf(userId);
  const atStart = store();
  if (!atStart) return;
  atStart.setRestoreResolved(true);
  if (atStart.remote) await saveAnswer(userId, idsOf(atStart.remote));
  else await refreshBackupState();
  await store()?.update({ freshStartAt });

  // With the PIN that has just confirmed this phone, the backups to come can run by themselves.
  const [pin, backup] = [rememberedPin(userId), savedBackupOf(atStart.remote)];
  if (pin && backup)
    bestEffort(
      withBackupKeys(() => fetchMissingPinSecret(userId, backup, pin)),
      "[backup] половина PIN не получена:",
    );
}

export const markRestoredByTransfer = (userId: string) => resolve(userId, null);

export const resolveRestore = (choice: "restored" | "freshStart") =>
  resolve(myUserId(), choice === "freshStart" ? now() : null);

/** The user has restored, moved or declined the saved history, so the phone's own is now the one that counts. */
export async function hasOwnHistory(userId: string): Promise<boolean> {
  const store = await backupStoreOf(userId);
  if (!store()?.restoreResolved) await readRemote(userId, store);
  return store()?.restoreResolved ?? false;
}
