/*
 * Takes over chat history from another device and tells the user how many messages came. The
 * effect chooses between two sources by `linked`, and each gets `isWanted`, which turns false once
 * the effect is cleaned up. Only the path for a device that is not linked can lead to a restore
 * offer.
 */
import { useEffect } from "react";
import { useChatStore } from "../../../chatdata/chatData";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { checkRestoreOffer } from "../../../security/backup/restoreQuestion";
import { takeLinkTransfer } from "../../../security/link/tabletSide";
import { takeTransferIfAny } from "../../../security/primarySwitch/switchFlows";
import { untilTaken } from "../../../security/transfer/untilTaken";
import { useAuthStore } from "../../../session/account/authStore";
import { useIsBootstrapBusy } from "../../startup/bootstrap/runner";
import { openRoute } from "../navigationRef";
import { supersedable } from "./supersedable";

/** Once this device can decrypt, it takes the history that another one has left for it, or offers a backup. */
export function useHistoryTransfer(isInMain: boolean): void {
  const isBootstrapBusy = useIsBootstrapBusy();
  const hasKeys = useChatStore((state) => state.e2eeState === "this-device");

  useEffect(() => {
    // Read without a subscription, so a change of `user` or `linked` alone does not start the work
    // again.
    const { user, linked } = useAuthStore.getState();
    if (!isInMain || isBootstrapBusy || !hasKeys || !user) return;
    const take = linked ? takeFromPrimaryPhone : takeFromPreviousPhone;
    return supersedable(take);
  }, [isInMain, isBootstrapBusy, hasKeys]);
}

async function takeFromPrimaryPhone(isWanted: () => boolean): Promise<void> {
  // A failure becomes undefined, as `console.warn` returns nothing, and the check below then ends
  // the work without an alert.
  const history = await untilTaken(takeLinkTransfer).catch((error) =>
    console.warn("[link] история с телефона не приехала:", error),
  );
  if (!history || !isWanted()) return;
  Alert.alert(
    t("deviceLink.historyArrivedTitle"),
    t("deviceLink.historyArrivedText", { count: history.messages }),
  );
}

async function takeFromPreviousPhone(isWanted: () => boolean): Promise<void> {
  const history = await untilTaken(takeTransferIfAny, () => offerRestore(isWanted)).catch((error) =>
    console.warn("[primary] перенос истории не удался — предложим резервную копию:", error),
  );
  if (history && isWanted())
    Alert.alert(t("primarySwitch.doneTitle"), t("primarySwitch.doneText", { count: history.messages }));
  // Reached after a success and after a caught failure alike. The alert above does not hold it
  // back, since `Alert.alert` returns at once.
  await offerRestore(isWanted);
}

async function offerRestore(isWanted: () => boolean): Promise<void> {
  // `isWanted` is asked after the wait, so that it notices a clean-up that came in the meantime.
  if ((await checkRestoreOffer()) && isWanted()) openRoute("RestoreBackup");
}
