import { ApiErrorCode, isApiError } from "../../../foundation/errors/apiError";
import { useAuthStore } from "../../../session/account/authStore";
import { currentStay, type Stay } from "../../../session/account/stay";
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
import { hasOwnHistory, refreshBackupState, withBackupKeys } from "../../backup/backupService";
import { savedBackupOf } from "../../backup/policy";
import { declinePinOffer } from "./pinOffer";

// Screens change the PIN only through these two, since a backup has to be wrapped anew in the same call.

export async function applyAccountPin(pin: string, currentPin?: string): Promise<AccountPinState> {
  const stay = currentStay();
  const setAlone = async () =>
    (await stay.guard(accountPinApi).set({ pin, ...(currentPin && { currentPin }) })).data;
  const state = await changePin(stay, currentPin, async (backup) => {
    if (!backup) return setAlone();
    try {
      return await setBackupPin(stay, backup, pin, currentPin, await hasOwnHistory(stay));
    } catch (error) {
      // Until the demanded PIN is set, the user gets to no screen on which to restore the backup or to decline it.
      if (!useAuthStore.getState().user?.pinRequired || !isKeyFailure(error)) throw error;
      return setAlone();
    }
  });
  if (stay.isOver) return state;

  useAccountPinStore.getState().setState(state);
  useAuthStore.getState().markPinSet();
  return state;
}

export async function removeAccountPin(proof: PinRemovalProof): Promise<void> {
  const stay = currentStay();
  const currentPin = "currentPin" in proof ? proof.currentPin : undefined;
  await changePin(stay, currentPin, async (backup) => {
    if (backup) await removeBackupPin(stay, backup, proof, await hasOwnHistory(stay));
    else await stay.guard(accountPinApi).delete(proof);
  });
  if (stay.isOver) return;

  // The offer is put off first, or the state without a PIN would bring it up at once.
  useAuthStore.getState().postponePinSetup();
  useAccountPinStore.getState().setState({ type: "accountPinNone" });
  await declinePinOffer();
}

function changePin<Result>(
  stay: Stay,
  currentPin: string | undefined,
  change: (backup: SavedBackup | null) => Promise<Result>,
): Promise<Result> {
  return withBackupKeys(async () => {
    const backup = await backupForPin();
    if (backup) await fetchMissingPinSecret(stay, backup, currentPin);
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
