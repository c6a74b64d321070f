import { ApiErrorCode, isApiError } from "../../../foundation/errors/apiError";
import { useAuthStore } from "../../../session/account/authStore";
import { myUserId } from "../../../session/account/myUserId";
import { accountPinApi } from "../../../session/pin/accountPinApi";
import { useAccountPinStore } from "../../../session/pin/accountPinStore";
import type { SavedBackup } from "../../../wire/backup";
import type { AccountPinState } from "../../../wire/records";
import { fetchBackupState } from "../../backup/backupApi";
import {
  fetchMissingPinSecret,
  isKeyFailure,
  type PinRemovalProof,
  removeBackupPin,
  setBackupPin,
} from "../../backup/backupPin";
import { withBackupKeys } from "../../backup/backupService";
import { savedBackupOf } from "../../backup/policy";
import { hasOwnHistory, refreshBackupState } from "../../backup/restoreQuestion";
import { ownedBy } from "../../runOwner";
import { declinePinOffer } from "./pinOffer";

// Screens change the PIN only through these two, since a backup has to be wrapped anew in the same call.

export async function applyAccountPin(
  userId: string,
  pin: string,
  currentPin?: string,
): Promise<AccountPinState> {
  const setAlone = async () =>
    (await ownedBy(userId, accountPinApi).set({ pin, ...(currentPin && { currentPin }) })).data;
  const state = await changePin(userId, currentPin, async (backup) => {
    if (!backup) return setAlone();
    try {
      return await setBackupPin(userId, backup, pin, currentPin, await hasOwnHistory(userId));
    } catch (error) {
      // Until the demanded PIN is set, the user gets to no screen on which to restore the backup or to decline it.
      if (!useAuthStore.getState().user?.pinRequired || !isKeyFailure(error)) throw error;
      return setAlone();
    }
  });
  if (myUserId() !== userId) return state;

  useAccountPinStore.getState().setState(state);
  useAuthStore.getState().markPinSet();
  return state;
}

export async function removeAccountPin(userId: string, proof: PinRemovalProof): Promise<void> {
  const currentPin = "currentPin" in proof ? proof.currentPin : undefined;
  await changePin(userId, currentPin, async (backup) => {
    if (backup) await removeBackupPin(userId, backup, proof, await hasOwnHistory(userId));
    else await ownedBy(userId, accountPinApi).delete(proof);
  });
  if (myUserId() !== userId) return;

  // The offer is put off first, or the state without a PIN would bring it up at once.
  useAuthStore.getState().postponePinSetup();
  useAccountPinStore.getState().setState({ type: "accountPinNone" });
  await declinePinOffer();
}

function changePin<Result>(
  userId: string,
  currentPin: string | undefined,
  change: (backup: SavedBackup | null) => Promise<Result>,
): Promise<Result> {
  return withBackupKeys(async () => {
    const backup = await backupForPin();
    if (backup) await fetchMissingPinSecret(userId, backup, currentPin);
    const result = await change(backup);
    if (backup) void refreshBackupState();
    return result;
  });
}

async function backupForPin(): Promise<SavedBackup | null> {
  try {
    return savedBackupOf(await fetchBackupState());
  } catch (error) {
    if (isApiError(error, ApiErrorCode.StorageUnconfigured)) return null;
    throw error;
  }
}
