/*
 * Fetches the message history for a device that has just come into use, by one of two routes: a
 * linked device takes it from the primary phone, any other from the previous phone. Only the
 * second route goes on to a backup offer. Both receive `isWanted` and ask it again after waiting,
 * so that a superseded transfer shows nothing.
 */
import { untilDone } from "../../foundation/async/retries";
import type { Stop } from "../../foundation/async/stop";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { useBackupStore } from "../../security/backup/backupStore";
import { checkRestoreOffer } from "../../security/backup/restoreQuestion";
import { giveUpLinkTransfer, takeLinkTransfer } from "../../security/link/tabletSide";
import { giveUpTransfer, takeTransferIfAny } from "../../security/primarySwitch/switchFlows";
import { untilTaken } from "../../security/transfer/untilTaken";
import { supersedable } from "../supersedable";

/** Takes the history that another device has left for this one, or offers a backup. */
export function startHistoryTransfer(isLinked: boolean): Stop {
  return supersedable(isLinked ? takeFromPrimaryPhone : takeFromPreviousPhone);
}

async function takeFromPrimaryPhone(isWanted: () => boolean): Promise<void> {
  const history = await untilTaken(takeLinkTransfer, giveUpLinkTransfer).catch((error) =>
    console.warn("[link] история с телефона не приехала:", error),
  );
  // A failed transfer was logged above and gives undefined, so it ends here just as an absent
  // history does.
  if (!history || !isWanted()) return;
  Alert.alert(
    t("deviceLink.historyArrivedTitle"),
    t("deviceLink.historyArrivedText", { count: history.messages }),
  );
}

async function takeFromPreviousPhone(isWanted: () => boolean): Promise<void> {
  const history = await untilTaken(takeTransferIfAny, giveUpTransfer, () => offerRestore(isWanted)).catch(
    (error) => console.warn("[primary] перенос истории не удался — предложим резервную копию:", error),
  );
  if (history && isWanted())
    Alert.alert(t("primarySwitch.doneTitle"), t("primarySwitch.doneText", { count: history.messages }));
  // Reached after success, failure and an empty result alike; checkRestoreOffer has its say on
  // whether anything is offered.
  offerRestore(isWanted);
}

function offerRestore(isWanted: () => boolean): void {
  untilDone(async () => {
    // Asked before the check to spare needless work, and again after it because the wait may have
    // outlasted the need.
    if (isWanted() && (await checkRestoreOffer()) && isWanted()) useBackupStore.getState().offerRestore();
  }, "[backup] проверка копии после входа не удалась:");
}
