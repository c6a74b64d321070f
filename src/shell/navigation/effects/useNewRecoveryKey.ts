import { useEffect } from "react";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { useBackupStore } from "../../../security/backup/backupStore";
import { openRoute } from "../navigationRef";

/** Tells the user, at every start until they have seen it, that a new key has taken the place of the one they wrote down. */
export function useNewRecoveryKey(isInMain: boolean): void {
  const hasNewKey = useBackupStore((state) => state.hasNewRecoveryKey);
  useEffect(() => {
    if (!isInMain || !hasNewKey) return;
    Alert.alert(t("backup.recoveryNewTitle"), t("backup.recoveryNewText"), [
      { text: t("pin.setup.later"), style: "cancel" },
      { text: t("backup.showRecoveryKey"), onPress: () => openRoute("Backup") },
    ]);
  }, [isInMain, hasNewKey]);
}
