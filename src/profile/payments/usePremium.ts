/*
 * Joins the account's premium status with the ways to pay into one view for a screen, and opens
 * the cabinet on request. The status comes from the limits store, which is refreshed on mount and
 * again whenever a payment may have gone through.
 */
import { useEffect, useState } from "react";
import { alertingFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { useLimitsStore } from "../../session/account/limitsStore";
import { PREMIUM_PURPOSE, PREMIUM_SKUS } from "../../wire/payments";
import { onPossiblePayment } from "./onPossiblePayment";
import { openCabinetFor } from "./openCabinet";
import { usePaymentOptions } from "./paymentOptions";
import { premiumView } from "./premiumView";

const refreshLimits = () => void useLimitsStore.getState().refresh();

/** The status is always followed; the ways to pay are asked for only while `enabled`. */
export function usePremium(enabled = true) {
  const status = useLimitsStore((state) => state.limits?.premium);
  const options = usePaymentOptions(PREMIUM_SKUS, enabled);
  const [busy, setBusy] = useState(false);

  useEffect(() => {
    refreshLimits();
    // What this returns becomes the effect's cleanup.
    return onPossiblePayment(PREMIUM_PURPOSE, refreshLimits);
  }, []);

  async function openCabinet(): Promise<void> {
    setBusy(true);
    // The button stays busy until the opening has settled, with a failure handed to the alert.
    await alertingFailure(openCabinetFor(PREMIUM_PURPOSE), t("premium.openFailed"));
    setBusy(false);
  }

  return { view: premiumView(status, options), busy, openCabinet };
}
