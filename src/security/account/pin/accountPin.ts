import { bestEffort } from "../../../foundation/async/bestEffort";
import { useAuthStore } from "../../../session/account/authStore";
import { currentStay, type Stay } from "../../../session/account/stay";
import { accountPinApi } from "../../../session/pin/accountPinApi";
import { useAccountPinStore } from "../../../session/pin/accountPinStore";
import { rememberPin } from "../../../session/pin/rememberedPin";
import { setPin } from "../../../session/pin/setPin";
import type { SavedBackup } from "../../../wire/backup";
import type { AccountPinState } from "../../../wire/records";
import { fetchSavedBackup } from "../../backup/backupApi";
import {
  fetchMissingPinSecret,
  isKeyFailure,
  opensAllVersions,
  type PinRemovalProof,
  removeBackupPin,
  setBackupPin,
} from "../../backup/backupPin";
import { backUpUnasked } from "../../backup/backupService";
import { backupStoreOf, useBackupStore } from "../../backup/backupStore";
import { withBackupKeys } from "../../backup/keys/keysInForce";
import { hasOwnHistory, refreshBackupState } from "../../backup/restoreQuestion";
import { declinePinOffer } from "./pinOffer";

// Screens change the PIN only through these two, since a backup has to be wrapped anew in the same call.

export async function applyAccountPin(pin: string, currentPin?: string): Promise<AccountPinState> {
  const stay = currentStay();
  const setAlone = async () =>
    (await setPin(stay.guard(accountPinApi), { pin, ...(currentPin && { currentPin }) })).data;
  const {
    result: state,
    backup,
    staysOpen,
  } = await changePin(stay, currentPin, async (saved) => {
    if (!saved) return setAlone();
    try {
      return await setBackupPin(stay, saved, pin, currentPin, await hasOwnHistory(stay));
    } catch (error) {
      // Until the demanded PIN is set, the user gets to no screen on which to restore the backup or to decline it.
      if (!useAuthStore.getState().user?.pinRequired || !isKeyFailure(error)) throw error;
      return setAlone();
    }
  });
  if (stay.isOver) return state;

  useAccountPinStore.getState().setState(state);
  useAuthStore.getState().markPinSet();
  // The first backup needs the PIN too, and only now does the app know it.
  if (backup ? !staysOpen : useBackupStore.getState().autoEnabled) {
    rememberPin(stay.userId, pin);
    bestEffort(backUpUnasked());
  }
  return state;
}

export async function removeAccountPin(proof: PinRemovalProof): Promise<void> {
  const stay = currentStay();
  const currentPin = "currentPin" in proof ? proof.currentPin : undefined;
  const { backup, staysOpen } = await changePin(stay, currentPin, async (saved) => {
    if (saved) await removeBackupPin(stay, saved, proof, await hasOwnHistory(stay));
    else await stay.guard(accountPinApi).delete(proof);
  });
  if (stay.isOver) return;

  // The offer is put off first, or the state without a PIN would bring it up at once.
  useAuthStore.getState().postponePinSetup();
  useAccountPinStore.getState().setState({ type: "accountPinNone" });
  if (backup && !staysOpen) bestEffort(backUpUnasked());
  await declinePinOffer();
}

/**
 * After a start from nothing the saved backup has a history that this phone lacks. Tells whether a change of the PIN
 * would leave it to the recovery key alone.
 */
export async function wouldCloseBackup(currentPin?: string): Promise<boolean> {
  const stay = currentStay();
  const store = await backupStoreOf(stay);
  if (!store()?.freshStartAt) return false;
  const backup = await openedForPin(stay, currentPin);
  return backup !== null && !(await opensAllVersions(stay.userId, backup));
}

/** What this phone could open before the change stays open after it. */
function changePin<Result>(
  stay: Stay,
  currentPin: string | undefined,
  change: (backup: SavedBackup | null) => Promise<Result>,
): Promise<{ result: Result; backup: SavedBackup | null; staysOpen: boolean }> {
  return withBackupKeys(async () => {
    const backup = await openedForPin(stay, currentPin);
    const staysOpen = backup !== null && (await opensAllVersions(stay.userId, backup));
    const result = await change(backup);
    (await backupStoreOf(stay))()?.setPinNeeded(null);
    if (backup) void refreshBackupState();
    return { result, backup, staysOpen };
  });
}

async function openedForPin(stay: Stay, currentPin?: string): Promise<SavedBackup | null> {
  const backup = await fetchSavedBackup();
  if (backup) await fetchMissingPinSecret(stay, backup, currentPin);
  return backup;
}
