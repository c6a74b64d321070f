import { bestEffort } from "../../../foundation/async/bestEffort";
import type { Stop } from "../../../foundation/async/stop";
import { Linking } from "../../../foundation/trackedToolkit";
import { emitPaymentSignal } from "../../../profile/payments/paymentSignals";
import { usePhonePaymentStore } from "../../../profile/payments/phonePaymentStore";
import { useLimitsStore } from "../../../session/account/limitsStore";

const PAYMENT_RETURN_LINK = /^zuna:\/\/payment\/?(?:[?#].*)?$/;

export function isPaymentReturnLink(url: string | null | undefined): boolean {
  return PAYMENT_RETURN_LINK.test(url ?? "");
}

/** The link only says that the user is back; what was paid for is asked of the server. */
export function handlePaymentReturn(url: string): boolean {
  if (!isPaymentReturnLink(url)) return false;
  bestEffort(usePhonePaymentStore.getState().refresh());
  bestEffort(useLimitsStore.getState().refresh());
  emitPaymentSignal(null);
  return true;
}

/** The link that launched the app is of no interest: a start reads everything anew. */
export function startPaymentReturnListener(): Stop {
  const subscription = Linking.addEventListener("url", ({ url }) => handlePaymentReturn(url));
  return () => subscription.remove();
}
