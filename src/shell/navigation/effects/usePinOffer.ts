/*
 * Loads the account's PIN state on a primary device, and opens the PIN setup when the stage is
 * `offer`. The two effects are separate, so the load does not wait for the bootstrap, while the
 * offer does.
 */
import { useEffect, useRef } from "react";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { pinOfferPostponed } from "../../../security/account/pin/pinOffer";
import { useAuthStore } from "../../../session/account/authStore";
import { useAccountPinStore } from "../../../session/pin/accountPinStore";
import { useIsBootstrapBusy } from "../../startup/bootstrap/runner";
import { openRoute } from "../navigationRef";
import { usePinStage } from "../useAppStage";

/** Learns whether the account has a PIN, and offers each user once to set one. */
export function usePinOffer(isInMain: boolean): void {
  const userId = useAuthStore((state) => state.user?.id);
  const isPrimary = useAuthStore((state) => state.deviceRole === "primary");
  const isBootstrapBusy = useIsBootstrapBusy();
  const isDue = usePinStage() === "offer";
  // A ref, as writing it needs no render. It holds the last user only, so a change of account
  // makes the offer due again.
  const lastOfferedTo = useRef<string>(undefined);

  useEffect(() => {
    if (isInMain && isPrimary && userId) bestEffort(useAccountPinStore.getState().load());
  }, [isInMain, isPrimary, userId]);

  useEffect(() => {
    if (!isInMain || isBootstrapBusy || !isDue || !userId || lastOfferedTo.current === userId) return;
    // Noted before the wait, so that another run of the effect meanwhile stops at the check above.
    // A postponed offer therefore counts as made too.
    lastOfferedTo.current = userId;
    bestEffort(offerUnlessPostponed());
  }, [isInMain, isBootstrapBusy, isDue, userId]);
}

async function offerUnlessPostponed(): Promise<void> {
  if (!(await pinOfferPostponed())) openRoute("PinSetup", { mode: "onboarding" });
}
