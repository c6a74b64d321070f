// After a sign-in the user is asked once what becomes of the saved backup: restore it, or start fresh? Until then no
// automatic backup replaces it. The answer belongs to the history for which it was given: it is kept in that history's
// database, as the ids of the versions that the history has made, restored or declined, and is gone with it.

import { useChatStore } from "../../chatdata/chatData";
import { chatDbLazy } from "../../chatdata/db/handle";
import { bestEffort } from "../../foundation/async/bestEffort";
import { useAuthStore } from "../../session/account/authStore";
import { currentStay, readUntilKnown, type Stay } from "../../session/account/stay";
import { rememberedPin } from "../../session/pin/rememberedPin";
import type { BackupState } from "../../wire/backup";
import { backupApi } from "./backupApi";
import { fetchMissingPinSecret } from "./backupPin";
import { backupStoreOf, type OwnBackupStore } from "./backupStore";
import { withBackupKeys } from "./keys/keysInForce";
import { isRecoveryKeyNew } from "./keys/recoveryKeyStorage";
import { backsUpOnThisDevice, savedBackupOf, shouldOfferRestore } from "./policy";

const ANSWER_KEY = "backup.answeredFor";

async function readAnswer(stay: Stay): Promise<string[]> {
  return (await stay.guard(chatDbLazy).getKv(ANSWER_KEY))?.split(" ") ?? [];
}

const idsOf = (remote: BackupState) => savedBackupOf(remote)?.versions.map(({ backupId }) => backupId) ?? [];

async function saveAnswer(stay: Stay, backupIds: readonly string[]): Promise<void> {
  await stay
    .guard(chatDbLazy)
    .setKv(ANSWER_KEY, backupIds.join(" "))
    .catch((error) => console.warn("[backup] ответ о копии не сохранился:", error));
}

/** This comes before the version is saved, because the server's answer can be lost. */
export async function noteOwnVersion(stay: Stay, backupId: string): Promise<void> {
  await saveAnswer(stay, [backupId, ...(await readAnswer(stay))]);
}

export function makesBackups(): boolean {
  return backsUpOnThisDevice(useChatStore.getState().e2eeState, useAuthStore.getState().linked);
}

/** Brings the store up to what the server has, and to whether the question is open for it. */
export async function refreshRemote(stay: Stay, store: OwnBackupStore): Promise<BackupState> {
  const { data: remote } = await stay.guard(backupApi).getBackup();
  store()?.setRemote(remote);
  const ids = idsOf(remote);
  // Only this phone makes backups while its user is signed in, so an answer holds until the sign-out.
  if (store()?.hasOwnHistory || ids[0] === undefined || (await readAnswer(stay)).includes(ids[0])) {
    await saveAnswer(stay, ids);
    store()?.noteOwnHistory();
  }
  const isKeyNew = await isRecoveryKeyNew(stay.userId);
  store()?.setHasNewRecoveryKey(isKeyNew);
  return remote;
}

/** Tells whether the question is open. Fails when the server does not say what it has. */
export async function checkRestoreOffer(): Promise<boolean> {
  const stay = currentStay();
  const store = await backupStoreOf(stay);
  if (!store() || !makesBackups()) return false;
  const remote = await refreshRemote(stay, store);
  return shouldOfferRestore({ remote, hasOwnHistory: store()?.hasOwnHistory ?? true });
}

/** Repeats itself after a failure, and never rejects. */
export const refreshBackupState = readUntilKnown(async () => {
  const stay = currentStay();
  await refreshRemote(stay, await backupStoreOf(stay));
}, "[backup] не удалось прочитать состояние копии:");

export async function closeQuestion(stay: Stay, freshStartAt: number | null): Promise<void> {
  const store = await backupStoreOf(stay);
  const atStart = store();
  if (!atStart) return;
  atStart.noteOwnHistory();
  if (atStart.remote) await saveAnswer(stay, idsOf(atStart.remote));
  else await refreshBackupState();
  await store()?.update({ freshStartAt });

  // With the PIN that has just confirmed this phone, the backups to come can run by themselves.
  const [pin, backup] = [rememberedPin(stay.userId), savedBackupOf(atStart.remote)];
  if (pin && backup)
    bestEffort(
      withBackupKeys(() => fetchMissingPinSecret(stay, backup, pin)),
      "[backup] половина PIN не получена:",
    );
}

export const markRestoredByTransfer = (stay: Stay) => closeQuestion(stay, null);

/** The user has restored, moved or declined the saved history, so the phone's own is now the one that counts. */
export async function hasOwnHistory(stay: Stay): Promise<boolean> {
  const store = await backupStoreOf(stay);
  if (!store()?.hasOwnHistory) await refreshRemote(stay, store);
  return store()?.hasOwnHistory ?? false;
}
