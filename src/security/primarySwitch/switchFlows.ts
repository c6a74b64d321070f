import { publishKeys } from "../../engine/chatEngine";
import { getStatus } from "../../foundation/errors/apiError";
import { setCredential } from "../../platform/credentialStore";
import { getItem, removeItem, setItem } from "../../platform/keyValueStore";
import { createSerialQueue } from "../../platform/serialQueue";
import { currentStay, oneRunPerStay, type Stay } from "../../session/account/stay";
import type { PrimarySwitchPending } from "../../wire/account";
import type { PrimarySwitchDenial } from "../../wire/primarySwitch";
import type { ReadyTransfer } from "../../wire/transfer";
import type { ArchiveCounts } from "../backup/archive/format";
import { keysToHandOver } from "../backup/keys/handOver";
import { hasOwnHistory } from "../backup/restoreQuestion";
import { forgetPrivateKey, readPrivateKey, receiveHistory, sendHistory } from "../transfer/historyTransfer";
import { createTransferKeyPair, publicKeyOf } from "../transfer/transferKeys";
import { primarySwitchApi } from "./primarySwitchApi";
import { usePrimarySwitchStore } from "./primarySwitchStore";

/** The item holds the id of the switch, and tells a later start that a history may be waiting. */
export const pendingSwitchKey = (userId: string) => `primarySwitch.pending.${userId}`;

/** Stands in for the size of a history that is not built yet. Nothing is uploaded to the address that this gets. */
const UNKNOWN_SIZE = 1;

const keyService = (switchId: string) => `com.dozezer.transfer.${switchId}`;
const saveTransferPrivateKey = (switchId: string, key: string) =>
  setCredential(keyService(switchId), "transfer", key);
const readTransferPrivateKey = (switchId: string) => readPrivateKey(keyService(switchId));

const noteMarkerFailure = (error: unknown) => console.warn("[primary] отметка о переносе недоступна:", error);

/** A run that has outlasted its stay gets no store. */
const storeOf = (stay: Stay) => (stay.isOver ? undefined : usePrimarySwitchStore.getState());

/** Two registrations at once could each make a pair. */
const inTurn = createSerialQueue();

/** Gives the old phone a key to seal the history to. */
export function prepareAsNewDevice({ switchId, transferKey }: PrimarySwitchPending) {
  const stay = currentStay();
  return inTurn(async (): Promise<void> => {
    await setItem(pendingSwitchKey(stay.userId), switchId);
    // With its keys published this phone is written to from the very moment of the switch, and not a little later.
    await publishKeys().catch((error) => console.warn("[primary] ключи E2EE пока не опубликованы:", error));
    const publicKey = await publicTransferKey(switchId);
    if (transferKey === publicKey) return;
    const { data } = await stay.guard(primarySwitchApi).setKey(switchId, publicKey);
    storeOf(stay)?.setState(data);
  });
}

/** One pair serves the switch: the old phone may have begun to seal to a key whose registration was not answered. */
async function publicTransferKey(switchId: string): Promise<string> {
  const stored = await readTransferPrivateKey(switchId);
  if (stored) return publicKeyOf(stored);
  const { publicKey, privateKey } = await createTransferKeyPair();
  await saveTransferPrivateKey(switchId, privateKey);
  return publicKey;
}

export async function approveWithTransfer(pending: PrimarySwitchPending): Promise<void> {
  const { switchId, transferKey } = pending;
  if (!transferKey) throw new Error("TRANSFER_KEY_MISSING");
  const stay = currentStay();
  const api = stay.guard(primarySwitchApi);
  storeOf(stay)?.setProgress({ stage: "collecting", rows: 0 });
  try {
    // From the first request for an address on, the server keeps messages for the new phone too.
    await api.getTransferUploadUrl(switchId, UNKNOWN_SIZE);
    await sendHistory(stay, {
      publicKey: transferKey,
      succession: {
        ...(await keysToHandOver(stay.userId)),
        // While the server does not answer, the new phone asks. It is no reason to keep the chats back.
        hasOwnHistory: await hasOwnHistory(stay).catch((error) => {
          console.warn("[primary] состояние копии неизвестно, о ней спросит новый телефон:", error);
          return false;
        }),
      },
      getUploadUrl: (size) => api.getTransferUploadUrl(switchId, size),
      announce: (transfer) => api.approve(switchId, transfer),
      onProgress: (progress) => storeOf(stay)?.setProgress(progress),
    });
  } finally {
    storeOf(stay)?.setProgress(null);
  }
}

export async function approveWithoutTransfer({ switchId }: PrimarySwitchPending): Promise<void> {
  await primarySwitchApi.approve(switchId, null);
}

/** The new phone withdraws its request with this. The old one denies it, and gets the denial. */
export async function cancelSwitch({ switchId }: PrimarySwitchPending): Promise<PrimarySwitchDenial | null> {
  const { data } = await primarySwitchApi.cancel(switchId);
  const isDenial = data.type === "primarySwitchDenied";
  usePrimarySwitchStore.getState().setState(isDenial ? { type: "primarySwitchNone" } : data);
  return isDenial ? data : null;
}

/** Imports the history that the previous phone has left. After a failure the next start tries again. */
export const takeTransferIfAny = oneRunPerStay(async (stay): Promise<ArchiveCounts | null> => {
  const switchId = await getItem(pendingSwitchKey(stay.userId));
  if (!switchId) return null;
  const privateKey = await readTransferPrivateKey(switchId);
  const transfer = await findTransfer(stay, switchId);
  if (transfer && !privateKey)
    console.warn("[primary] перенос пришёл, но ключа переноса на телефоне нет — история из резервной копии");
  if (!transfer || !privateKey) {
    await forgetTransfer(stay, switchId);
    return null;
  }

  try {
    const counts = await receiveHistory(stay, {
      transfer,
      findAgain: () => findTransfer(stay, switchId),
      privateKey,
      onProgress: (progress) => storeOf(stay)?.setProgress(progress),
    });
    await forgetTransfer(stay, switchId);
    console.log(`[primary] история перенесена: чатов ${counts.conversations}, сообщений ${counts.messages}`);
    return counts;
  } finally {
    storeOf(stay)?.setProgress(null);
  }
});

/** It never fails. */
export async function giveUpTransfer(stay: Stay): Promise<void> {
  const switchId = await getItem(pendingSwitchKey(stay.userId)).catch(noteMarkerFailure);
  if (switchId) await forgetTransfer(stay, switchId);
}

async function findTransfer(stay: Stay, switchId: string): Promise<ReadyTransfer | undefined> {
  try {
    return (await stay.guard(primarySwitchApi).getTransferDownloadUrl(switchId)).data;
  } catch (error) {
    if (getStatus(error) === 404) return undefined;
    throw error;
  }
}

async function forgetTransfer({ userId }: Stay, switchId: string): Promise<void> {
  await forgetPrivateKey(keyService(switchId));
  await removeItem(pendingSwitchKey(userId)).catch(noteMarkerFailure);
}
