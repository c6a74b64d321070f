import { now as currentTime } from "../../../platform/clock";
import {
  type AccountStorageKey,
  getAccountItem,
  setAccountItem,
} from "../../../session/account/accountScope";
import { useAuthStore } from "../../../session/account/authStore";
import { currentStay } from "../../../session/account/stay";
import { useAccountPinStore } from "../../../session/pin/accountPinStore";
import { isPinOfferPostponed } from "../../../session/pin/pinRules";

/** Learns whether a PIN is to be offered. Whoever has put that off lately is not asked in this run of the app. */
export async function loadPinOffer(): Promise<void> {
  if (await currentStay().within(pinOfferPostponed())) useAuthStore.getState().postponePinSetup();
  await useAccountPinStore.getState().load();
}

/** Tells whether the offer to set a PIN is left out: for a week after "Later", and for good after a removal. */
export async function pinOfferPostponed(now = currentTime()): Promise<boolean> {
  if ((await readItem("pinOfferDeclined")) !== null) return true;
  const postponedAt = await readItem("pinOfferPostponedAt");
  return postponedAt !== null && isPinOfferPostponed(Number(postponedAt), now);
}

export async function postponePinOffer(): Promise<void> {
  useAuthStore.getState().postponePinSetup();
  await setAccountItem("pinOfferPostponedAt", String(currentTime())).catch((error) =>
    console.warn("[pin] «Позже» не сохранилось:", error),
  );
}

export async function declinePinOffer(): Promise<void> {
  await setAccountItem("pinOfferDeclined", "1").catch((error) =>
    console.warn("[pin] отказ от предложения PIN не сохранился:", error),
  );
}

function readItem(key: AccountStorageKey): Promise<string | null> {
  return getAccountItem(key).catch((error) => {
    console.warn("[pin] ответ на предложение PIN не прочитался:", error);
    return null;
  });
}
